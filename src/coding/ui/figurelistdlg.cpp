#include "coding/ui/figurelistdlg.h"

#include "coding/edfcfdoc.h"
#include "coding/topostate.h"
#include "text_answers.h"
#include "text_coding_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"

#include <QLabel>

namespace {

constexpr int maxNameLength = 31;
constexpr int nameColumn = 2;

RowModel::Row rowOf(const figure_rec &figure, const CEdFcfDoc &codes)
{
    const auto yesOrNo = [](bool isSo) { return CLoadStr(isSo ? text::FigureYes : text::FigureNo); };
    const QString &defaultName = figure.code.isEmpty() ? codes.featureOf({}).description : figure.code;
    QString label = codes.shownCode(figure.code);
    if (figure.name != defaultName && !figure.name.isEmpty())
        label += u' ' + figure.name;
    return {.texts = {QString::number(figure.index), yesOrNo(figure.status), label,
                QString::number(figure.pointCount()), yesOrNo(figure.isClosed())},
        .data = figure.id};
}

bool canGrow(const figure_rec *figure) { return figure && !figure->status && !figure->isClosed(); }

} // namespace

const figure_rec *ChooseFigure(const FigureContext &context, bool showsAll, QWidget *parent, FigureChoice choice)
{
    CFigureListDlg dialog(context, showsAll, choice, parent);
    return dialog.DoModal() == CXGDialog::Ok ? dialog.selected() : nullptr;
}

CFigureListDlg::CFigureListDlg(const FigureContext &context, bool showsAll, FigureChoice choice, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_choice(choice),
      m_rows(new RowModel(
          {CLoadStr(text::FigureIndexColumn), CLoadStr(text::FigureFinishedColumn), CLoadStr(text::FigureNameColumn),
              CLoadStr(text::FigurePointsColumn), CLoadStr(text::FigureLoopColumn)},
          this)),
      m_grid(new GridView(m_rows))
{
    SetTitle(CLoadStr(text::FigureListTitle));
    SetHelpPage(QStringLiteral("Figure_List.htm"));
    SetOkButton(CLoadStr(text::CodeListUse), QStringLiteral("check-lg"));
    m_grid->setWideColumn(nameColumn);
    m_grid->setTwoLines({nameColumn}, {1, 3, 4}, {0});
    m_grid->setEmptyText(CLoadStr(text::FigureListEmpty));

    setContent({m_grid, makeButtons()}, m_grid);
    setFirstField(m_grid);

    connect(m_grid, &GridView::rowSelected, this, &CFigureListDlg::showButtons);
    connect(m_grid, &GridView::chosen, okButton(), &CBtn::click); // so nothing happens while that is disabled
    m_openOnly->setChecked(!showsAll);
    fill(m_context.figures.activeFigure());
}

QWidget *CFigureListDlg::makeButtons()
{
    auto *buttons = new ButtonGrid(3);
    buttons->setLowScreenColumns(m_context.joinPoints ? 4 : 6);
    const auto add = [&](int caption, const char *icon, const std::function<void(const figure_rec &)> &action) {
        CBtn *button = m_forSelected.emplace_back(buttons->add(CLoadStr(caption), QLatin1String(icon)));
        connect(button, &CBtn::clicked, this, [this, action] {
            const int id = selected()->id;
            action(*selected());
            showChanged();
            fill(m_context.figures.FindFigureById(id));
        });
        return button;
    };
    connect(buttons->add(CLoadStr(text::FigureListNew), "plus-lg"), &CBtn::clicked, this, &CFigureListDlg::newFigure);
    if (m_context.joinPoints) {
        connect(buttons->add(CLoadStr(text::FigureListJoin), "vector-pen"), &CBtn::clicked, this,
            [this] { closeAndRun(m_context.joinPoints); });
        m_addCorner = buttons->add(CLoadStr(text::FigureListCorner), "corner");
        connect(m_addCorner, &CBtn::clicked, this, [this] { closeAndRun(m_context.addCorner); });
    }
    add(text::FigureListPoints, "list-ol",
        [this](const figure_rec &figure) { FigurePointsDlg(m_context, figure, this).DoModal(); });
    m_status = add(text::FigureListFinish, "flag", [this](const figure_rec &figure) { toggleStatus(figure); });
    add(text::FigureListClose, "pentagon", [this](const figure_rec &figure) { closeLoop(figure); });
    add(text::FigureListDelete, "trash",
        [this](const figure_rec &figure) { m_context.figures.ConfirmDeleteFigure(figure); });
    m_openOnly = buttons->add(CLoadStr(text::FigureListOpenOnly), "funnel");
    m_openOnly->setCheckable(true);
    connect(m_openOnly, &CBtn::clicked, this, [this] { fill(selected()); });
    return buttons;
}

const figure_rec *CFigureListDlg::selected() const
{
    return m_context.figures.FindFigureById(m_rows->rowData(m_grid->selectedRow()).toInt());
}

void CFigureListDlg::fill(const figure_rec *figureToSelect)
{
    QList<RowModel::Row> rows;
    for (const auto &figure : m_context.figures.figures()) {
        if (!figure->status || !m_openOnly->isChecked())
            rows << rowOf(*figure, m_context.codes);
    }
    std::ranges::stable_sort(rows, {}, [](const RowModel::Row &row) { return row.texts.front(); });
    m_rows->setRows(rows);
    m_grid->selectRow(figureToSelect ? m_rows->rowOf(figureToSelect->id) : -1);
    showButtons();
}

void CFigureListDlg::showButtons()
{
    const figure_rec *figure = selected();
    for (CBtn *button : std::as_const(m_forSelected))
        button->setEnabled(figure);
    if (m_addCorner)
        m_addCorner->setEnabled(canGrow(figure) && figure->last());
    okButton()->setEnabled(figure && (m_choice == FigureChoice::ToEdit || !figure->status));
    setPrimaryButton(figure && !okButton()->isEnabled() ? cancelButton() : okButton());
    m_status->setText(CLoadStr(figure && figure->status ? text::FigureListReopen : text::FigureListFinish));
}

void CFigureListDlg::newFigure()
{
    CDlgNewFig dialog(m_context, this);
    if (dialog.DoModal() != Ok)
        return;
    const figure_rec *begun = m_context.figures.BeginFigure(dialog.code(), dialog.name());
    showChanged();
    fill(begun);
}

void CFigureListDlg::closeAndRun(const std::function<void(const figure_rec *)> &tool)
{
    const figure_rec *figure = selected();
    OnCancel();
    tool(canGrow(figure) ? figure : nullptr);
}

// changes are saved already, so Cancel would be wrong
void CFigureListDlg::showChanged() { SetDoneButton(); }

void CFigureListDlg::toggleStatus(const figure_rec &figure)
{
    if (m_context.figures.SetFigureClosed(figure, figure.status))
        endLineCommand(figure);
}

void CFigureListDlg::closeLoop(const figure_rec &figure)
{
    if (m_context.figures.CloseFigure(figure))
        endLineCommand(figure);
}

void CFigureListDlg::endLineCommand(const figure_rec &figure)
{
    if (&figure == m_context.figures.activeFigure())
        m_context.topo.SetSelectionMode(NoLineCommand);
}

// The points of a figure

FigurePointsDlg::FigurePointsDlg(const FigureContext &context, const figure_rec &figure, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_figure(figure.id),
      m_rows(new RowModel({CLoadStr(text::FigurePointColumn), CLoadStr(text::FigureCodeColumn)}, this)),
      m_grid(new GridView(m_rows))
{
    SetTitle(CLoadStr(text::FigurePointsTitle).arg(m_context.figures.GetFigureLabel(&figure)));
    SetHelpPage(QStringLiteral("Figure_List.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    auto *buttons = new ButtonGrid(2);
    m_insert = buttons->add(CLoadStr(text::FigureInsertPoint), "node-plus");
    connect(m_insert, &CBtn::clicked, this, &FigurePointsDlg::insertPoint);
    m_remove = buttons->add(CLoadStr(text::FigureTakePointOut), "node-minus");
    connect(m_remove, &CBtn::clicked, this, &FigurePointsDlg::removePoint);
    setContent({m_grid, buttons}, m_grid);
    setFirstField(m_grid);
    connect(m_grid, &GridView::rowSelected, this, &FigurePointsDlg::showButtons);
    fill(-1);
}

const figure_rec *FigurePointsDlg::figure() const { return m_context.figures.FindFigureById(m_figure); }

void FigurePointsDlg::fill(int row)
{
    QList<RowModel::Row> rows;
    const figure_rec *line = figure();
    for (std::size_t i = 0; line && i < line->pointCount(); ++i)
        rows << RowModel::Row{.texts = {line->vertices[i].point.name, line->vertices[i].point.code}};
    m_rows->setRows(rows);
    m_grid->selectRow(row);
    showButtons(row);
}

void FigurePointsDlg::showButtons(int row)
{
    m_insert->setEnabled(row >= 0);
    m_remove->setEnabled(row >= 0 && m_rows->rowCount() > 2); // a single point is no line
}

void FigurePointsDlg::insertPoint()
{
    const int row = m_grid->selectedRow();
    const auto point = m_context.choosePoint ? m_context.choosePoint() : std::nullopt;
    if (!point || !figure())
        return;
    if (m_context.figures.InsertPoint(*figure(), *point, std::size_t(row)))
        fill(row + 1);
    else
        CPrompt(title()).ShowMessage(CLoadStr(text::FigureHasNoRoom));
}

void FigurePointsDlg::removePoint()
{
    m_context.figures.RemovePoint(*figure(), std::size_t(m_grid->selectedRow()));
    fill(-1);
}

// A new figure

CDlgNewFig::CDlgNewFig(const FigureContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_codeButton(new CBtn({}, QStringLiteral("tag")))
{
    SetTitle(CLoadStr(text::NewFigureTitle));
    SetHelpPage(QStringLiteral("New_Figure.htm"));
    SetOkButton(CLoadStr(text::AnswerCreate));
    m_label = form()->addHeading({});
    m_label->setTextFormat(Qt::PlainText);
    m_codeButton->setAccessibleName(CLoadStr(text::NewFigureCode));
    form()->addWidget(m_codeButton, true);
    m_name = form()->addText(CLoadStr(text::NewFigureName));
    m_name->setMaxLength(maxNameLength);
    connect(m_codeButton, &CBtn::clicked, this, [this] { setCode(m_context.chooseCode(m_code).value_or(m_code)); });
    setCode(m_context.topo.code());
}

QString CDlgNewFig::name() const { return m_name->text().trimmed(); }

// Shows the label that the figure will have.
void CDlgNewFig::setCode(const QString &code)
{
    m_code = code;
    m_codeButton->setText(m_context.codes.shownCode(code));
    figure_rec figure;
    figure.code = m_context.codes.listedSpelling(code);
    figure.index = m_context.figures.NextIndexForCode(figure.code);
    m_label->setText(m_context.figures.GetFigureLabel(&figure));
}
