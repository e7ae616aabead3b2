#include "coding/ui/featuredlg.h"

#include "foundation/somenames.h"
#include "text_answers.h"
#include "text_coding_files.h"
#include "text_coding_ui.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <algorithm>

namespace {

/// True when the surveyor gives up values that belong to a code which the point had before.
bool dropsValuesOfOtherCode(CFeatureDB &library, const QString &point, const QString &code)
{
    const auto values = library.valuesOfOtherCode(point, code);
    if (!values)
        return false;
    const structFEAT feature = library.GetFeature(values->feature);
    const QString question = CLoadStr(text::AttributesOfOtherCode).arg(feature.code, feature.inWords(values->values));
    const bool isDropped = CPrompt(CLoadStr(text::AttributesOfPoint) + point)
                               .AskYesNo(question, 0, {}, CLoadStr(text::AnswerRemove), CLoadStr(text::AnswerKeep))
        == 1;
    library.SetSelectedFeature(isDropped ? FeatureValues() : *values, code);
    return isDropped;
}

void offerToDropValuesOf(CFeatureDB &library, QStringList points)
{
    sortNames(points);
    if (!points.isEmpty()
        && CPrompt(CLoadStr(text::AttributesTitle))
                .AskYesNo(CLoadStr(text::AttributesOfOtherCodes).arg(namedPoints(points)), 0, {},
                    CLoadStr(text::AnswerRemove), CLoadStr(text::AnswerKeep))
            == 1)
        library.dropValuesOf({points.begin(), points.end()});
}

} // namespace

void EditAttributes(CFeatureDB &library, const QString &point, const QString &code, QWidget *parent)
{
    if (!library.isLoaded() || point.isEmpty())
        return;
    const bool isAnew = dropsValuesOfOtherCode(library, point, code);
    const FeatureValues shown
        = isAnew ? library.defaultsOf(library.featureOfCode(code)) : library.proposal(point, code);
    CFeatureDlg(library, point, code, shown, parent).DoModal();
}

void PrepareAttributes(CFeatureDB &library, const QString &point, const QString &code)
{
    dropsValuesOfOtherCode(library, point, code);
    library.PrepareAttributes(point);
}

void PrepareAttributes(CFeatureDB &library, const QHash<QString, QString> &codes)
{
    library.ResetSelection();
    QStringList points;
    for (const auto &[point, code] : codes.asKeyValueRange())
        if (library.valuesOfOtherCode(point, code))
            points << point;
    offerToDropValuesOf(library, points);
}

void PrepareAttributes(CFeatureDB &library, const QStringList &points, const QString &code)
{
    library.ResetSelection();
    QStringList holders;
    std::ranges::copy_if(points, std::back_inserter(holders),
        [&](const QString &point) { return library.valuesOfOtherCode(point, code).has_value(); });
    offerToDropValuesOf(library, holders);
}

CFeatureDlg::CFeatureDlg(
    CFeatureDB &library, const QString &point, const QString &code, const FeatureValues &shown, QWidget *parent)
    : CXGDialog(parent),
      m_library(library),
      m_code(code)
{
    SetTitle(CLoadStr(text::AttributesOfPoint) + point);
    SetHelpPage(QStringLiteral("feature_attributes.htm"));
    SetOkButton(CLoadStr(text::CodeListUse));
    fill(shown);
}

void CFeatureDlg::FillCodeCombo(int selected)
{
    m_feature = m_form->addCombo(CLoadStr(text::AttributeFeature));
    m_feature->AddItem(CLoadStr(text::NoFeature), FeatureValues::noFeature);
    int index = 0;
    for (const structFEAT &feature : m_library.features())
        m_feature->AddItem(feature.code, index++);
    m_feature->SelectData(selected);
    // Queued: the list that reports the choice goes with the form.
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
        // Nothing is chosen for the surveyor, and a stored entry that the library no longer has is kept.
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
    m_library.SetSelectedFeature(entered, m_code);
    CXGDialog::OnOK();
}
