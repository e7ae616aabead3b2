#include "totalstation/ui/targets/targetlistdlg.h"

#include "foundation/text.h"
#include "text_answers.h"
#include "text_totalstation_ui.h"
#include "text_uikit.h"
#include "totalstation/targets/constanttext.h"
#include "totalstation/ui/targets/targetwords.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QBoxLayout>

/// Edits the name, kind and constant of one of the surveyor's own targets.
class CNewTargetDlg : public CXGDialog {
public:
    enum Use { New, Edit, Copy };
    /// `others` only serves to check whether a name is taken.
    CNewTargetDlg(const CTargetCollection &others, t2::ModelId model, const CTarget &target, Use use);

    const CTarget &GetTarget() const { return m_target; }

private:
    void OnOK() override;
    void addKinds();
    void addConstants();
    void refuse(CEditEx *field, const QString &reason);

    const CTargetCollection &m_others;
    t2::GeoComFamily m_family;
    t2::GeoComFamily m_roundPrism; // the make whose round prism is the zero of the constants
    CTarget m_target;
    CEditEx *m_name;
    CComboEx *m_kind = nullptr;
    CComboEx *m_type = nullptr;
    CEditEx *m_constant = nullptr;
    CEditEx *m_absolute = nullptr; // the absolute constant, which only one make shows beside the relative one
};

CTargetListDlg::CTargetListDlg(CTargetCollection &targets, int selected, t2::ModelId model)
    : m_targets(targets),
      m_model(model)
{
    SetTitle(CLoadStr(text::TargetListTitle));
    SetHelpPage(byMake<QString>(t2::GetGeoComFamily(model), "screen_target_list_Leica.htm",
        "screen_target_list_Geomax.htm", "screen_target_list.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done));
    QStringList columns{CLoadStr(text::TargetName), CLoadStr(text::TargetColumnConstant)};
    if (showsAbsolutes())
        columns += CLoadStr(text::TargetColumnAbsolute);
    if (Theme::current().screen() != Theme::Portrait) // on a portrait screen the names need the space
        columns << CLoadStr(text::TargetReflector) << CLoadStr(text::TargetPrismType);
    m_rows = new RowModel(columns, this);
    m_list = new GridView(m_rows);

    auto *buttons = new QHBoxLayout;
    const auto addButton = [&](int caption, const std::function<void()> &action) {
        auto *button = new CBtn(CLoadStr(caption), {});
        connect(button, &CBtn::clicked, this, action);
        buttons->addWidget(button, 1);
        return button;
    };
    addButton(text::TargetNew, [this] { add({}, false); });
    m_edit = addButton(text::TargetEdit, [this] { edit(); });
    m_delete = addButton(text::TargetDelete, [this] { remove(); });
    m_copy = addButton(text::TargetCopy, [this] { copy(); });
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->setSpacing(Theme::gap);
    layout->addWidget(m_list, 1);
    layout->addLayout(buttons);
    setContent(page);
    connect(m_list, &GridView::rowSelected, this, &CTargetListDlg::Refresh);
    FillGrid(selected);
}

void CTargetListDlg::FillGrid(int selected)
{
    QList<RowModel::Row> rows;
    for (int index = 0; index < m_targets.GetCount(); ++index) {
        const CTarget target = m_targets.GetAt(index)->withConstantFrom(CTarget::constantReferenceOf(m_model));
        QStringList texts{target.GetName(), constantText(target.GetPrismConstant())};
        if (showsAbsolutes())
            texts += constantText(target.GetLeicaConstant());
        texts << CTarget::GetReflectorKindName(target.GetReflectorKind())
              << CTarget::GetPrismTypeName(target.GetPrismType());
        if (target.suits(t2::GetGeoComFamily(m_model)))
            rows.append({texts, index});
    }
    m_rows->setRows(rows);
    m_list->selectRow(std::max(0, m_rows->rowOf(selected)));
    Refresh();
}

int CTargetListDlg::selectedIndex() const { return m_rows->rowData(m_list->selectedRow()).toInt(); }

const CTarget *CTargetListDlg::selectedTarget() const
{
    return m_list->selectedRow() < 0 ? nullptr : m_targets.GetAt(selectedIndex());
}

void CTargetListDlg::Refresh()
{
    const CTarget *target = selectedTarget();
    m_edit->setEnabled(target && !target->IsDefault());
    m_delete->setEnabled(target && !target->IsDefault());
    m_copy->setEnabled(target);
}

void CTargetListDlg::add(const CTarget &proposed, bool isCopy)
{
    CNewTargetDlg dialog(m_targets, m_model, proposed, isCopy ? CNewTargetDlg::Copy : CNewTargetDlg::New);
    if (dialog.DoModal() != Ok || !m_targets.Add(dialog.GetTarget()))
        return;
    m_made = m_targets.GetCount() - 1;
    FillGrid(*m_made);
}

void CTargetListDlg::edit()
{
    const int index = selectedIndex();
    CNewTargetDlg dialog(m_targets, m_model, *selectedTarget(), CNewTargetDlg::Edit);
    if (dialog.DoModal() == Ok && m_targets.SetAt(dialog.GetTarget(), index))
        FillGrid(index);
}

void CTargetListDlg::remove()
{
    const int index = selectedIndex();
    const QString question = CLoadStr(text::TargetDeleteQuestion).arg(selectedTarget()->GetName());
    if (!CPrompt(CLoadStr(text::TargetDelete)).confirmDestructive(question, text::TargetDelete, text::TargetKeep)
        || !m_targets.RemoveAt(index))
        return;
    m_removed.push_back(index);
    if (m_made)
        m_made = m_made == index ? std::nullopt : std::optional(CTargetCollection::indexAfterRemoval(*m_made, index));
    FillGrid(index - 1);
}

void CTargetListDlg::copy()
{
    CTarget own = selectedTarget()->withConstantFrom(CTarget::constantReferenceOf(m_model));
    own.SetKind(CTarget::UserTarget);
    own.SetCloneName({});
    own.SetLeicaStyle(false);
    add(own, true);
}

CNewTargetDlg::CNewTargetDlg(const CTargetCollection &others, t2::ModelId model, const CTarget &target, Use use)
    : m_others(others),
      m_family(t2::GetGeoComFamily(model)),
      m_roundPrism(t2::roundPrismOf(model)),
      m_target(target.withConstantFrom(CTarget::constantReferenceOf(model)))
{
    m_target.setConstantReference(CTarget::constantReferenceOf(model)); // the labels of the page name this zero
    SetTitle(CLoadStr(use == Edit ? text::TargetEditTitle : text::TargetNewTitle));
    SetHelpPage(use == New ? byMake<QString>(m_family, "Screen-TM-NewTarget-Leica.htm",
                    "Screen-TM-NewTarget-Geomax.htm", "Screen-TM-NewTarget.htm")
                           : byMake<QString>(m_family, "Screen-EditTarget-Leica.htm", "Screen-EditTarget-Geomax.htm",
                               "Screen-EditTarget.htm"));
    SetOkButton(CLoadStr(use == Edit ? text::TargetSave : text::AnswerAdd));
    m_name = form()->addText(CLoadStr(text::TargetName), target.GetName());
    m_name->setEnabled(use != Edit);
    addKinds();
    addConstants();
    setFirstField(use == Edit ? m_constant : m_name);
}

void CNewTargetDlg::addKinds()
{
    using T = CTarget;
    const bool isGeoCom = m_family != t2::GeoComFamily::None;
    m_kind = form()->addCombo(CLoadStr(text::TargetReflector));
    for (const int kind : {T::Prism, T::Reflectorless, T::Tape}) {
        const bool isOffered
            = kind == T::Tape ? isGeoCom || m_target.GetKind() != T::UserTarget : kind == T::Prism || !isGeoCom;
        if (isOffered || kind == m_target.GetReflectorKind())
            m_kind->AddItem(T::GetReflectorKindName(kind), kind);
    }
    m_kind->SelectData(m_target.GetReflectorKind());
    m_type = form()->addCombo(CLoadStr(text::TargetPrismType));
    for (const int type : {T::Circular, T::Prism360, T::Mini, T::MiniZero, T::Mini360, T::NoPrism, T::UserDefined})
        m_type->AddItem(T::GetPrismTypeName(type), type);
    m_type->SelectData(
        isGeoCom || !m_type->HasData(m_target.GetPrismType()) ? T::UserDefined : m_target.GetPrismType());
    m_type->setEnabled(!isGeoCom);
}

void CNewTargetDlg::addConstants()
{
    const QString millimetres = QStringLiteral("mm");
    m_constant = form()->addNumber(CLoadStr(byMake(m_roundPrism, text::TargetConstantRelative,
                                       text::TargetConstantRelative, text::TargetConstant)),
        constantText(m_target.GetPrismConstant()), millimetres);
    if (m_roundPrism != t2::GeoComFamily::None)
        form()->addNote(CLoadStr(text::TargetConstantInfo));
    if (m_roundPrism != t2::GeoComFamily::Leica)
        return;
    m_absolute = form()->addNumber(
        CLoadStr(text::TargetConstantAbsolute), constantText(m_target.GetLeicaConstant()), millimetres);
    // Typing in one field updates the other, so that they always agree.
    connect(m_constant, &QLineEdit::textChanged, this, [this](const QString &typed) {
        if (const auto value = readPrismConstant(typed)) {
            m_target.SetPrismConstant(*value);
            const QSignalBlocker quiet(m_absolute);
            m_absolute->setText(constantText(m_target.GetLeicaConstant()));
        }
    });
    connect(m_absolute, &QLineEdit::textChanged, this, [this](const QString &typed) {
        if (const auto value = readPrismConstant(typed)) {
            m_target.SetFromLeicaConstant(*value);
            const QSignalBlocker quiet(m_constant);
            m_constant->setText(constantText(m_target.GetPrismConstant()));
        }
    });
}

void CNewTargetDlg::refuse(CEditEx *field, const QString &reason)
{
    CPrompt(CLoadStr(text::TargetRefused)).ShowMessage(reason);
    form()->refuse(field);
}

void CNewTargetDlg::OnOK()
{
    for (CEditEx *field : {m_constant, m_absolute})
        if (field && !readPrismConstant(field->text()))
            return refuse(field, CLoadStr(text::TargetConstantWrong).arg(field->accessibleName()));
    m_target.SetPrismConstant(*readPrismConstant(m_constant->text()));
    if (const auto failure
        = m_name->isEnabled() ? m_target.SetName(m_name->text(), CTarget::maxTypedNameLength, &m_others) : std::nullopt)
        return refuse(m_name, failure->text);
    m_target.SetReflectorKind(m_kind->GetSelectedData());
    m_target.SetPrismType(m_type->GetSelectedData());
    CXGDialog::OnOK();
}
