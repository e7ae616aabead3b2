#include "gnss/ui/receiverconnection.h"

#include "foundation/text.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/receiverwait.h"
#include "link/ui/bluetoothchoice.h"
#include "text_answers.h"
#include "text_gnss.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

bool hasDevice(GnssDesk &desk)
{
    structProfileG2 &profile = desk.gnss.Config.Profile;
    SerialPortSettings &port = profile.ReceiverPort;
    if (profile.GNSSMode == InstrumentKind::GnssDemo || port.Port != SerialPortSettings::bluetoothPort
        || !port.BluetoothAddress.isEmpty())
        return true;
    if (!ChooseBluetoothDevice(port))
        return false;
    desk.host.SaveSettings();
    return true;
}

void offer(GnssDesk &desk, const G2ConnectionOffers &offers)
{
    const QString title = CLoadStr(text::GnssReceiver);
    if (offers.rawLogging && desk.showRawLogging
        && CPrompt(title).AskYesNo(
            CLoadStr(text::LogRawDataQuestion), 1, {}, CLoadStr(text::AnswerStart), CLoadStr(text::AnswerNotNow)))
        desk.showRawLogging();
    if (offers.correctionLink)
        ShowLinkPage(desk);
    if (offers.baseSetup) {
        CPrompt notice(title);
        notice.ShowNotice(CLoadStr(text::SetUpBase), CLoadStr(text::DoNotShowAgain));
        if (notice.isChecked())
            desk.stopBaseNotice();
    }
}

} // namespace

bool ConnectReceiver(GnssDesk &desk)
{
    G2 &gnss = desk.gnss;
    G2ConnectionOffers offers;
    const QObject listener;
    QObject::connect(
        &gnss, &G2::connected, &listener, [&offers](bool, const G2ConnectionOffers &made) { offers = made; });
    if (!hasDevice(desk) || !RunReceiverTask(gnss, [&gnss] { gnss.Connect(); }))
        return false;
    offer(desk, offers);
    return true;
}
