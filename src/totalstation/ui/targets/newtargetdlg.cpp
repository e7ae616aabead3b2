#include "totalstation/ui/targets/newtargetdlg.h"

#include "foundation/text.h"
#include "text_totalstation_ui.h"
#include "totalstation/targets/constanttext.h"
#include "totalstation/ui/targets/targetwords.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

CNewTargetDlg::CNewTargetDlg(const CTargetCollection &others, t2::ModelId model, const CTarget &target, Use use)
    : m_others(others),
      m_family(t2::GetGeoComFamily(model)),
      m_roundPrism(t2::roundPrismOf(model)),
      m_target(target.countedFrom(CTarget::zeroOf(model)))
{
    m_target.setConstantZero(CTarget::zeroOf(model)); // as the page's labels say
    SetTitle(CLoadStr(use == Edit ? text::TargetEditTitle : text::TargetNewTitle));
    SetHelpPage(use == New ? byMake<QString>(m_family, "Screen-TM-NewTarget-Leica.htm",
                    "Screen-TM-NewTarget-Geomax.htm", "Screen-TM-NewTarget.htm")
                           : byMake<QString>(m_family, "Screen-EditTarget-Leica.htm", "Screen-EditTarget-Geomax.htm",
                               "Screen-EditTarget.htm"));
    SetOkButton(CLoadStr(text::TargetSave));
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
            = kind == T::Tape ? isGeoCom || m_target.GetKind() != T::OfTheSurveyor : kind == T::Prism || !isGeoCom;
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
    // Each follows the other while it is typed, so that the two never disagree.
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
        = m_name->isEnabled() ? m_target.SetName(m_name->text(), CTarget::longestTypedName, &m_others) : std::nullopt)
        return refuse(m_name, failure->text);
    m_target.SetReflectorKind(m_kind->GetSelectedData());
    m_target.SetPrismType(m_type->GetSelectedData());
    CXGDialog::OnOK();
}
