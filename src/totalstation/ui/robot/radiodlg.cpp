#include "totalstation/ui/robot/radiodlg.h"

#include "foundation/text.h"
#include "text_robot.h"
#include "text_uikit.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/forms/form.h"

using namespace t2;

namespace {

QList<std::pair<CRadio::Connection, int>> linksOf(ModelId id)
{
    QList<std::pair<CRadio::Connection, int>> links{{CRadio::OwnLink, text::RadioOwnLink}};
    if (id == model::Robotic) {
        links.append({{CRadio::RemoteControl, text::RadioRemoteControl}, {CRadio::HandheldRadio, text::RadioHandheld},
            {CRadio::FramedChannels, text::RadioFramed}});
    }
    if (id == model::ApL1a || id == model::Robot5600)
        links.emplaceBack(CRadio::ExternalModem, text::RadioExternalModem);
    return links;
}

} // namespace

CT2CfgRadioDlg::CT2CfgRadioDlg(TotalStationTools &tools) : m_tools(tools), m_radio(tools.station().GetProfile().Radio)
{
    SetTitle(CLoadStr(text::RadioPageTitle));
    SetHelpPage(QStringLiteral("radio_configuration.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done));
    const ModelId id = tools.station().GetProfile().ModelId;
    CComboEx *link = form()->addCombo(CLoadStr(text::RadioLinkLabel));
    for (const auto &[kind, caption] : linksOf(id)) {
        if (CRadio::IsAvailable(kind) || kind == m_radio.GetConnection())
            link->AddItem(CLoadStr(caption), kind);
    }
    link->setCurrentIndex(link->findData(m_radio.GetConnection()));
    connect(link, &CComboEx::activated, this, [this, link] {
        m_radio.SetConnection(link->GetSelectedData());
        m_tools.Disconnect();
        showChannel();
    });

    const int channel = m_radio.GetChannel();
    if (id == model::ApL1a)
        addNumbers(text::RadioChannelLabel, 0, 15, 16, channel, &CRadio::SetChannel);
    if (id == model::Robotic)
        m_channel = addNumbers(text::RadioChannelLabel, 1, 20, 10, channel, &CRadio::SetChannel);
    if (id == model::Robot5600) {
        addNumbers(text::RadioChannelLabel, 1, 12, 10, channel, &CRadio::SetChannel);
        addNumbers(text::RadioStationAddress, 0, 99, 10, m_radio.GetStationAddress(), &CRadio::SetStationAddress);
        addNumbers(text::RadioRemoteAddress, 0, 99, 10, m_radio.GetRemoteAddress(), &CRadio::SetRemoteAddress);
    }
    showChannel();
}

CComboEx *CT2CfgRadioDlg::addNumbers(int label, int first, int last, int base, int chosen, void (CRadio::*store)(int))
{
    CComboEx *list = form()->addCombo(CLoadStr(label));
    for (int number = first; number <= last; ++number)
        list->AddItem(QString::number(number, base).toUpper(), number);
    list->setCurrentIndex(list->findData(chosen));
    connect(list, &CComboEx::activated, this, [this, list, store] { (m_radio.*store)(list->GetSelectedData()); });
    return list;
}

/// Shows the channel of a Robotic instrument only for the two links that have channels.
void CT2CfgRadioDlg::showChannel()
{
    const int kind = m_radio.GetConnection();
    if (m_channel)
        form()->setShown(m_channel, kind == CRadio::HandheldRadio || kind == CRadio::FramedChannels);
}
