#include "coordsys/ui/geocsdetailsdlg.h"

#include "foundation/text.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"

#include <QCoreApplication>

namespace {

QString titleOf(SystemEditor::Mode mode, bool isUserDefined)
{
    switch (mode) {
    case SystemEditor::New:
        return CLoadStr(text::NewSystemTitle);
    case SystemEditor::Copy:
        return CLoadStr(text::CopySystemTitle);
    case SystemEditor::Edit:
        return CLoadStr(text::EditSystemTitle);
    case SystemEditor::View:
        break;
    }
    return CLoadStr(isUserDefined ? text::EditSystemTitle : text::ViewSystemTitle);
}

QString unitOf(const CGeocsField &field)
{
    if (field.kind() == ValueKind::Length)
        return QStringLiteral("m");
    return field.id() == FieldDatumScale ? QStringLiteral("ppm") : QString();
}

bool isAngle(ValueKind kind)
{
    return kind == ValueKind::Azimuth || kind == ValueKind::Longitude || kind == ValueKind::Latitude;
}

/// Returns a hint on how to type the value.
QString infoOf(const CGeocsField &field)
{
    if (field.id() == FieldSemiMinorAxis)
        return CLoadStr(text::SemiMinorInfo);
    if (isAngle(field.kind()))
        return CLoadStr(text::AngleInfo);
    if (field.kind() == ValueKind::Length)
        return CLoadStr(text::LengthInfo);
    return field.kind() == ValueKind::ArcSeconds ? CLoadStr(text::RotationInfo) : QString();
}

} // namespace

CGeocsDetailsDlg::CGeocsDetailsDlg(geodesy::Dictionary &dictionary, const CSurveyUtility &utility,
    SystemEditor::Mode mode, const QString &key, QWidget *parent)
    : CXGDialog(parent),
      m_editor(dictionary, utility, mode, key),
      m_tree(new COptionTree)
{
    SetTitle(titleOf(mode, CGeoCoordSys(dictionary, key).IsUserDefined()));
    SetHelpPage(QStringLiteral("system_details.htm"));
    if (m_editor.isReadOnly()) {
        SetHeaderStyle(CancelOnly);
        SetDoneButton();
    } else {
        SetOkButton(CLoadStr(mode == SystemEditor::Edit ? text::SaveSystem : text::AnswerAdd));
    }
    setContent(m_tree);
    fill();
    select(m_editor.hasFixedName() ? FieldDescription : FieldKeyName);
    // A change may remove the row that is being edited, so handle it only after the row's editor is closed.
    connect(m_tree, &COptionTree::committed, this, &CGeocsDetailsDlg::take, Qt::QueuedConnection);
}

void CGeocsDetailsDlg::addFields(COptionTreeItem *group, const SystemEditor::Fields &fields)
{
    for (const CGeocsField &field : fields) {
        if (m_editor.isReadOnly() || field.kind() == ValueKind::Flattening) {
            const QString unit = field.HasValue() ? unitOf(field) : QString();
            const QString info = m_editor.isReadOnly() ? QString() : CLoadStr(text::FlatteningInfo);
            m_fields[m_tree->addText(group, field.label(), (field.GetText() + u' ' + unit).trimmed(), info)]
                = field.id();
            continue;
        }
        const QString label = field.id() == FieldSemiMinorAxis ? CLoadStr(text::SemiMinorOrFlattening) : field.label();
        COptionTreeItemEdit *edit = m_tree->addEdit(group, label, field.GetText(), infoOf(field));
        edit->SetUnit(unitOf(field));
        if (isAngle(field.kind())) // shows how the text is read: 13.5 is 13°50'
            edit->SetReader([field](const QString &typed) {
                CGeocsField read = field;
                return !typed.isEmpty() && read.SetText(typed) ? read.GetText() : QString();
            });
        m_fields[edit] = field.id();
    }
}

void CGeocsDetailsDlg::addChoice(
    COptionTreeItem *group, int field, int label, const std::vector<NamedCode> &choices, int chosen)
{
    const QString info = field == FieldDatumChoice ? CLoadStr(text::DatumMethodInfo) : QString();
    auto *combo = m_tree->addCombo(group, CLoadStr(label), {}, 0, info);
    m_fields[combo] = field;
    if (chosen < 0)
        combo->AddItem(CLoadStr(text::ChooseEntry), -1);
    for (const NamedCode &choice : choices)
        combo->AddItem(choice.name, choice.code);
    combo->SelectByData(chosen, true);
}

void CGeocsDetailsDlg::fill()
{
    m_tree->DeleteAllItems();
    m_fields.clear();
    const bool isReadOnly = m_editor.isReadOnly();

    auto *names = m_tree->addGroup(CLoadStr(text::NamesGroup));
    if (m_editor.hasFixedName())
        m_fields[m_tree->addText(names, CLoadStr(text::SystemNameColumn), m_editor.name())] = FieldKeyName;
    else
        m_fields[m_tree->addEdit(names, CLoadStr(text::SystemNameColumn), m_editor.name(), CLoadStr(text::KeyNameInfo))]
            = FieldKeyName;
    if (isReadOnly)
        m_fields[m_tree->addText(names, CLoadStr(text::DescriptionLabel), m_editor.description())] = FieldDescription;
    else
        m_fields[m_tree->addEdit(names, CLoadStr(text::DescriptionLabel), m_editor.description())] = FieldDescription;

    addFields(m_tree->addGroup(CLoadStr(text::EllipsoidGroup)), m_editor.ellipsoidFields());

    auto *datum = m_tree->addGroup(CLoadStr(text::DatumGroup));
    if (isReadOnly)
        m_tree->addText(
            datum, CLoadStr(text::DatumMethodLabel), CGeoCoordSys::GetDatumMethodName(m_editor.datumMethod()));
    else
        addChoice(
            datum, FieldDatumChoice, text::DatumMethodLabel, CGeoCoordSys::ListDatumMethods(), m_editor.datumMethod());
    addFields(datum, m_editor.datumFields());

    auto *projection = m_tree->addGroup(CLoadStr(text::ProjectionGroup));
    if (isReadOnly)
        m_tree->addText(
            projection, CLoadStr(text::ProjectionLabel), CGeoCoordSys::GetProjectionDescription(m_editor.projection()));
    else
        addChoice(projection, FieldProjectionChoice, text::ProjectionLabel, CGeoCoordSys::ListProjections(),
            m_editor.projection());
    addFields(projection, m_editor.projectionFields());
    m_tree->ExpandAll();
}

void CGeocsDetailsDlg::take(COptionTreeItem *changed)
{
    const auto found = m_fields.find(changed);
    if (found == m_fields.end())
        return; // an earlier change has removed the row
    const int field = found->second;
    if (field == FieldProjectionChoice || field == FieldDatumChoice) {
        const int code = static_cast<COptionTreeItemComboBox *>(changed)->GetSelectedData();
        field == FieldProjectionChoice ? m_editor.setProjection(code) : m_editor.setDatumMethod(code);
        fill();
        const SystemEditor::Fields &values
            = field == FieldProjectionChoice ? m_editor.projectionFields() : m_editor.datumFields();
        if (!values.empty()) // scroll the new fields into view
            select(values.back().id());
        select(field);
        return;
    }
    auto *edit = static_cast<COptionTreeItemEdit *>(changed);
    const QString typed = edit->GetEditText();
    if (field == FieldKeyName) {
        m_editor.setName(typed);
        edit->SetEditText(m_editor.name());
    } else if (field == FieldDescription) {
        m_editor.setDescription(typed);
    } else if (!m_editor.setText(field, typed)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::NotReadable).arg(typed));
    }
    for (const auto &[row, id] : m_fields) {
        auto *item = const_cast<COptionTreeItem *>(row);
        if (id == FieldFlattening)
            static_cast<COptionTreeItemStatic *>(item)->SetStaticText(m_editor.field(id)->GetText());
        else if (id == FieldSemiMinorAxis || (id == field && m_editor.field(id)))
            static_cast<COptionTreeItemEdit *>(item)->SetEditText(m_editor.field(id)->GetText());
    }
}

void CGeocsDetailsDlg::select(int field)
{
    // For a problem of a whole group, select the field where it is chosen.
    if (field == FieldProjection)
        field = FieldProjectionChoice;
    else if (field == FieldDatum)
        field = FieldDatumChoice;
    else if (field == FieldEllipsoid)
        field = FieldSemiMajorAxis;
    for (const auto &[row, id] : m_fields) {
        if (id != field)
            continue;
        auto *item = const_cast<COptionTreeItem *>(row);
        m_tree->EnsureVisible(item);
        m_tree->SetSelectedItem(item);
    }
}

void CGeocsDetailsDlg::OnOK()
{
    // Take over a value that is still being typed: without the focus its editor closes, and the queued signal must
    // arrive before the system is saved.
    m_tree->list()->setFocus();
    QCoreApplication::sendPostedEvents(this, QEvent::MetaCall);
    if (const auto problem = m_editor.save()) {
        const int heading = problem->field == 0 ? text::SystemNotSavedTitle : text::DefinitionProblemTitle;
        CPrompt(CLoadStr(heading)).ShowMessage(problem->message);
        select(problem->field);
        return;
    }
    m_savedKey = m_editor.name();
    if (m_editor.mode() == SystemEditor::Edit)
        PassingNotice::showText(CLoadStr(text::ChangedSystemNotice), PassingNotice::Caution);
    CXGDialog::OnOK();
}
