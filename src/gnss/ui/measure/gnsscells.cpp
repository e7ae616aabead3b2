#include "gnss/ui/measure/gnsscells.h"

#include "foundation/text.h"
#include "gnss/data/solutiontext.h"
#include "gnss/g2.h"
#include "gnss/ui/status/gpsskyplotdlg.h"
#include "instrument/ui/barcell.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"

#include <QVBoxLayout>

#include <algorithm>

namespace {

/// A word that fits the bar; the read-out and the windows say it in full.
QString shortSolution(int solution, const ReceiverModelRecord &model)
{
    switch (solution) {
    case SOLUTION_UNAVAILABLE:
        return CLoadStr(text::BarNoData);
    case SOLUTION_NONE:
        return CLoadStr(text::BarNoFix);
    case SOLUTION_AUTONOMOUS:
        return CLoadStr(text::BarAutonomous);
    case SOLUTION_AGED:
        return CLoadStr(text::BarAged);
    case SOLUTION_FLOAT:
        return CLoadStr(text::BarFloat);
    case SOLUTION_FIXED:
        return CLoadStr(text::BarFixed);
    default:
        return GetSolutionText(solution, model);
    }
}

} // namespace

GnssCells::GnssCells(G2 &gnss, QWidget *parent) : QWidget(parent), m_gnss(gnss)
{
    m_solution = new BarCell({}, [this] { m_gnss.OnStatusButton(); });
    m_solution->setAccessibleName(CLoadStr(text::BarStatus));
    m_dop = new BarCell(CLoadStr(text::BarDop), [this] {
        m_gnss.NextDopKind();
        refresh();
    });
    m_satellites = new BarCell(CLoadStr(text::BarSatellites), [this] { CGPSDlgSkyPlot(m_gnss).DoModal(); });
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(8);
    for (BarCell *cell : {m_solution, m_dop, m_satellites})
        column->addWidget(cell);
    connect(&gnss, &G2::refreshed, this, &GnssCells::refresh);
    refresh();
}

void GnssCells::refresh()
{
    showSolution();
    const QStringList dop = m_gnss.GetDopText().split(u'\n');
    m_dop->setLabel(dop.value(0));
    m_dop->setValue(dop.value(1));
    m_satellites->setValue(m_gnss.FormatSatelliteCount());
    for (BarCell *cell : {m_solution, m_dop, m_satellites})
        cell->setEnabled(m_gnss.IsReceiverResponding());
}

void GnssCells::showSolution()
{
    m_solution->setOn(m_gnss.FollowsPosition());
    if (!m_gnss.IsConnected())
        return m_solution->setValue(CLoadStr(text::BarOff), StatusCell::Bad);
    if (m_gnss.Config.Profile.GNSSMode == InstrumentKind::GnssDemo)
        return m_solution->setValue(CLoadStr(text::BarDemo), StatusCell::Caution);
    const int solution = m_gnss.GetSolutionStatus();
    if (solution > SOLUTION_NONE && m_gnss.Config.Profile.GNSSMode == InstrumentKind::GnssReference) {
        return m_solution->setValue(
            m_gnss.GetSolutionStatusText(), m_gnss.Base() == BaseWork::Sends ? StatusCell::Good : StatusCell::Caution);
    }
    if (const int age = m_gnss.PositionAge(); age && solution > SOLUTION_NONE)
        return m_solution->setValue(CLoadStr(text::PositionIsOld).arg(age), StatusCell::Bad);
    // Within a lax tolerance is not yet good enough to build on.
    const bool isGoodEnough
        = solution >= std::max<int>(m_gnss.Config.Profile.activeTolerance().Solution, SOLUTION_PRECISE1);
    m_solution->setValue(shortSolution(solution, m_gnss.Config.Model),
        solution < SOLUTION_AUTONOMOUS ? StatusCell::Bad
            : isGoodEnough             ? StatusCell::Good
                                       : StatusCell::Caution);
}
