#include "gnss/ui/profile/gpsreceiverpage.h"

#include "foundation/text.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/services/gpslogdlg.h"
#include "instrument/ui/choicecombo.h"
#include "link/ui/bluetoothchoice.h"
#include "text_answers.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "text_gnss_ui.h"
#include "text_link.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QLabel>

namespace {

bool hasDevice(GnssContext &context)
{
    structProfileG2 &profile = context.gnss.Config.Profile;
    SerialPortSettings &port = profile.ReceiverPort;
    if (profile.GNSSMode == InstrumentKind::GnssDemo || port.Port != SerialPortSettings::bluetoothPort
        || !port.BluetoothAddress.isEmpty())
        return true;
    if (!ChooseBluetoothDevice(port))
        return false;
    context.host.SaveSettings();
    return true;
}

void offer(GnssContext &context, const G2ConnectionOffers &offers)
{
    const QString title = CLoadStr(text::GnssReceiver);
    if (offers.rawLogging
        && CPrompt(title).confirmAction(CLoadStr(text::LogRawDataQuestion), text::AnswerStart, text::AnswerNotNow))
        CGPSDlgLogCtrl(context).DoModal();
    if (offers.correctionLink)
        ShowLinkPage(context);
    if (offers.baseSetup) {
        CPrompt notice(title);
        notice.ShowNotice(CLoadStr(text::SetUpBase), CLoadStr(text::DoNotShowAgain));
        if (notice.isChecked())
            context.stopBaseNotice();
    }
}

} // namespace

CPageGPSCfgSen::CPageGPSCfgSen(GnssContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_page(context.gnss)
{
    SetTitle(CLoadStr(text::ReceiverPageTitle));
    SetHelpPage(QStringLiteral("gps_model_and_communication.htm"));
    SetDoneButton();
    m_status = new CStaticEx({}, 18, 700);
    m_status->setContentsMargins(8, 0, 8, 0);
    form()->addWidget(m_status);
    m_manufacturer = addChoice(text::ReceiverMaker, &ReceiverPage::SetManufacturer);
    m_model = addChoice(text::ReceiverModel, &ReceiverPage::SetModel);
    m_receiverPort = addChoice(text::PortOfReceiver, &ReceiverPage::SetReceiverPort);
    m_port = addChoice(text::PortHere, &ReceiverPage::SetPort);
    m_address = form()->addText(CLoadStr(text::PortAddress));
    m_addressNote = form()->addNote(CLoadStr(text::PortAddressNote));
    m_device = form()->addNote({});
    m_device->setTextFormat(Qt::PlainText); // the name comes from the device and must not be interpreted as markup
    m_search = form()->addButtons({{CLoadStr(text::BluetoothSearchButton), QStringLiteral("bluetooth")}}).first();
    connect(m_search, &CBtn::clicked, this, &CPageGPSCfgSen::searchDevice);
    m_baud = addChoice(text::PortSpeed, &ReceiverPage::SetBaud);
    m_parity = addChoice(text::PortParity, &ReceiverPage::SetParity);
    m_dataBits = addChoice(text::PortDataBits, &ReceiverPage::SetDataBits);
    m_stopBits = addChoice(text::PortStopBits, &ReceiverPage::SetStopBits);
    m_utility = form()->addText(CLoadStr(text::ReceiverUtility), context.gnss.Config.Services.ReceiverUtility);
    setFirstField(m_model);
    connect(&context.gnss, &G2::refreshed, this, &CPageGPSCfgSen::FillControls, Qt::QueuedConnection);
    FillControls();
}

CComboEx *CPageGPSCfgSen::addChoice(int label, Setter setter)
{
    CComboEx *combo = form()->addCombo(CLoadStr(label));
    connect(combo, &QComboBox::activated, this, [this, combo, setter] {
        if (takeAddress()) // the typed address belongs to the port that was chosen until now
            (m_page.*setter)(combo->GetSelectedData());
        FillControls();
    });
    return combo;
}

void CPageGPSCfgSen::FillControls()
{
    const bool isConnected = m_context.gnss.IsReceiverResponding();
    m_status->setText(CLoadStr(isConnected ? text::StatusConnected : text::StatusDisconnected));
    m_status->SetTextColor(isConnected ? Tone::Good : Tone::Bad);
    SetOkButton(CLoadStr(isConnected ? text::DisconnectButton : text::ConnectButton),
        QString::fromLatin1(isConnected ? "x-circle" : "plug"));
    setPrimaryButton(isConnected ? cancelButton() : okButton());

    const ReceiverPage::Lists lists = m_page.GetLists();
    ShowChoices(*m_manufacturer, lists.manufacturers);
    ShowChoices(*m_model, lists.models);
    ShowChoices(*m_receiverPort, lists.receiverPorts);
    ShowChoices(*m_port, lists.ports);
    ShowChoices(*m_baud, lists.bauds);
    ShowChoices(*m_parity, lists.parities);
    ShowChoices(*m_dataBits, lists.dataBits);
    ShowChoices(*m_stopBits, lists.stopBits);
    const QString address = m_context.gnss.DeviceOf(m_context.gnss.Config.Profile.ReceiverPort.Port);
    if (!m_address->isModified())
        m_address->setText(address);
    form()->setShown(m_receiverPort, !lists.receiverPorts.choices.empty());
    for (CComboEx *ofSerialPort : {m_baud, m_parity, m_dataBits, m_stopBits})
        form()->setShown(ofSerialPort, !lists.isBluetooth && !address.startsWith(QStringLiteral("tcp:")));
    m_device->setText(lists.bluetoothDevice);
    form()->setShown(m_device, lists.isBluetooth);
    form()->setShown(m_search, lists.isBluetooth);
    form()->setShown(m_address, !lists.isBluetooth);
    form()->setShown(m_addressNote, !lists.isBluetooth);
    form()->setShown(m_utility, m_context.gnss.Config.Model.has(Trait::MakersUtility));
}

void CPageGPSCfgSen::searchDevice()
{
    m_context.gnss.Disconnect();
    ChooseBluetoothDevice(m_context.gnss.Config.Profile.ReceiverPort);
    FillControls();
}

bool CPageGPSCfgSen::takeAddress()
{
    if (!m_address->isModified())
        return true;
    structProfileG2 &profile = m_context.gnss.Config.Profile;
    if (!profile.Devices.setAddress(profile.ReceiverPort.Port, m_address->text().trimmed())) {
        CPrompt(title()).ShowMessage(CLoadStr(text::PortAddressWrong).arg(m_address->text()));
        form()->refuse(m_address);
        return false;
    }
    m_address->setModified(false);
    return true;
}

void CPageGPSCfgSen::save()
{
    CGPSConfig &config = m_context.gnss.Config;
    config.Services.ReceiverUtility = m_utility->text().trimmed();
    config.NormaliseProfile(config.Profile.GNSSMode);
    m_context.host.SaveSettings();
}

void CPageGPSCfgSen::OnOK()
{
    G2 &gnss = m_context.gnss;
    if (gnss.IsReceiverResponding()) {
        gnss.Disconnect();
        FillControls();
        return;
    }
    if (!takeAddress())
        return;
    gnss.Disconnect();
    gnss.Config.LoadCurrentModel();
    save();
    if (ConnectReceiver(m_context))
        OnCancel();
    else
        FillControls();
}

void CPageGPSCfgSen::OnCancel()
{
    if (!takeAddress())
        return;
    save();
    CXGDialog::OnCancel();
}

bool ConnectReceiver(GnssContext &context)
{
    G2 &gnss = context.gnss;
    G2ConnectionOffers offers;
    const QObject listener;
    QObject::connect(
        &gnss, &G2::connected, &listener, [&offers](bool, const G2ConnectionOffers &made) { offers = made; });
    if (!hasDevice(context) || !RunReceiverTask(gnss, [&gnss] { gnss.Connect(); }))
        return false;
    offer(context, offers);
    return true;
}
