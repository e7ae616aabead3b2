#include "link/ui/bluetoothchoice.h"

#include "foundation/text.h"
#include "link/bluetooth/bluetoothlink.h"
#include "link/waker.h"
#include "text_link.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/waitdlg.h"

#include <thread>

namespace {

constexpr int firstDevice = 60000; // above the results of a page's own buttons
constexpr int longestPin = 16;

class SearchWait : public CWaitDlg {
public:
    SearchWait() : CWaitDlg(CLoadStr(text::BluetoothTitle), CLoadStr(text::BluetoothSearching)) { }

    Waker giveUp;
    bool isGivenUp = false;

protected:
    void OnCancel() override
    {
        CWaitDlg::OnCancel();
        isGivenUp = true;
        giveUp.wake();
    }
};

/// Searches for devices. Returns nullopt if the surveyor cancels. If the search fails or finds none, tells him so and
/// returns an empty list.
std::optional<std::vector<BluetoothDevice>> search(int duration)
{
    std::variant<std::vector<BluetoothDevice>, Failure> result;
    SearchWait window;
    std::jthread worker([&] {
        CancellableWait wait(window.giveUp);
        result = InquireDevices(duration, wait);
        window.queue()->finish();
    });
    const bool isDone = window.DoModal() == CXGDialog::Ok && !window.isGivenUp;
    window.giveUp.wake();
    worker.join();
    if (!isDone)
        return std::nullopt;
    const auto *devices = std::get_if<std::vector<BluetoothDevice>>(&result);
    if (devices && !devices->empty())
        return *devices;
    CPrompt(CLoadStr(text::BluetoothTitle))
        .ShowMessage(devices ? CLoadStr(text::BluetoothNoneFound) : std::get<Failure>(result).text);
    return std::vector<BluetoothDevice>();
}

/// Lets the surveyor choose a device. Returns firstDevice plus its index, Ok to search again, or Cancel.
int offer(const std::vector<BluetoothDevice> &devices)
{
    CMenuPage menu(CLoadStr(text::BluetoothDevices));
    menu.SetHelpPage(QStringLiteral("bluetooth_devices.htm"));
    menu.SetHeaderStyle(CXGDialog::OkCancel);
    menu.SetOkButton(CLoadStr(text::BluetoothSearchAgain), QStringLiteral("search"));
    int command = firstDevice;
    for (const BluetoothDevice &device : devices)
        menu.addEntry(QStringLiteral("%1\n(%2)").arg(device.Name, device.addressText().mid(2)),
            QStringLiteral("bluetooth"), command++);
    return menu.DoModal();
}

bool take(const BluetoothDevice &device, SerialPortSettings &settings)
{
    CPrompt prompt(CLoadStr(text::BluetoothTitle));
    prompt.inputField()->SetPassword(true);
    if (!prompt.PromptInput(CLoadStr(text::BluetoothPinQuestion).arg(device.Name), {}, longestPin))
        return false;
    settings.BluetoothName = device.Name;
    settings.BluetoothAddress = device.addressText();
    settings.BluetoothPIN = prompt.input();
    settings.BluetoothParameter = QStringLiteral("0 0 0 0 0 0 0 0"); // BlueZ does not report the paging values
    return true;
}

} // namespace

bool ChooseBluetoothDevice(SerialPortSettings &settings, int duration)
{
    while (const auto devices = search(duration)) {
        const int result = offer(*devices);
        if (result >= firstDevice)
            return take((*devices)[size_t(result - firstDevice)], settings);
        if (result != CXGDialog::Ok)
            break;
    }
    return false;
}
