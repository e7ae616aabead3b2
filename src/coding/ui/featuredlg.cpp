#include "coding/ui/featuredlg.h"

#include "text_coding_files.h"
#include "text_coding_ui.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <algorithm>

void EditAttributes(CFeatureDB &library, const QString &point, const QString &code, QWidget *parent)
{
    if (!library.isLoaded() || point.isEmpty())
        return;
    CFeatureDlg(library, point, code, parent).DoModal();
}

CFeatureDlg::CFeatureDlg(CFeatureDB &library, const QString &point, const QString &code, QWidget *parent)
    : CXGDialog(parent),
      m_library(library)
{
    SetTitle(CLoadStr(text::AttributesOfPoint) + point);
    SetHelpPage(QStringLiteral("feature_attributes.htm"));
    SetOkButton(CLoadStr(text::CodeListUse));
    fill(library.proposal(point, code));
}

void CFeatureDlg::FillCodeCombo(int selected)
{
    m_feature = m_form->addCombo(CLoadStr(text::AttributeFeature));
    m_feature->AddItem(CLoadStr(text::NoFeature), FeatureValues::noFeature);
    int index = 0;
    for (const structFEAT &feature : m_library.features())
        m_feature->AddItem(feature.code, index++);
    m_feature->SelectData(selected);
    // Queued, because fill() replaces the form, and with it the list that sends this signal.
    connect(
        m_feature, &QComboBox::currentIndexChanged, this,
        [this] {
            fill(m_library.defaultsOf(m_feature->GetSelectedData()));
            m_feature->setFocus();
        },
        Qt::QueuedConnection);
}

void CFeatureDlg::fill(const FeatureValues &shown)
{
    if (m_form)
        m_form->hide();
    m_form = new CForm;
    FillCodeCombo(shown.feature);
    m_cells.clear();
    for (const structATTR &attribute : m_library.GetFeature(shown.feature).attributes)
        m_cells.push_back(addCell(attribute, shown.values.value(qsizetype(m_cells.size()))));
    setContent(m_form);
}

CFeatureDlg::Cell CFeatureDlg::addCell(const structATTR &attribute, const QString &value)
{
    if (attribute.entryMode == structATTR::Fixed) {
        const bool isYesNo = attribute.kind == structATTR::YesNo;
        const QString fixed = isYesNo || value.isEmpty() ? attribute.defaultValue : value;
        const QString yesOrNo = CLoadStr(fixed == structATTR::yes() ? text::AttributeYes : text::AttributeNo);
        CEditEx *edit = m_form->addText(attribute.name, isYesNo ? yesOrNo : fixed);
        edit->SetReadOnly(true);
        return {edit, [fixed] { return fixed; }};
    }
    if (attribute.kind == structATTR::YesNo) {
        SwitchBtn *box = m_form->addSwitch(attribute.name, value == structATTR::yes());
        return {box, [box] { return box->isChecked() ? structATTR::yes() : structATTR::no(); }};
    }
    if (attribute.kind == structATTR::Menu) {
        // No entry is preselected, and a stored one that the library no longer has is kept.
        QStringList entries = attribute.entries;
        if (!entries.contains(value))
            entries.prepend(value);
        CComboEx *menu = m_form->addCombo(attribute.name, entries, int(entries.indexOf(value)));
        return {menu, [menu] { return menu->currentText(); }};
    }
    CEditEx *edit = attribute.kind == structATTR::Numeric ? m_form->addNumber(attribute.name, value)
                                                          : m_form->addText(attribute.name, value);
    return {edit, [edit] { return edit->text().trimmed(); }};
}

bool CFeatureDlg::hasOpenEdit() const
{
    return std::ranges::any_of(m_cells, [](const Cell &cell) { return cell.value() != cell.shown; });
}

void CFeatureDlg::OnOK()
{
    FeatureValues entered{m_feature->GetSelectedData()};
    for (const structATTR &attribute : m_library.GetFeature(entered.feature).attributes) {
        const Cell &cell = m_cells[std::size_t(entered.values.size())];
        if (const auto failure = attribute.check(cell.value())) {
            CPrompt(attribute.name).ShowMessage(failure->text);
            return m_form->refuse(cell.editor);
        }
        entered.values << cell.value();
    }
    m_library.SetSelectedFeature(entered);
    CXGDialog::OnOK();
}
