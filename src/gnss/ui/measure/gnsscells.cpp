#include "gnss/ui/measure/gnsscells.h"

#include "foundation/text.h"
#include "gnss/data/solutiontext.h"
#include "gnss/ui/gnsscontext.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/status/gpsskyplotdlg.h"
#include "instrument/ui/barcell.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "uikit/ui/controls/btn.h"
#include "units/shownunits.h"

#include <QEvent>
#include <QVBoxLayout>

#include <algorithm>

namespace {

/// Returns a short word for the solution that fits into the bar. The readout and the windows show it in full.
QString shortSolution(int solution, const ReceiverModelRecord &model)
{
    const QHash<int, int> words{{SOLUTION_UNAVAILABLE, text::BarNoData}, {SOLUTION_NONE, text::BarNoFix},
        {SOLUTION_AUTONOMOUS, text::BarAutonomous}, {SOLUTION_AGED, text::BarAged}, {SOLUTION_FLOAT, text::BarFloat},
        {SOLUTION_FIXED, text::BarFixed}};
    return words.contains(solution) ? CLoadStr(words[solution]) : GetSolutionText(solution, model);
}

} // namespace

GnssCells::GnssCells(GnssContext &context, QWidget *parent) : QWidget(parent), m_context(context), m_gnss(context.gnss)
{
    m_solution = new BarCell({}, [this] { m_gnss.OnStatusButton(); });
    m_solution->setAccessibleName(CLoadStr(text::BarStatus));
    m_system = new BarCell({}, [this] { m_context.chooseSystem(); });
    m_system->setAccessibleName(CLoadStr(text::BarSystem));
    m_dop = new BarCell(CLoadStr(text::BarDop), [this] {
        m_gnss.NextDopKind();
        refresh();
    });
    m_satellites = new BarCell(CLoadStr(text::BarSatellites), [this] { CGPSDlgSkyPlot(m_gnss).DoModal(); });
    m_antenna = new CBtn;
    m_antenna->setAccessibleName(CLoadStr(text::AntennaHeight));
    connect(m_antenna, &CBtn::clicked, this, [this] {
        CPageGPSCfgAnt(m_context).DoModal();
        refresh();
    });
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(Theme::gap);
    for (BarCell *cell : {m_solution, m_system, m_dop, m_satellites})
        column->addWidget(cell);
    column->addWidget(m_antenna);
    connect(&m_gnss, &G2::refreshed, this, &GnssCells::refresh);
    refresh();
}

void GnssCells::refresh()
{
    showSolution();
    showSystem();
    const QStringList dop = m_gnss.GetDopText().split(u'\n');
    m_dop->setLabel(dop.value(0));
    m_dop->setValue(dop.value(1));
    m_satellites->setValue(m_gnss.FormatSatelliteCount());
    showAntenna();
    for (QWidget *cell : std::initializer_list<QWidget *>{m_solution, m_dop, m_satellites, m_antenna})
        cell->setEnabled(m_gnss.IsReceiverResponding());
}

bool GnssCells::event(QEvent *event)
{
    if (event->type() == QEvent::ParentChange && parentWidget())
        parentWidget()->installEventFilter(this);
    return QWidget::event(event);
}

bool GnssCells::eventFilter(QObject *bar, QEvent *event)
{
    if (event->type() == QEvent::Resize) {
        showAntenna();
        layout()->activate(); // both layouts have already been arranged for the new size
        parentWidget()->layout()->activate();
    }
    return QWidget::eventFilter(bar, event);
}

/// Shows the antenna height for the next point. If a tool or large figures make the bar too low, hides the cell for the
/// precision and then that for the satellites, so that the measuring button has room.
void GnssCells::showAntenna()
{
    // Rows that the full bar needs, with the two buttons below the cells and three rows for the measuring button.
    const int cellsInBar = m_system->isHidden() ? 9 : 10;
    const bool isBase = m_gnss.Config.Profile.GNSSMode == InstrumentKind::GnssReference;
    const int room = parentWidget() ? parentWidget()->height() / m_solution->sizeHint().height() : 0;
    m_dop->setVisible(isBase || room >= cellsInBar);
    m_satellites->setVisible(isBase || room >= cellsInBar - 1);
    m_antenna->setVisible(!isBase);
    const double metres = m_gnss.Config.Profile.Antenna.AntHeight;
    m_antenna->setRole(metres == 0 ? CBtn::Warning : CBtn::Plain);
    m_antenna->setText(withSpacedUnits(m_context.host.Units().FormatDistance(metres, false, unit::Metre)) + u'\n'
        + CLoadStr(text::AntennaTitle));
    m_antenna->setFixedHeight(m_solution->sizeHint().height() + Theme::gap);
}

void GnssCells::showSystem()
{
    const bool isMissing = !m_context.host.Converter();
    m_system->setValue(CLoadStr(isMissing ? text::BarNoSystem : text::BarOutsideSystem), StatusCell::Bad);
    m_system->setVisible(m_gnss.GetSolutionStatus() > SOLUTION_NONE && (isMissing || m_gnss.IsOutsideSystem()));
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
        return m_solution->setValue(m_gnss.GetSolutionStatusText(),
            m_gnss.Base() == BaseTransmission::Sends ? StatusCell::Good : StatusCell::Caution);
    }
    const bool isGoodEnough = solution >= m_gnss.Config.Profile.activeTolerance().Solution;
    m_solution->setValue(shortSolution(solution, m_gnss.Config.Model),
        solution < SOLUTION_AUTONOMOUS ? StatusCell::Bad
            : isGoodEnough             ? StatusCell::Good
                                       : StatusCell::Caution);
}
