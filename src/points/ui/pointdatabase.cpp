#include "points/ui/pointdatabase.h"

#include "coordsys/localtransformation.h"
#include "foundation/somenames.h"
#include "foundation/writtennumbers.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/points/pointsummary.h"
#include "job/replay/rawreplay.h"
#include "points/ui/editpoints.h"
#include "points/ui/finddlg.h"
#include "points/ui/pointcodes.h"
#include "project/projectcoding.h"
#include "text_answers.h"
#include "text_job.h"
#include "text_job_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/lists/searchedlist.h"
#include "uikit/ui/theme/theme.h"

#include <QVBoxLayout>

namespace {

constexpr int pageCount = 3;
enum Command {
    FindCommand = 1157,
    EditCommand = 1184,
    // shown while several points are selected, with the tools of the first page, instead of Edit and Add
    CodesCommand = 1185,
    DeleteCommand = 1188,
    AddCommand = 1190,
    TransformCommand = 2800,
    DescribeCommand = 1158,
    NextPageCommand = 1739,
    FirstOfTools = 10000
};

void showInTwoLines(GridView &list, const PointListModel &model)
{
    QList<int> upper, lower;
    int shown = 0;
    for (const PointListModel::Column &column : model.GetColumnTable()) {
        if (column.field == QLatin1String("NAME") || column.field == QLatin1String("CODE"))
            upper << shown;
        else if (column.coordinate >= 0)
            lower << shown;
        shown += column.isShown;
    }
    list.setTwoLines(upper, lower);
}

} // namespace

CCgPointDBFDlg::CCgPointDBFDlg(PointContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_model(context.points, context.job)
{
    SetHelpPage(QStringLiteral("coordinate_database.htm"));
    SetTitle(CLoadStr(text::DatabaseTitle));
    SetOkButton(CLoadStr(text::DatabaseChoose));
    makeList();
    makeButtons();
    connect(&m_model, &QAbstractItemModel::modelReset, this, [this] {
        UpdateButtons();
        showCount();
    });
    ShowDatabase(Manage);
}

CCgPointDBFDlg::~CCgPointDBFDlg() = default;

void CCgPointDBFDlg::makeList()
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(Theme::gap);
    auto *head = new QHBoxLayout;
    head->setSpacing(Theme::gap);
    m_count = new CStaticEx({}, 18, 400, Tone::Soft);
    m_showAll = new CBtn(CLoadStr(text::DatabaseShowAll), QStringLiteral("x-lg"));
    m_several = new CBtn(CLoadStr(text::DatabaseSeveral), QStringLiteral("list-check"));
    m_several->setCheckable(true);
    head->addWidget(m_count, 1);
    for (CBtn *button : {m_showAll, m_several}) {
        button->setFixedHeight(Theme::smallestTarget);
        head->addWidget(button);
    }
    m_list = new GridView(&m_model);
    showInTwoLines(*m_list, m_model);
    m_list->horizontalHeader()->setSortIndicator(0, Qt::AscendingOrder);
    m_list->setSortable(true);
    m_list->setEmptyText(CLoadStr(text::DatabaseEmpty));
    layout->addLayout(head);
    layout->addWidget(m_list, 1);
    setContent(page);
    setFirstField(m_list);

    connect(m_showAll, &CBtn::clicked, &m_model, &PointListModel::showAll);
    connect(m_several, &CBtn::toggled, this, [this](bool isOn) {
        m_list->setSelectionMode(isOn ? QAbstractItemView::MultiSelection : QAbstractItemView::ExtendedSelection);
        if (!isOn && countSelected() > 1)
            m_list->clearSelection();
    });
    // A single selected point may be just the one stored last, which the surveyor did not select.
    connect(m_several, &CBtn::clicked, m_list, [this](bool isOn) {
        if (isOn && countSelected() == 1)
            m_list->clearSelection();
    });
    connect(m_list, &GridView::rowSelected, this, [this] {
        UpdateButtons();
        showCount();
    });
    connect(m_list, &GridView::chosen, this, [this] { m_mode == Pick ? OnOK() : EditSelectedPoint(); });
}

void CCgPointDBFDlg::makeButtons()
{
    const auto add = [this](int command, int page, int caption, const char *icon) {
        m_functions.append({command, page, addButton(CLoadStr(caption), QLatin1String(icon), command)});
    };
    add(EditCommand, 0, text::DatabaseEdit, "pencil");
    add(CodesCommand, 0, text::DatabaseCodes, "tag");
    addCommandsOf(0);
    add(AddCommand, 0, text::DatabaseAdd, "plus-lg");
    add(DeleteCommand, 0, text::DatabaseDelete, "trash");
    add(FindCommand, 0, text::DatabaseFind, "search");
    addCommandsOf(1);
    add(TransformCommand, 1, text::DatabaseTransform, "bounding-box-circles");
    add(DescribeCommand, 1, text::DatabaseDescribe, "card-list");
    addCommandsOf(2);
    add(NextPageCommand, -1, text::DatabaseMore, "three-dots");
}

void CCgPointDBFDlg::addCommandsOf(int page)
{
    for (const PointCommand &command : m_context.commands) {
        if (command.page != page)
            continue;
        const int number = FirstOfTools + int(m_functions.size());
        CBtn *button = addButton(CLoadStr(command.caption), QLatin1String(command.icon), number);
        m_functions.append({number, page, button, command});
    }
}

void CCgPointDBFDlg::showEvent(QShowEvent *event)
{
    m_model.setFollowing(true);
    CXGDialog::showEvent(event);
}

void CCgPointDBFDlg::hideEvent(QHideEvent *event)
{
    m_model.setFollowing(false);
    CXGDialog::hideEvent(event);
}

int CCgPointDBFDlg::DoModalInMode(int mode)
{
    m_picked.clear();
    ShowDatabase(mode);
    return DoModal();
}

void CCgPointDBFDlg::ShowDatabase(int mode)
{
    m_mode = mode;
    SetSubtitle({});
    if (m_model.isSearch()) // the last search would hide the other points
        m_model.showAll();
    SetHeaderStyle(mode == Pick ? OkCancel : CancelOnly);
    cancelButton()->setRole(CBtn::Plain); // before SetDoneButton(), whose icon depends on the role
    mode == Pick ? SetCancelButton(CLoadStr(text::Cancel), "x-lg") : SetDoneButton();
    m_several->setVisible(mode == Manage);
    m_several->setChecked(false);
    m_list->setSelectionMode(mode == Pick ? QAbstractItemView::SingleSelection : QAbstractItemView::ExtendedSelection);
    m_list->clearSelection();
    ShowPage(0);
    UpdateButtons();
    showCount();
}

void CCgPointDBFDlg::ShowForCommand(int caption)
{
    ShowDatabase(Manage);
    SetSubtitle(CLoadStr(text::DatabaseChooseFor).arg(CLoadStr(caption)));
    m_several->setChecked(true);
    for (const Function &function : std::as_const(m_functions))
        if (function.ofTool && function.ofTool->caption == caption)
            return ShowPage(function.page);
}

void CCgPointDBFDlg::ShowPage(int page)
{
    m_page = page;
    const bool isPortrait = Theme::current().screen() == Theme::Portrait;
    for (const Function &function : m_functions) {
        if (function.command == TransformCommand)
            function.button->setText(CLoadStr(isPortrait ? text::DatabaseTransformShort : text::DatabaseTransform));
        if (function.command == DescribeCommand)
            function.button->setText(CLoadStr(isPortrait ? text::DatabaseDescribeShort : text::DatabaseDescribe));
    }
    showFunctions();
}

void CCgPointDBFDlg::showFunctions()
{
    const bool isSeveral = countSelected() > 1;
    const auto suits = [isSeveral](const Function &function) {
        const bool isOfSeveral = function.command == CodesCommand || (function.ofTool && function.page == 0);
        const bool isOfOne = function.command == EditCommand || function.command == AddCommand;
        return isSeveral ? !isOfOne : !isOfSeveral;
    };
    for (const Function &function : m_functions) {
        const bool isOnPage = function.page == m_page || function.page < 0;
        function.button->setVisible(m_mode == Manage && isOnPage && suits(function));
    }
    UpdateHeaderButtons();
}

int CCgPointDBFDlg::countSelected() const
{
    int count = 0;
    for (const QItemSelectionRange &range : m_list->selectionModel()->selection())
        count += range.height();
    return count;
}

void CCgPointDBFDlg::UpdateButtons()
{
    const int count = countSelected();
    okButton()->setEnabled(count == 1);
    for (const Function &function : m_functions) {
        switch (function.command) {
        case EditCommand:
            function.button->setEnabled(count == 1);
            break;
        case DeleteCommand:
        case TransformCommand:
            function.button->setEnabled(count >= 1);
            break;
        default:
            if (function.ofTool)
                function.button->setEnabled(function.ofTool->takes(count));
            break;
        }
    }
    showFunctions();
}

void CCgPointDBFDlg::showCount()
{
    const int selected = countSelected();
    const QString shown = withThousands(m_model.rowCount()), all = withThousands(m_context.points.GetCount());
    QString text = m_model.isSearch()      ? CLoadStr(text::DatabaseFound).arg(shown, all)
        : m_context.points.GetCount() == 1 ? CLoadStr(text::DatabaseCountOne)
                                           : CLoadStr(text::DatabaseCount).arg(all);
    if (selected > 1)
        text = CLoadStr(text::DatabaseSelected).arg(withThousands(selected), shown);
    m_count->setText(text);
    m_showAll->setVisible(m_model.isSearch());
    m_list->setEmptyText(CLoadStr(m_model.isSearch() ? text::DatabaseNoneFound : text::DatabaseEmpty));
}

QStringList CCgPointDBFDlg::selectedNames() const
{
    // what is done with the names takes the rest of the time
    Progress::Part work(m_context.points.raw().progress(), 0.2);
    work.expect(std::size_t(countSelected()));
    QStringList names;
    names.reserve(countSelected());
    for (const QItemSelectionRange &range : m_list->selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            names << m_model.name(row);
    }
    return names;
}

void CCgPointDBFDlg::select(const QString &name) { m_list->selectRow(m_model.rowOf(name)); }

void CCgPointDBFDlg::OnOK()
{
    if (countSelected() != 1)
        return;
    m_picked = selectedNames().first();
    CXGDialog::OnOK();
}

void CCgPointDBFDlg::OnCommand(int command)
{
    switch (command) {
    case FindCommand:
        find();
        break;
    case EditCommand:
        EditSelectedPoint();
        break;
    case CodesCommand:
        changeCodes();
        break;
    case DeleteCommand:
        deleteChosen();
        break;
    case AddCommand:
        storeByHand();
        break;
    case TransformCommand:
        transform();
        break;
    case DescribeCommand:
        describe();
        break;
    case NextPageCommand: {
        // Skip pages that have no buttons.
        int page = m_page;
        do
            page = (page + 1) % pageCount;
        while (std::none_of(m_functions.begin(), m_functions.end(),
            [page](const Function &function) { return function.page == page; }));
        ShowPage(page);
        break;
    }
    default:
        runTool(command);
    }
}

/// The list closes for a tool that needs one point, because that tool continues beside the map.
void CCgPointDBFDlg::runTool(int number)
{
    const auto function = std::ranges::find(m_functions, number, &Function::command);
    if (function == m_functions.end() || !function->ofTool)
        return;
    const PointCommand tool = *function->ofTool;
    const QStringList names = selectedNames();
    if (tool.chosen == PointCommand::One)
        CXGDialog::OnCancel();
    tool.run(names);
}

void CCgPointDBFDlg::find()
{
    if (!m_find) {
        m_find = std::make_unique<CFindDlg>(m_context, [this](const PointCriteria &criteria) {
            // All points that are found get selected, and the next tap may change them all. So an empty search must
            // find none.
            const bool isEmpty = PointSearch(m_context.points, criteria).testsNothing();
            return isEmpty || m_model.find(criteria) ? 0 : m_model.rowCount();
        });
    }
    const bool hasFound = m_find->DoModal() == Ok;
    if (!m_model.isSearch())
        return;
    if (m_model.rowCount() == 0) {
        m_model.showAll();
        return;
    }
    if (!hasFound)
        return;
    m_list->selectAll();
    m_list->scrollToTop();
}

void CCgPointDBFDlg::EditSelectedPoint()
{
    const CgPointQM *point = countSelected() == 1 ? m_context.points.FindPoint(selectedNames().first()) : nullptr;
    if (!point)
        return;
    Pnt record = point->NewPnt();
    CDlgEditPnts dialog(m_context, this);
    dialog.isNewPoint = false;
    dialog.mayRename = true;
    if (dialog.DoModal(record, PointOrigin::correction()) == Ok)
        select(dialog.lastStoredName());
}

void CCgPointDBFDlg::changeCodes() { PointCodesDlg(m_context, selectedNames(), this).DoModal(); }

void CCgPointDBFDlg::deleteChosen()
{
    std::optional<Progress::Part> work(std::in_place, m_context.points.raw().progress());
    work->expect(std::size_t(countSelected()));
    const QStringList names = selectedNames();
    if (names.isEmpty())
        return;
    QString question = names.size() == 1
        ? CLoadStr(text::DeleteOneQuestion).arg(names.first())
        : CLoadStr(text::DeleteQuestion).arg(withThousands(names.size()), joinFirstNames(names));
    question += m_context.points.setUpRemark(names);
    if (const QString loss = m_context.coding.warningOfDeletion(names); !loss.isEmpty())
        question += "\n\n" + loss;
    work.reset();
    if (!CPrompt(title()).confirmDestructive(question, text::DatabaseDelete, text::AnswerKeep))
        return;
    if (const auto failure = m_context.points.DeletePoints(names))
        CPrompt(title()).ShowMessage(failure->text);
}

void CCgPointDBFDlg::storeByHand()
{
    CDlgEditPnts dialog(m_context, this);
    if (dialog.StoreManualPoint() > 0)
        select(dialog.lastStoredName());
}

void CCgPointDBFDlg::transform()
{
    const LocalTransformation &parameters = m_context.job.station.localization;
    if (IsIdentity(parameters)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::NoLocalTransformation));
        return;
    }
    if (!CPrompt(title()).confirmDestructive(CLoadStr(text::TransformQuestion), text::AnswerApply, text::AnswerCancel))
        return;
    const int count = m_context.points.TransformSelected(
        selectedNames(), [&](const PntXYZ &place) { return TransformPoint(parameters, place); });
    PassingNotice::showText(count == 0 ? CLoadStr(text::NoPointTransformed)
            : count == 1               ? CLoadStr(text::OnePointTransformed)
                                       : CLoadStr(text::PointsTransformed).arg(count));
}

void CCgPointDBFDlg::describe()
{
    CTextDlg(this).DoModal(title(), DescribePointSet(m_context.points, m_context.job.units));
}

std::optional<Pnt> PickPointFromList(
    PointContext &context, const QString &name, bool position, const QString &title, QWidget *parent)
{
    PointListModel model(
        context.points, context.job, position ? PointListModel::ForChoiceWithPosition : PointListModel::ForChoice);
    CXGDialog dialog(parent);
    dialog.SetTitle(title.isEmpty() ? CLoadStr(text::ChoiceTitle) : title);
    dialog.SetHelpPage(QStringLiteral("coordinate_database.htm"));
    dialog.SetOkButton(CLoadStr(text::ChoiceButton));
    dialog.SetCancelButton(CLoadStr(text::ChoiceCancel));
    auto *list = new SearchedList(&model);
    showInTwoLines(*list->view(), model);
    list->setEmptyText(CLoadStr(text::DatabaseEmpty));
    dialog.setContent(list);
    dialog.setFirstField(list->view());
    QObject::connect(
        list, &SearchedList::rowSelected, &dialog, [&](int row) { dialog.okButton()->setEnabled(row >= 0); });
    QObject::connect(list, &SearchedList::chosen, &dialog, [&] { dialog.EndDialog(CXGDialog::Ok); });
    dialog.okButton()->setEnabled(false);
    list->selectRow(model.rowOf(name));
    if (dialog.DoModal() != CXGDialog::Ok || !model.point(list->selectedRow()))
        return std::nullopt;
    return model.point(list->selectedRow())->NewPnt();
}
