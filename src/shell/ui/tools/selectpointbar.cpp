#include "shell/ui/tools/selectpointbar.h"

#include "drawing/ndcmodel.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_app_ui.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/kitservices.h"

#include <QTimer>

namespace {

constexpr int ownColours = 1;
constexpr int pointChosenSound = 6;

} // namespace

CSelectPointToolbar::CSelectPointToolbar(Workbench &bench) : ToolBar(bench, barMode)
{
    m_name = addField<PointField>(CLoadStr(text::ChosenPoint), CEditEx::FromKeyPad);
    m_atOnce = new SwitchBtn(CLoadStr(text::TakeAtOnce));
    add(m_atOnce, 1);
    addOutcome();
    addStoreButton(CLoadStr(text::TakePoint));
    addButton(CLoadStr(text::PointFromList), "table", FromList);
    addButton(CLoadStr(text::PointNew), "plus-lg", NewPoint);
    addDoneButton(CLoadStr(text::LeavePoint));
    setDefaultControl(m_name, Store);
}

void CSelectPointToolbar::start(
    const QString &title, const QString &name, Done done, PickMode mode, bool storesForeignPoints)
{
    m_pickMode = mode;
    m_title = title;
    m_done = std::move(done);
    m_storesForeignPoints = storesForeignPoints;
    // Muted colours would hide what there is to choose.
    m_colourMode = m_bench.viewBar.colourMode();
    m_bench.viewBar.SetViewMode(ownColours);
    m_name->setText(name);
    open();
    m_name->setFocus();
    m_name->selectAll();
}

void CSelectPointToolbar::askMap()
{
    m_bench.frame.pick(m_pickMode, m_title, [this](const MapPick &pick) {
        const auto name = m_storesForeignPoints ? projectPointOf(m_bench, pick, m_title) : pick.point.name;
        take(name.value_or(QString()));
        return true;
    });
}

ToolBar::Outcome CSelectPointToolbar::recompute(scene::Key sketch)
{
    const auto point = m_name->point();
    if (!point)
        return {};
    m_bench.model.InsertSketchMarker(sketch, *point, scene::Colour::Accent, "(*)", 4, 1);
    return {.text = coordinatesText(m_bench.units, *point) + "  " + point->code, .canStore = true};
}

void CSelectPointToolbar::take(const std::optional<QString> &name)
{
    if (!name)
        return;
    m_name->setText(*name);
    if (m_atOnce->isChecked() && m_name->point())
        store();
}

void CSelectPointToolbar::run(int command)
{
    take(command == FromList ? m_bench.frame.ChoosePointFromDatabase() : KitServices::current().EnterNewPoint({}));
}

void CSelectPointToolbar::store()
{
    KitServices::current().PlaySoundEvent(pointChosenSound);
    const Done done = std::exchange(m_done, nullptr);
    end();
    if (done)
        done(m_name->name());
}

void CSelectPointToolbar::ended()
{
    m_bench.viewBar.SetViewMode(m_colourMode);
    // Later: the tool below must be in front again before it hears of it.
    if (const Done done = std::exchange(m_done, nullptr))
        QTimer::singleShot(0, this, [done] { done(std::nullopt); });
}
