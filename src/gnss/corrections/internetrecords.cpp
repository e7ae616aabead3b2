#include "gnss/corrections/internetrecords.h"

SerialPortSettings G2InternetSettings::defaultPassThrough()
{
    SerialPortSettings settings;
    settings.Baud = 38400;
    return settings;
}

void G2InternetSettings::SetPassThroughPort(int port, int baud, int dataBits, int stopBits, int parity)
{
    PassThroughSettings.Port = port;
    PassThroughSettings.Baud = baud;
    PassThroughSettings.DataBits = dataBits;
    PassThroughSettings.StopBits = stopBits;
    PassThroughSettings.Parity = parity;
}

void G2InternetSettings::RemoveAllNtripClients()
{
    NtripClients.clear();
    PreferredClient = 0;
}

const G2InternetNTRIPClient *G2InternetSettings::GetNtripClientAt(int index) const
{
    return index >= 0 && index < GetNtripClientCount() ? &NtripClients[size_t(index)] : nullptr;
}

std::optional<int> G2InternetSettings::FindEnabledClient(int start) const
{
    const G2InternetNTRIPClient *first = GetNtripClientAt(start);
    return first && first->Enabled ? start : FindNextEnabledClient(start, start);
}

std::optional<int> G2InternetSettings::FindNextEnabledClient(int start, int current) const
{
    if (!GetNtripClientAt(start) || !GetNtripClientAt(current))
        return std::nullopt;
    const int count = GetNtripClientCount();
    for (int index = (current + 1) % count; index != start; index = (index + 1) % count) {
        if (GetNtripClientAt(index)->Enabled)
            return index;
    }
    return std::nullopt;
}
