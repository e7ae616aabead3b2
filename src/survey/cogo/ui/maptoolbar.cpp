#include "survey/cogo/ui/maptoolbar.h"

#include "foundation/geometry/cogocalc.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "points/ui/editpoints.h"
#include "shell/report.h"
#include "survey/stakeout/aiming.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"

CMapToolbar::CMapToolbar(Workbench &bench)
    : CogoBar(bench, barMode),
      m_instruments(bench.subjects.get<InstrumentTools>().instruments())
{
    addOutcome();
    m_measure = addCommand(text::PlaceMeasure, "rulers", Measure, text::PlaceMeasureTip);
    m_measure->setCheckable(true);
    m_turn = addCommand(text::PlaceTurn, "total-station", TurnTo, text::PlaceTurnTip);
    addStoreButton()->setTip(CLoadStr(text::PlaceStoreTip));
    addDoneButton();
    connect(&m_instruments, &Instruments::changed, this, [this] { refresh(); });
}

void CMapToolbar::Activate(const PntXYZ &location)
{
    const CgPointQM *stored = m_bench.points.collection()->FindPointByCoords(location);
    m_location = stored ? stored->NewPnt() : Pnt(location);
    if (m_measure->isChecked())
        m_chain.push_back(location);
    openInstead();
}

ToolBar::Outcome CMapToolbar::recompute(scene::Key sketch)
{
    setShown(m_turn, m_instruments.current().telescope() != nullptr);
    m_turn->setEnabled(canTurn());
    markKnown(sketch, m_location);
    for (std::size_t i = 1; i < m_chain.size(); ++i) {
        markKnown(sketch, m_chain[i - 1]);
        m_bench.model.InsertSketchLine(sketch, m_chain[i - 1], m_chain[i], {.pattern = scene::LinePattern::Dashed});
    }
    const bool isStored = m_location.id != 0 && m_bench.points.PointExists(m_location.name);
    return {coordinatesText(m_bench.units, {m_location.x, m_location.y}) + measureText(), !isStored};
}

QString CMapToolbar::measureText() const
{
    if (m_chain.size() < 2)
        return {};
    double length = 0;
    for (std::size_t i = 1; i < m_chain.size(); ++i)
        length += dist(m_chain[i - 1], m_chain[i], scale());
    const double azimuth = azm(m_chain[m_chain.size() - 2], m_chain.back());
    return u'\n'
        + CLoadStr(text::PlaceMeasured)
              .arg(m_bench.units.FormatDistance(length), directionText(m_bench.units, azimuth));
}

void CMapToolbar::store()
{
    Pnt point(static_cast<const PntXYZ &>(m_location));
    if (CDlgEditPnts(m_bench.pointContext, &m_bench.frame).DoModal(point, PointOrigin::typed()) == CXGDialog::Ok)
        m_location = m_bench.points.pointRecord(point.name).value_or(point);
    refresh();
}

void CMapToolbar::run(int command)
{
    if (command == TurnTo)
        turnToLocation();
    else
        m_chain = m_measure->isChecked() ? std::vector<PntXYZ>{m_location} : std::vector<PntXYZ>{};
}

bool CMapToolbar::canTurn() const
{
    Instrument &instrument = m_instruments.current();
    return instrument.isConnected() && instrument.telescope() && instrument.telescope()->isMotorised()
        && m_bench.job.orientation.IsComplete(true);
}

void CMapToolbar::turnToLocation()
{
    if (!canTurn())
        return;
    Telescope &telescope = *m_instruments.current().telescope();
    const auto sight = sightTo(m_location, telescope.targetHeight(Want::Foresight), m_bench.job);
    if (!sight)
        return;
    telescope.turnTo(sight->horizontal, sight->zenith, [](const std::optional<Failure> &failure) {
        if (failure && !failure->text.isEmpty())
            CPrompt(CLoadStr(text::PlaceTurn)).ShowMessage(failure->text);
    });
}
