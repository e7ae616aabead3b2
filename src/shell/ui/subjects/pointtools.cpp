#include "shell/ui/subjects/pointtools.h"

#include "foundation/somenames.h"
#include "mapview/ndcview.h"
#include "points/ui/editpoints.h"
#include "points/ui/pointdatabase.h"
#include "project/perproject.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/mappick.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/map/maptools.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/tools/selectpointbar.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/workbench.h"
#include "text_app.h"
#include "text_app_ui.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

namespace {

void KeyInPoints(Workbench &bench)
{
    const bool wasEmpty = bench.points.GetCount() == 0;
    CDlgEditPnts(bench.pointContext, &bench.frame).StoreManualPoint(CLoadStr(text::MenuStorePoints));
    // The first points of a project may lie outside the visible part of the map.
    if (wasEmpty && bench.points.GetCount() > 0)
        bench.view.ZoomExtents();
}

void EditPoint(Workbench &bench, const QString &name)
{
    const CgPointQM *point = bench.points.FindPoint(name);
    if (!point)
        return;
    Pnt record = point->NewPnt();
    CDlgEditPnts dialog(bench.pointContext, &bench.frame);
    dialog.isNewPoint = false;
    dialog.mayRename = true;
    dialog.DoModal(record, PointOrigin::correction());
}

/// The point list of one project, created on first use.
class ProjectPointList {
public:
    explicit ProjectPointList(Workbench &bench) : m_bench(bench) { }

    /// Shows the list. With the caption of a command, the surveyor selects points for this command.
    void ShowDatabase(int caption = 0)
    {
        // The columns are fixed when the list is created, so a change of coordinate order or unit needs a new one.
        const std::pair columns(m_bench.units.coordinateOrder, m_bench.units.GetDistanceUnits());
        if (std::exchange(m_columns, columns) != columns)
            m_dialog = std::make_unique<CCgPointDBFDlg>(m_bench.pointContext, &m_bench.frame);
        if (caption == 0)
            m_dialog->ShowDatabase(CCgPointDBFDlg::Manage);
        else
            m_dialog->ShowForCommand(caption);
        m_dialog->ShowModeless();
    }

private:
    Workbench &m_bench;
    std::pair<int, int> m_columns;
    std::unique_ptr<CCgPointDBFDlg> m_dialog;
};

void followSettings(Workbench &bench)
{
    const auto apply = [&bench] {
        const auto &program = bench.settings->program;
        bench.pointContext.names = {program.alphaNumericIds, program.pointIdRangeMin, program.pointIdRangeMax};
        bench.pointContext.asksForNewCodes = program.promptNewDesc;
        bench.pointContext.folder = program.projectsFolder;
    };
    apply();
    QObject::connect(&bench.settings, &LiveSettings::changed, &bench.frame, apply);
    bench.pointContext.allowLetters = [&bench] {
        bench.settings->program.alphaNumericIds = true;
        bench.settings.save();
    };
}

/// Returns whether a key may open the history in this bar mode. The two bars that write most of it allow that too, but
/// not for keys with which a bearing is typed.
bool opensHistory(int barMode, int key)
{
    if (barMode == TraverseMode || barMode == InverseMode)
        return !QStringView(u"0123456789NSEW").contains(QChar(key));
    return isIdleMode(barMode);
}

bool pickPointInto(Workbench &bench, CEditEx &field, const QString &title, const QString &name)
{
    if (!bench.project.isOpen())
        return false;
    const auto take = [field = QPointer(&field), name](const auto &chosen) {
        if (field)
            field->ModeReturn(chosen.value_or(name), undefined);
    };
    ToolBar::of<CSelectPointToolbar>(bench).start(title, name, take);
    return true;
}

/// Shows the history. It has a button to check a known point if that is possible now, because a surveyor who wants to
/// check one looks among the earlier checks.
MenuFollowUp showHistoryAndCheck(Workbench &bench)
{
    const QString check = offersPointCheck(bench) ? CLoadStr(text::KeyForChkPnt) : QString();
    return ShowCogoHistory(bench, {}, check) && beginPointCheck(bench) ? MenuFollowUp::Closes : MenuFollowUp::Stays;
}

} // namespace

bool offersPointCheck(const Workbench &bench)
{
    return bench.keys.isBound(KeyId::CheckPoint) && isIdleMode(bench.frame.GetBarMode());
}

bool beginPointCheck(Workbench &bench)
{
    const bool hasBegun = bench.keys.RunAction(KeyId::CheckPoint, 0, bench.frame.GetBarMode());
    if (!hasBegun)
        CPrompt(CLoadStr(text::KeyForChkPnt)).ShowMessage(CLoadStr(text::CheckNeeds));
    return hasBegun;
}

std::optional<QString> ChoosePointName(Workbench &bench)
{
    CCgPointDBFDlg list(bench.pointContext, &bench.frame);
    if (list.DoModalInMode(CCgPointDBFDlg::Pick) != CXGDialog::Ok || list.pickedPoint().isEmpty())
        return std::nullopt;
    return list.pickedPoint();
}

std::optional<QString> EnterNewPoint(Workbench &bench, const QString &name)
{
    CDlgEditPnts dialog(bench.pointContext, &bench.frame);
    Pnt point;
    point.name = name;
    const bool isNew = !name.isEmpty() && !bench.points.PointExists(name);
    if (dialog.DoModal(point, PointOrigin::typed(), isNew ? int(PointEntry::KeepsNameAndCode) : 0) != CXGDialog::Ok)
        return std::nullopt;
    return dialog.lastStoredName();
}

void installPointTools(Workbench &bench)
{
    QObject::connect(&bench.project, &CQuillmarkDoc::closing, &bench.frame, [&bench] {
        bench.pointContext.defaults = {};
        bench.pointContext.ignoredCodes.clear();
    });
    followSettings(bench);
    bench.pointContext.commands.push_back({.caption = text::DatabaseMap,
        .icon = "map",
        .run = [&bench](const QStringList &names) { showPointsOnMap(bench, names); },
        .page = 1,
        .chosen = PointCommand::Any});
    bench.frame.fieldSources.pointList = std::bind_front(pickPointInto, std::ref(bench));
    bench.frame.fieldSources.pointDatabase = [&bench] { return ChoosePointName(bench); };
    auto &list = bench.subjects.make<PerProject<ProjectPointList>>(
        bench.project, [&bench] { return std::make_unique<ProjectPointList>(bench); });

    const auto offer = [&bench](MenuId entry, KeyId key, const std::function<void()> &run) {
        bench.menu.bind(entry, run);
        bench.keys.bindWhenIdle(key, run);
    };
    offer(MenuId::KeyInPoints, KeyId::KeyInPoints, [&bench] { KeyInPoints(bench); });
    offer(MenuId::UndoLastPoint, KeyId::UndoLastPoint, [&bench] {
        QStringList returned;
        bench.questions.withHelp("Undo_Point.htm", [&] { returned = bench.points.UndoLastPoint(); });
        if (!returned.isEmpty())
            PassingNotice::showText(CLoadStr(text::DeletionUndone).arg(namedPoints(returned)));
    });
    bench.menu.bindWithFollowUp(MenuId::History, [&bench] { return showHistoryAndCheck(bench); });
    bench.keys.bind(KeyId::History, [&bench](int barMode, int key) {
        if (!opensHistory(barMode, key))
            return false;
        showHistoryAndCheck(bench);
        return true;
    });
    offer(MenuId::PointList, KeyId::PointList, [&list] {
        if (list)
            list->ShowDatabase();
    });

    bench.pointContext.chooseFor = [&list](int caption) {
        if (list)
            list->ShowDatabase(caption);
    };

    const auto edit = [&bench](const MapPick &pick) {
        if (pick.origin == MapPick::Project)
            EditPoint(bench, pick.point.name);
        else
            projectPointOf(bench, pick, bench.project.place().name);
    };
    bench.commands.bind(MapCommand::EditPoint, edit);
}
