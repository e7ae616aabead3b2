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

constexpr int firstDevice = 60000; // beyond the results of a page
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

/// Returns nothing when the surveyor cancelled. He is told when the search failed or found no device.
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

/// Returns Ok to search again, Cancel, or firstDevice and the index.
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
    settings.BluetoothParameter = QStringLiteral("0 0 0 0 0 0 0 0"); // BlueZ keeps the paging values to itself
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
