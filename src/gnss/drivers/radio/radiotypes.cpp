#include "gnss/drivers/radio/radiotypes.h"

#include <cmath>

G2RadioChoices radiolists::of(std::initializer_list<std::pair<int, const char *>> entries)
{
    G2RadioChoices list;
    for (const auto &[value, name] : entries)
        list.Add(value, QLatin1String(name), 0);
    return list;
}

G2RadioChoices radiolists::numbers(int first, int last, int shift)
{
    G2RadioChoices list;
    for (int number = first; number <= last; ++number)
        list.Add(number, QString::number(number + shift), 0);
    return list;
}

G2RadioChoices radiolists::sohProtocols()
{
    return of({{0, "Transparent (timeout)"}, {1, "Transparent (char)"}, {2, "Packet"}, {3, "Auto-repeater"},
        {4, "Fast Asynchronous"}, {5, "TrimMark II/IIe"}, {6, "TrimTalk 450s"}});
}

G2RadioChoices radiolists::pacificCrestBandwidths()
{
    return of({{6250, "6.25 kHz"}, {12500, "12.5 kHz"}, {20000, "20 kHz"}, {25000, "25 kHz"}});
}

int wholeDbm(int milliwatts)
{
    // A power that was read has lost its fraction. Without the added milliwatt it would decrease each time it is
    // written.
    return int(10 * std::log10(std::max(milliwatts, 0) + 1.0));
}

G2RadioChoices radiolists::powersBetween(int least, int greatest)
{
    if (least == 320 && greatest == 35000)
        return of({{500, "500 mW"}, {1000, "1 W"}, {5000, "5 W"}, {10000, "10 W"}, {15000, "15 W"}, {20000, "20 W"},
            {35000, "35 W"}});
    std::vector<int> powers;
    if ((least == 30 || least == 100) && (greatest == 1000 || greatest == 2000)) {
        powers = {100, 250, 500, 1000};
    } else {
        for (int step = 0; step < 4; ++step)
            powers.push_back(least + (greatest - least) / 5 * step);
    }
    powers.push_back(greatest);
    powers.erase(std::unique(powers.begin(), powers.end()), powers.end());
    G2RadioChoices list;
    for (const int power : powers)
        list.Add(power, QStringLiteral("%1 mW").arg(power), 0);
    return list;
}
