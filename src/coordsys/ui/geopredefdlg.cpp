#include "coordsys/ui/geopredefdlg.h"

#include "coordsys/geocoordsys.h"
#include "coordsys/systemlines.h"
#include "coordsys/ui/systemrows.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/forms/formlayout.h"
#include "uikit/ui/lists/gridview.h"

#include <QSignalBlocker>
#include <QTimer>

namespace {

/// The field for the group. On a low screen it keeps its minimum width, so that it fits beside the search field even if
/// the group has a long name.
class GroupField : public FormField {
public:
    using FormField::FormField;
    QSize sizeHint() const override
    {
        const QSize whole = FormField::sizeHint();
        return Theme::current().screen() == Theme::Landscape ? QSize(minimumSizeHint().width(), whole.height()) : whole;
    }
};

/// Returns the text followed by a hint for local sites, which no search finds.
QString withLocalSiteHint(int text)
{
    return CLoadStr(text) + QStringLiteral("\n\n") + CLoadStr(text::SiteBeginsWithCountry);
}

} // namespace

CGeoPredefDlg::CGeoPredefDlg(geodesy::Dictionary &dictionary, const CSurveyUtility &units, const QString &selectedKey,
    Offer offer, const QStringList &excludedKeys, QWidget *parent)
    : CXGDialog(parent),
      m_dictionary(dictionary),
      m_units(units),
      m_model(dictionary, offer == AllSystems, excludedKeys),
      m_key(selectedKey)
{
    SetTitle(CLoadStr(text::PredefinedTitle));
    SetHelpPage(QStringLiteral("predefined_systems.htm"));
    SetOkButton(CLoadStr(text::ChooseSystem));

    auto *fields = new QWidget;
    auto *fieldLayout = new FormLayout(fields);
    m_search = new CEditEx;
    m_search->Init(CEditEx::FromKeyPad);
    fieldLayout->add(new FormField(CLoadStr(text::SearchLabel), m_search, {}, fields), true);
    m_group = new CComboEx;
    fieldLayout->add(new GroupField(CLoadStr(text::GroupLabel), m_group, {}, fields), true);
    m_list = new GridView(&m_model);
    m_list->setItemDelegate(new SystemRows(m_list));
    m_list->setHeadingsShown(false);
    m_list->setEmptyText(withLocalSiteHint(text::NoSystemFound));
    m_description = new CStaticEx({}, 16, 400, Tone::Soft);
    m_description->setWordWrap(true);
    m_description->setContentsMargins(16, 0, 16, 0);
    setContent({fields, m_list, m_description}, m_list);
    setFirstField(m_search);

    const auto present = dictionary.find(selectedKey);
    for (const geodesy::Group &group : dictionary.groups()) {
        if (offer == GridsOnly && group.name == QLatin1String("LL"))
            continue;
        m_groups.push_back(group);
        m_group->AddItem(group.description.isEmpty() ? CLoadStr(text::UserDefinedGroup) : group.description,
            int(m_groups.size()) - 1);
    }
    m_group->setCurrentIndex(-1);
    if (present)
        showGroup(present->group);
    takeGroup();
    if (!present)
        m_list->setEmptyText(withLocalSiteHint(text::SearchFirst));

    connect(m_search, &QLineEdit::textChanged, this, &CGeoPredefDlg::search);
    connect(m_group, &QComboBox::activated, this, [this] {
        const QSignalBlocker quiet(m_search);
        m_search->clear();
        m_model.setSearch({});
        takeGroup();
    });
    connect(m_list, &GridView::rowSelected, this, &CGeoPredefDlg::takeRow);
    connect(m_list, &GridView::chosen, this, [this](int row) {
        takeRow(row);
        OnOK();
    });
}

void CGeoPredefDlg::arrange()
{
    CXGDialog::arrange();
    // While the keypad is open, the list of results needs the room.
    const bool hasRoom = content()->height() >= 320 && content()->width() >= 400;
    FormField::of(m_group)->setVisible(hasRoom);
    m_description->setVisible(hasRoom);
}

void CGeoPredefDlg::search(const QString &words)
{
    m_model.setSearch(words);
    m_list->setEmptyText(withLocalSiteHint(text::NoSystemFound));
    if (words.trimmed().isEmpty())
        return takeGroup(); // the group of the system found last
    m_key = m_model.rowCount() == 1 ? m_model.keyAt(0) : QString();
    showSelection();
}

void CGeoPredefDlg::showGroup(const QString &name)
{
    const auto group = std::ranges::find(m_groups, name, &geodesy::Group::name);
    m_group->setCurrentIndex(group == m_groups.end() ? -1 : int(group - m_groups.begin()));
}

void CGeoPredefDlg::takeGroup()
{
    const int group = m_group->GetSelectedData();
    m_model.setGroup(group >= 0 ? m_groups[std::size_t(group)].name : QString());
    showSelection();
}

void CGeoPredefDlg::showSelection()
{
    m_list->selectRow(m_model.rowOf(m_key));
    if (m_list->selectedRow() < 0)
        m_list->scrollToTop(); // show the best match, not the previous position in the list
    takeRow(m_list->selectedRow());
}

void CGeoPredefDlg::takeRow(int row)
{
    m_key = m_model.keyAt(row);
    if (const auto found = m_dictionary.find(m_key); found && !m_search->text().trimmed().isEmpty())
        showGroup(found->group);
    QString system, datum, ellipsoid;
    CGeoCoordSys(m_dictionary, m_key).GetDescriptions(system, datum, ellipsoid);
    QStringList facts{datum, ellipsoid};
    const auto opened = m_dictionary.open(m_key);
    if (opened && !opened->definition().statedShift.name.isEmpty())
        facts << CLoadStr(text::DatumShiftTitle) + u' ' + accuracyText(opened->definition().statedShift);
    const QString middle = opened ? coordinatesText(*opened, m_units) : QString();
    m_description->setText(datum.isEmpty() ? QString() : (facts.join(QStringLiteral(", ")) + u'\n' + middle).trimmed());
    // Scroll to the selected row again, because the description may have made the list lower.
    QTimer::singleShot(0, m_list, [list = m_list] { list->scrollTo(list->currentIndex()); });
    okButton()->setEnabled(!m_key.isEmpty());
}

void CGeoPredefDlg::OnOK()
{
    if (!m_key.isEmpty())
        CXGDialog::OnOK();
}
