#include "coordsys/ui/geoselectdlg.h"

#include "coordsys/ui/geocsdetailsdlg.h"
#include "coordsys/ui/geocslistdlg.h"
#include "coordsys/ui/geopredefdlg.h"
#include "coordsys/ui/systemrows.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QDir>
#include <QLabel>
#include <QSignalBlocker>

namespace {

constexpr int numbersRole = Qt::UserRole + 1; // the combo box uses Qt::UserRole itself

} // namespace

CGeoSelectDlg::CGeoSelectDlg(
    CGPSPosition &positions, CoordSysHost &host, const CSurveyUtility &utility, QWidget *parent)
    : CXGDialog(parent),
      m_positions(positions),
      m_host(host),
      m_utility(utility),
      m_selection(positions, host)
{
    SetTitle(CLoadStr(text::ProjectSystemTitle));
    SetHelpPage(QStringLiteral("Coordinate_System.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::UseSystem));
    SetExtraButton(CLoadStr(text::SetAsDefault));

    m_system = form()->addCombo(CLoadStr(text::SystemLabel));
    m_system->setItemDelegate(new SystemRows(m_system, numbersRole));
    m_geoid = form()->addCombo(CLoadStr(text::GeoidLabel));
    m_heightsNote = form()->addNote(
        CLoadStr(text::HeightsAreEllipsoidal).arg(QDir::toNativeSeparators(positions.dictionary().folder())));
    const auto addGeoid = form()->addButtons({{CLoadStr(text::GeoidFromFile), "folder2-open"}}).first();
    connect(addGeoid, &QPushButton::clicked, this, &CGeoSelectDlg::addGeoid);
    const auto buttons = form()->addButtons({{CLoadStr(text::FindSystem), "search"},
        {CLoadStr(text::Details), "info-circle"}, {CLoadStr(text::EditList), "list-ul"}});
    m_find = buttons[0];
    m_details = buttons[1];
    m_description = form()->addNote({});
    setFirstField(m_system);

    connect(m_system, &QComboBox::activated, this,
        [this] { takeSystem(m_selection.keys().value(m_system->GetSelectedData())); });
    connect(m_geoid, &QComboBox::activated, this, &CGeoSelectDlg::takeGeoid);
    connect(m_details, &QPushButton::clicked, this, &CGeoSelectDlg::showDetails);
    connect(m_find, &QPushButton::clicked, this, &CGeoSelectDlg::findSystem);
    connect(buttons[2], &QPushButton::clicked, this, &CGeoSelectDlg::editList);
    refresh();
}

int CGeoSelectDlg::RunSelection(const QString &reason)
{
    if (!reason.isEmpty())
        CPrompt(title()).ShowMessage(reason);
    if (m_selection.hasNoUserChoice())
        findSystem();
    return DoModal();
}

void CGeoSelectDlg::refresh()
{
    const QSignalBlocker quiet(m_system);
    m_system->clear();
    for (const QString &key : m_selection.keys()) {
        const auto system = m_positions.dictionary().find(key).value_or(geodesy::SystemEntry{key, {}, {}});
        m_system->AddItem(systemName(system), m_system->count());
        m_system->setItemData(m_system->count() - 1, systemCodes(system), numbersRole);
    }
    m_system->setCurrentIndex(int(m_selection.keys().indexOf(m_selection.key())));

    m_geoid->clear();
    const ChoiceList geoids = m_positions.FillGeoidCombo(m_selection.geoidName(), true);
    for (const auto &geoid : geoids.choices)
        m_geoid->AddItem(geoid.text, geoid.data);
    m_geoid->setCurrentIndex(std::max(geoids.selected, 0));
    takeGeoid();

    const bool isChosen = !m_selection.key().isEmpty();
    m_description->setText(isChosen ? m_selection.descriptionLines(m_utility) : CLoadStr(text::ChooseSystemFromList));
    m_details->setEnabled(isChosen);
    setPrimaryButton(isChosen ? okButton() : m_find);
}

void CGeoSelectDlg::takeSystem(const QString &key)
{
    m_selection.setKey(key);
    refresh();
    const auto rotation = m_selection.wantedMapRotation();
    if (rotation
        && CPrompt(title()).confirmAction(CLoadStr(*rotation == 0 ? text::TurnMapBackQuestion : text::TurnMapQuestion),
            text::TurnMap, text::LeaveMap)) {
        m_host.SetMapRotation(*rotation);
        m_host.SaveSettings();
    }
}

void CGeoSelectDlg::takeGeoid()
{
    m_selection.setGeoidName(m_geoid->currentText());
    form()->setShown(m_heightsNote, isNoGeoid(m_selection.geoidName()));
}

void CGeoSelectDlg::addGeoid()
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::GeoidFromFile));
    browser.SetOptions(CFileBrowse::Open);
    browser.SetPattern(QStringLiteral("*.byn,*.bin,*.geo,*.gtx,*.tif"));
    browser.SetExchangeFolder({});
    if (browser.DoModal() != Ok)
        return;
    if (const auto failure = m_selection.addGeoid(browser.GetPathName()))
        CPrompt(title()).ShowMessage(failure->text);
    refresh();
}

void CGeoSelectDlg::showDetails()
{
    CGeocsDetailsDlg(m_positions.dictionary(), m_utility, SystemEditor::View, m_selection.key()).DoModal();
}

void CGeoSelectDlg::findSystem()
{
    CGeoPredefDlg search(m_positions.dictionary(), m_utility, m_selection.key());
    if (search.DoModal() != Ok)
        return;
    CGeocsCollection list(m_positions.dictionary());
    list.AddByNames(m_selection.keys());
    list.Add(search.GetSelectedKey());
    m_selection.takeList(list, false);
    takeSystem(search.GetSelectedKey());
    okButton()->setFocus();
}

void CGeoSelectDlg::editList()
{
    CGeocsListDlg list(m_positions.dictionary(), m_utility, m_selection.keys(), m_selection.key());
    if (list.DoModal() != Ok)
        return refresh();
    m_selection.takeList(list.collection(), list.WasListExtended());
    if (list.chosenKey().isEmpty() || list.chosenKey() == m_selection.key())
        refresh();
    else
        takeSystem(list.chosenKey());
}

void CGeoSelectDlg::OnOK()
{
    if (const auto failure = m_selection.confirm()) {
        if (!failure->text.isEmpty())
            CPrompt(CLoadStr(text::NoSystemChosenTitle)).ShowMessage(failure->text);
        return;
    }
    CXGDialog::OnOK();
}

void CGeoSelectDlg::OnCommand(int command)
{
    if (command != Extra)
        return CXGDialog::OnCommand(command);
    if (m_selection.key().isEmpty())
        return CPrompt(CLoadStr(text::NoSystemChosenTitle)).ShowMessage(CLoadStr(text::ChooseSystemFromList));
    m_selection.setDefault();
    PassingNotice::showText(CLoadStr(text::DefaultSet));
}
