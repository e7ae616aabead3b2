#include "coding/ui/automaplistdlg.h"

#include "coding/codesearch.h"
#include "coding/edfcfdoc.h"
#include "coding/ui/automapattrdlg.h"
#include "coding/ui/codeswatch.h"
#include "datamodel/samecode.h"
#include "text_answers.h"
#include "text_app_ui.h"
#include "text_coding_ui.h"
#include "text_datamodel.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/fullfield.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/lists/gridview.h"

#include <QFileInfo>
#include <QScopedValueRollback>

#include <algorithm>

namespace {
constexpr int symbolSize = 28;
constexpr int maxCodeLength = 32;
} // namespace

/// The rows of the list, each with its code as data. Symbols are drawn only for visible rows.
class CodeRows : public RowModel {
public:
    CodeRows(const AutomapCollectionQM &list, QObject *parent)
        : RowModel({CLoadStr(text::CodeColumn), CLoadStr(text::CodeDescription), CLoadStr(text::CodeLayer)}, parent),
          m_list(list)
    {
    }

    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role != Qt::DecorationRole || index.column() != 0)
            return RowModel::data(index, role);
        const AutomapObjectQM *entry = m_list.find(rowData(index.row()).toString());
        if (!entry)
            return {};
        return symbolPicture(m_list, entry->feature().symbolNumber, entry->feature().symbolColour, symbolSize);
    }

private:
    const AutomapCollectionQM &m_list;
};

AutomapObjectQM *addCodeToList(CEdFcfDoc &codes, const QString &code)
{
    const auto failure = codes.addToList(code);
    if (!failure)
        return codes.automap().find(code);
    CPrompt(CLoadStr(text::UnknownCodeTitle)).ShowMessage(failure->text);
    return nullptr;
}

bool confirmNewCode(CEdFcfDoc &codes, const QString &title, const QString &code, int use, QStringList &leftOut)
{
    if (code.isEmpty() || codes.hasFeature(code) || leftOut.contains(code))
        return true;
    CPrompt question(title);
    question.SetOkButton(CLoadStr(text::UnknownCodeAdd));
    question.SetExtraButton(CLoadStr(use));
    question.SetCancelButton(CLoadStr(text::AnswerCorrect));
    const int answer = question.PromptWithExtraButton(CLoadStr(text::NewCodeQuestion).arg(code));
    if (answer == CPrompt::Extra)
        leftOut << code;
    return answer == CPrompt::Extra || (answer == 1 && addCodeToList(codes, code));
}

CDlgAutomapList::CDlgAutomapList(CEdFcfDoc &codes, const CSvPnts &points, const QString &library, QWidget *parent)
    : CXGDialog(parent),
      m_codes(codes),
      m_points(points),
      m_rows(new CodeRows(codes.automap(), this)),
      m_field(new CEditEx),
      m_grid(new GridView(m_rows))
{
    SetTitle(CLoadStr(text::CodeListTitle));
    const QFileInfo source(library);
    SetSubtitle(
        CLoadStr(text::CodeListSource).arg(source.isFile() ? source.fileName() : CLoadStr(text::CodeListNoSource)));
    SetHelpPage(QStringLiteral("automap_library.htm"));
    SetOkButton(CLoadStr(text::CodeListUse), QStringLiteral("check-lg"));
    m_field->Init(CEditEx::FromKeyPad);
    m_grid->setWideColumn(1);
    m_grid->setTwoLines({0}, {1, 2});
    m_grid->setEmptyText(CLoadStr(text::CodeListNothingFound));

    setContent({new FormField(CLoadStr(text::CodeColumn), m_field), m_grid, makeButtons()}, m_grid);
    setFirstField(m_field);

    connect(m_field, &QLineEdit::textEdited, this, &CDlgAutomapList::AutoComplete);
    connect(m_field, &QLineEdit::selectionChanged, this, [this] {
        if (m_field->hasSelectedText() && m_field->selectionStart() == 0)
            m_typed.clear(); // the next letter begins another code
    });
    connect(m_field, &QLineEdit::returnPressed, this, [this] {
        m_field->deselect(); // which keeps the letters that completion added
        OnOK();
    });
    connect(m_grid, &GridView::rowSelected, this, &CDlgAutomapList::takeRow);
    connect(m_grid, &GridView::chosen, this, &CDlgAutomapList::OnOK);
}

QWidget *CDlgAutomapList::makeButtons()
{
    auto *buttons = new ButtonGrid(4);
    const auto add = [&](int caption, const char *icon, const std::function<void()> &action) {
        CBtn *button = buttons->add(CLoadStr(caption), QLatin1String(icon));
        connect(button, &CBtn::clicked, this, action);
        return button;
    };
    add(text::CodeListNew, "plus-lg", [this] { newCode(); });
    m_edit = add(text::CodeListEdit, "pencil", [this] { editCode(); });
    m_delete = add(text::CodeListDelete, "trash", [this] { deleteCode(); });
    m_usedOnly = add(text::CodeListUsedOnly, "funnel", [this] {
        showsUsedOnly = m_usedOnly->isChecked();
        showCode(code());
    });
    m_usedOnly->setCheckable(true);
    return buttons;
}

int CDlgAutomapList::DoModalWithCode(const QString &code)
{
    const bool isNone = code == CLoadStr(text::NoDescriptionCode) || code == CLoadStr(text::NoDescription);
    m_usedOnly->setChecked(showsUsedOnly);
    showCode(isNone ? QString() : code);
    return DoModal();
}

QString CDlgAutomapList::code() const { return m_field->text().trimmed(); }

void CDlgAutomapList::FillGrid()
{
    m_listed = sortedCodes(m_codes, showsUsedOnly ? &m_points : nullptr);
    m_unlisted = unlistedCodes(m_codes, m_points);
    showRows({});
}

void CDlgAutomapList::showRows(const QString &letters)
{
    QList<RowModel::Row> rows;
    for (const AutomapObjectQM *entry : codesWith(m_listed, letters))
        rows.append({.texts = {entry->getName(), entry->feature().description, entry->feature().lineLayer},
            .data = entry->getName()});
    for (const QString &code : m_unlisted.filter(letters, Qt::CaseInsensitive))
        rows.append({.texts = {code}, .data = code});
    std::ranges::stable_sort(rows, {}, [](const RowModel::Row &row) { return row.data.toString(); });
    if (letters.isEmpty())
        rows.prepend({.texts = {CLoadStr(text::NoCode)}, .data = QString()});
    const QScopedValueRollback selecting(m_isSelecting, true);
    m_rows->setRows(rows);
}

void CDlgAutomapList::showCode(const QString &code)
{
    FillGrid();
    select(m_codes.automap().find(code));
    m_field->setText(code);
    m_field->selectAll();
    m_typed.clear();
}

void CDlgAutomapList::select(const AutomapObjectQM *entry)
{
    const QScopedValueRollback selecting(m_isSelecting, true);
    m_grid->selectRow(entry ? m_rows->rowOf(entry->getName()) : -1);
    takeRow(m_grid->selectedRow());
}

void CDlgAutomapList::takeRow(int row)
{
    m_edit->setEnabled(!m_rows->rowData(row).toString().isEmpty());
    m_delete->setEnabled(selected());
    if (row < 0 || m_isSelecting)
        return;
    m_typed = m_rows->rowData(row).toString();
    m_field->setText(m_typed);
}

AutomapObjectQM *CDlgAutomapList::selected() const
{
    const QString code = m_rows->rowData(m_grid->selectedRow()).toString();
    return code.isEmpty() ? nullptr : m_codes.automap().find(code);
}

// Nothing is completed when the text gets shorter. Otherwise deleted letters would come back, and a code that begins
// another one could not be typed.
void CDlgAutomapList::AutoComplete(const QString &text)
{
    const QString typed = CEdFcfDoc::TruncateCode(text);
    if (typed.size() < text.size())
        showFieldFullNotice(int(typed.size()));
    const bool isShortened = typed.size() <= m_typed.size();
    const int cursor = m_field->cursorPosition();
    const AutomapObjectQM *entry = completedCode(m_listed, typed);
    if (entry && isShortened && entry->getName().size() > typed.size())
        entry = nullptr;
    showRows(typed.trimmed());
    select(entry);
    const QString shown = entry ? entry->getName() : inCapitals(typed);
    m_field->setText(shown);
    if (shown.size() > typed.size())
        m_field->setSelection(int(shown.size()), int(typed.size() - shown.size()));
    else
        m_field->setCursorPosition(cursor);
    m_typed = typed;
}

bool CDlgAutomapList::CheckTypedCode()
{
    return !asksForNewCodes
        || confirmNewCode(m_codes, CLoadStr(text::UnknownCodeTitle), code(), text::UnknownCodeUse, ignoredCodes);
}

void CDlgAutomapList::OnOK()
{
    if (CheckTypedCode())
        CXGDialog::OnOK();
}

void CDlgAutomapList::newCode()
{
    CPrompt box(CLoadStr(text::UnknownCodeTitle));
    box.SetOkButton(CLoadStr(text::AnswerAdd));
    // If no code was found for the typed letters, they are most likely the new code.
    const QString proposed = m_codes.hasFeature(code()) ? QString() : code();
    if (!box.PromptInput(CLoadStr(text::NewCodePrompt), proposed, maxCodeLength) || box.input().trimmed().isEmpty())
        return;
    addCode(inCapitals(box.input().trimmed()));
}

void CDlgAutomapList::addCode(const QString &name)
{
    AutomapObjectQM *added = addCodeToList(m_codes, name);
    if (!added)
        return;
    if (CDlgAutomapAttr(m_codes.automap(), this).DoModalForCode(*added) == Ok)
        showCode(name);
    else
        removeFromList(name);
}

void CDlgAutomapList::editCode()
{
    AutomapObjectQM *listed = selected();
    if (!listed)
        // a code that points have but the list lacks
        return addCode(inCapitals(m_rows->rowData(m_grid->selectedRow()).toString()));
    CDlgAutomapAttr(m_codes.automap(), this).DoModalForCode(*listed);
    showCode(code());
}

void CDlgAutomapList::deleteCode()
{
    const QString name = selected()->getName();
    if (!CPrompt(CLoadStr(text::CodeListDelete))
             .confirmDestructive(CLoadStr(text::DeleteCodeQuestion).arg(name), text::CodeListDelete, text::AnswerKeep))
        return;
    m_field->clear();
    removeFromList(name);
}

void CDlgAutomapList::removeFromList(const QString &name)
{
    m_codes.automap().RemoveCode(name);
    showCode(code());
    if (const auto failure = m_codes.automap().SaveCodeList())
        CPrompt(title()).ShowMessage(failure->text);
}
