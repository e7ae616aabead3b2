#include "totalstation/ui/pages/t2cfgmakedlg.h"

#include "foundation/text.h"
#include "link/ui/bluetoothchoice.h"
#include "text_link.h"
#include "text_totalstation_ui.h"
#include "totalstation/ui/targets/targetwords.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QLabel>

namespace {

constexpr int noSecondPort = 0;

QList<std::pair<QString, int>> numbers(std::initializer_list<int> values)
{
    QList<std::pair<QString, int>> items;
    for (const int value : values)
        items.append({QString::number(value), value});
    return items;
}

constexpr char shownProperty[] = "shownValue";

void select(CComboEx *choice, int value)
{
    choice->setCurrentIndex(choice->findData(value));
    choice->setProperty(shownProperty, value);
}

} // namespace

CT2CfgMakeDlg::CT2CfgMakeDlg(TotalStationTools &tools) : m_tools(tools), m_station(tools.station())
{
    SetTitle(CLoadStr(text::MakePageTitle));
    SetHelpPage(QStringLiteral("model_and_communication.htm"));
    SetHeaderStyle(tools.showRadioPage ? OkExtraCancel : OkCancel);
    SetExtraButton(CLoadStr(text::MakePageRadio), QStringLiteral("broadcast"));
    SetDoneButton();
    m_make = addChoice(text::MakePageMake, [this](int make) { chooseModel(t2::GetNextModelId(t2::ModelId(make))); });
    for (const t2::ModelId make : t2::makes())
        if (t2::GetNextModelId(make) != t2::noFurtherModel)
            m_make->AddItem(t2::GetMakeName(make), int(make));
    m_model = addChoice(text::MakePageModel, [this](int model) { chooseModel(t2::ModelId(model)); });
    m_ports[0] = addChoice(text::MakePagePort, [this](int port) {
        line().Port = port;
        m_station.GetProfile().Radio.SetConnection(CRadio::OwnLink);
    });
    addDevice(0);
    m_addressNote = form()->addNote(CLoadStr(text::PortAddressNote));
    addLinkChoice(
        text::MakePageBaud, &SerialPortSettings::Baud, numbers({1200, 2400, 4800, 9600, 19200, 38400, 115200}));
    addLinkChoice(text::MakePageParity, &SerialPortSettings::Parity,
        {{CLoadStr(text::MakePageNone), 0}, {CLoadStr(text::MakePageOdd), 1}, {CLoadStr(text::MakePageEven), 2}});
    addLinkChoice(text::MakePageDataBits, &SerialPortSettings::DataBits, numbers({7, 8}));
    addLinkChoice(text::MakePageStopBits, &SerialPortSettings::StopBits, numbers({1, 2}));
    m_ports[1] = addChoice(text::MakePageSecondPort, [this](int port) { line(1).Port = port; });
    addDevice(1);
    m_ports[1]->AddItem(QStringLiteral("None"), noSecondPort);
    for (CComboEx *ports : m_ports) {
        ports->AddItem(QStringLiteral("Bluetooth"), SerialPortSettings::bluetoothPort);
        for (int port = 1; port <= DevicePorts::count; ++port)
            ports->AddItem(CLoadStr(text::NumberedPort).arg(port), port);
    }
    setFirstField(m_make);
    UpdatePage();
}

SerialPortSettings &CT2CfgMakeDlg::line(std::size_t port) const { return m_station.GetProfile().Ports[port]; }

// Adds a list. `take` is called only when the surveyor chooses another value, not when the program fills the list.
CComboEx *CT2CfgMakeDlg::addChoice(int label, const std::function<void(int)> &take)
{
    CComboEx *choice = form()->addCombo(CLoadStr(label));
    connect(choice, &QComboBox::activated, this, [this, choice, take] {
        const int value = choice->currentData().toInt();
        if (value != choice->property(shownProperty).toInt() && takeAddress()) {
            m_tools.Disconnect();
            take(value);
        }
        UpdatePage();
    });
    return choice;
}

void CT2CfgMakeDlg::addLinkChoice(
    int label, int SerialPortSettings::*member, const QList<std::pair<QString, int>> &items)
{
    CComboEx *choice = addChoice(label, [this, member](int value) { line().*member = value; });
    for (const auto &[caption, value] : items)
        choice->AddItem(caption, value);
    m_link.emplace_back(choice, member);
}

void CT2CfgMakeDlg::addDevice(std::size_t port)
{
    m_addresses[port] = form()->addText(CLoadStr(text::MakePageAddress));
    m_devices[port] = form()->addNote({});
    m_devices[port]->setTextFormat(Qt::PlainText); // the device chooses its own name, which may contain markup
    m_search[port] = new CBtn(CLoadStr(text::MakePageSearch), QStringLiteral("bluetooth"));
    form()->addWidget(m_search[port]);
    connect(m_search[port], &CBtn::clicked, this, [this, port] {
        m_tools.Disconnect();
        ChooseBluetoothDevice(line(port));
        UpdatePage();
    });
}

void CT2CfgMakeDlg::chooseModel(t2::ModelId id)
{
    if (id == m_station.GetProfile().ModelId || !m_station.SelectModel(id, true))
        return;
    line(1).Port = noSecondPort;
    m_station.SelectForModel();
    m_tools.saveTargets(m_station.targets());
}

bool CT2CfgMakeDlg::takeAddress()
{
    for (std::size_t port = 0; port < m_addresses.size(); ++port) {
        CEditEx *address = m_addresses[port];
        if (!address->isModified())
            continue;
        if (!m_station.GetProfile().Devices.setAddress(line(port).Port, address->text().trimmed())) {
            CPrompt(title()).ShowMessage(CLoadStr(text::MakePageAddressWrong).arg(address->text()));
            form()->refuse(address);
            return false;
        }
        address->setModified(false);
        m_tools.Disconnect();
    }
    return true;
}

bool CT2CfgMakeDlg::HasRadioPage() const
{
    using namespace t2::model;
    const t2::ModelId id = m_station.GetProfile().ModelId;
    return t2::isGeoComRobot(id) || id == Robotic || id == ApL1a || id == Robot5600;
}

void CT2CfgMakeDlg::UpdatePage()
{
    showModels();
    showPorts();
    const bool isConnected = m_station.IsConnected();
    SetSubtitle(CLoadStr(isConnected ? text::MakePageConnected : text::MakePageNotConnected));
    SetOkButton(
        CLoadStr(isConnected ? text::StationDisconnect : text::MakePageConnect), isConnected ? "x-circle" : "plug");
    setPrimaryButton(isConnected ? cancelButton() : okButton());
    okButton()->setEnabled(m_model->currentIndex() >= 0);
    extraButton()->setEnabled(HasRadioPage());
    UpdateHeaderButtons();
}

void CT2CfgMakeDlg::showModels()
{
    const t2::ModelId chosen = m_station.GetProfile().ModelId;
    select(m_make, int(t2::makeOf(chosen)));
    m_model->clear();
    if (m_make->currentIndex() >= 0)
        for (t2::ModelId id = t2::makeOf(chosen); (id = t2::GetNextModelId(id)) != t2::noFurtherModel;)
            m_model->AddItem(t2::GetModelName(id), int(id));
    select(m_model, int(chosen));
}

void CT2CfgMakeDlg::showPorts()
{
    for (std::size_t port = 0; port < m_ports.size(); ++port) {
        const bool exists = port == 0 || m_station.GetProfile().ModelId == t2::model::Robotic;
        const bool isBluetooth = exists && line(port).Port == SerialPortSettings::bluetoothPort;
        select(m_ports[port], line(port).Port);
        form()->setShown(m_ports[port], exists);
        const QString &name = line(port).BluetoothName;
        m_devices[port]->setText(
            name.isEmpty() ? CLoadStr(text::MakePageNoDevice) : CLoadStr(text::MakePageDevice).arg(name));
        form()->setShown(m_devices[port], isBluetooth);
        form()->setShown(m_search[port], isBluetooth);
        if (!m_addresses[port]->isModified())
            m_addresses[port]->setText(m_tools.deviceOf(line(port).Port));
        form()->setShown(m_addresses[port], exists && line(port).Port > 0);
    }
    form()->setShown(m_addressNote, line().Port > 0);
    for (const auto &[choice, member] : m_link) {
        select(choice, line().*member);
        form()->setShown(choice, line().Port > 0 && !m_tools.deviceOf(line().Port).startsWith(u"tcp:"));
    }
}

void CT2CfgMakeDlg::OnOK()
{
    const bool disconnects = m_station.IsConnected();
    if (!takeAddress())
        return;
    if (disconnects)
        m_tools.Disconnect();
    else if (m_tools.Connect())
        return EndDialog(Cancel);
    UpdatePage();
}

void CT2CfgMakeDlg::OnCancel()
{
    if (takeAddress())
        CXGDialog::OnCancel();
}

void CT2CfgMakeDlg::OnCommand(int)
{
    if (takeAddress())
        m_tools.showRadioPage();
    UpdatePage();
}
