#include "shell/ui/tools/selectpointbar.h"

#include "drawing/ndcmodel.h"
#include "foundation/somenames.h"
#include "job/points/pointstore.h"
#include "project/projectsession.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_app_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/kitservices.h"

#include <QTimer>

namespace {

constexpr int ownColours = 1;
constexpr int pointChosenSound = 6;
constexpr double samePlace = 0.001;

} // namespace

CSelectPointToolbar::CSelectPointToolbar(Workbench &bench) : ToolBar(bench, barMode)
{
    addOutcome();
    m_name = addField<PointField>(CLoadStr(text::ChosenPoint), CEditEx::FromKeyPad);
    m_atOnce = new SwitchBtn(CLoadStr(text::TakeAtOnce));
    add(m_atOnce, 1);
    m_take = addStoreButton();
    addButton(CLoadStr(text::PointFromList), "table", FromList);
    addButton(CLoadStr(text::PointNew), "plus-lg", NewPoint);
    addDoneButton(CLoadStr(text::LeavePoint));
    setDefaultControl(m_name, Store);
}

void CSelectPointToolbar::begin(const QString &title)
{
    m_title = title;
    m_taken.clear();
    for (QWidget *ofOne : std::initializer_list<QWidget *>{m_name, m_atOnce})
        setShown(ofOne, !m_severalDone);
    // Muted colours would make it hard to see the points that can be chosen.
    m_colourMode = m_bench.viewBar.colourMode();
    m_bench.viewBar.SetViewMode(ownColours);
    open();
}

void CSelectPointToolbar::start(const QString &title, const QString &name, Done done)
{
    m_done = std::move(done);
    m_severalDone = nullptr;
    m_name->setText(name);
    begin(title);
    m_name->setFocus();
    m_name->selectAll();
}

void CSelectPointToolbar::startSeveral(const QString &title, SeveralDone done)
{
    m_done = nullptr;
    m_severalDone = std::move(done);
    begin(title);
}

void CSelectPointToolbar::askMap()
{
    m_bench.frame.pick(PickMode::Points, m_title, [this](const MapPick &pick) {
        if (m_severalDone) {
            // Only the coordinates of a drawing's corner are used.
            toggleChoice(pick.origin == MapPick::Drawing ? Pnt(PntXYZ(pick.point)) : pick.point);
            return true;
        }
        take(projectPointOf(m_bench, pick, m_title));
        return true;
    });
}

ToolBar::Outcome CSelectPointToolbar::recompute(scene::Key sketch)
{
    m_take->setText(m_severalDone && !m_taken.empty() ? CLoadStr(text::TakeSeveral).arg(m_taken.size())
                                                      : CLoadStr(text::TakePoint));
    if (m_severalDone) {
        QStringList names;
        for (const Pnt &point : m_taken) {
            m_bench.model.InsertSketchMarker(sketch, point, scene::Colour::Accent, "(*)", 4, 1);
            if (!point.name.isEmpty())
                names << point.name;
        }
        QStringList taken;
        if (const qsizetype corners = qsizetype(m_taken.size()) - names.size(); corners > 0)
            taken << CLoadStr(text::TakenCorners).arg(corners);
        if (!names.isEmpty())
            taken << joinFirstNames(names);
        return {.text = taken.join(QStringLiteral(", ")), .canStore = !m_taken.empty()};
    }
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
    if (m_severalDone) {
        if (const auto point = m_bench.points.pointRecord(*name))
            toggleChoice(*point);
        return;
    }
    m_name->setText(*name);
    if (m_atOnce->isChecked() && m_name->point())
        store();
}

void CSelectPointToolbar::toggleChoice(const Pnt &point)
{
    const auto isSame = [&point](const Pnt &taken) {
        return taken.id == point.id && taken.name == point.name && taken.IsNear(point, samePlace);
    };
    if (std::erase_if(m_taken, isSame) == 0)
        m_taken.push_back(point);
    refresh();
}

/// Stores the chosen points that are not in the project yet. A point of a design keeps its name if that is free.
std::optional<Failure> CSelectPointToolbar::storeTaken()
{
    for (Pnt &point : m_taken) {
        if (point.id != 0)
            continue;
        const bool hasOwnName = !m_bench.points.CheckPointName(point.name) && !m_bench.points.PointExists(point.name);
        if (auto failure = hasOwnName
                ? m_bench.points.AddOrReplacePoint({.record = point, .origin = PointOrigin::designed()})
                : m_bench.points.StoreGeneratedPoint(point, m_bench.project.nextPointId()))
            return failure;
        m_bench.points.GetPointRecord(point, point.name);
    }
    return std::nullopt;
}

void CSelectPointToolbar::run(int command)
{
    take(command == FromList ? m_bench.frame.ChoosePointFromDatabase() : KitServices::current().EnterNewPoint({}));
}

void CSelectPointToolbar::store()
{
    KitServices::current().PlaySoundEvent(pointChosenSound);
    if (m_severalDone) {
        const auto failure = storeTaken();
        if (failure)
            return CPrompt(m_title).ShowMessage(failure->text);
        QStringList names;
        for (const Pnt &point : m_taken)
            names << point.name;
        const SeveralDone done = std::exchange(m_severalDone, nullptr);
        end();
        return done(names);
    }
    const Done done = std::exchange(m_done, nullptr);
    end();
    if (done)
        done(m_name->name());
}

void CSelectPointToolbar::ended()
{
    m_bench.viewBar.SetViewMode(m_colourMode);
    // Deferred, because the tool below must be in front again before it receives the result.
    if (const Done done = std::exchange(m_done, nullptr))
        QTimer::singleShot(0, this, [done] { done(std::nullopt); });
    if (const SeveralDone done = std::exchange(m_severalDone, nullptr))
        QTimer::singleShot(0, this, [done] { done({}); });
}
