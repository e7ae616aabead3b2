#include "gnss/base/baseplace.h"

#include "foundation/files/inistore.h"
#include "gnss/base/baseposition.h"

#include <algorithm>

namespace {

const QString group = QStringLiteral("GNSSBASE");

using Numbers = QList<double>;

QString textOf(const Numbers &numbers)
{
    QStringList texts;
    for (const double number : numbers)
        texts += QString::number(number, 'g', 17);
    return texts.join(u',');
}

/// Nothing when one of them is missing.
std::optional<Numbers> readNumbers(const IniStore &settings, const char *key, qsizetype count)
{
    const QStringList texts = settings.config_getItemValue(group, QLatin1String(key)).split(u',');
    Numbers numbers;
    for (const QString &text : texts) {
        bool isNumber = false;
        numbers.push_back(text.toDouble(&isNumber));
        if (!isNumber)
            return std::nullopt;
    }
    return numbers.size() == count ? std::optional(numbers) : std::nullopt;
}

} // namespace

KeptBase readBase(IniStore &settings)
{
    settings.config_loadGroupTest(group);
    const auto text = [&](const char *key) { return settings.config_getItemValue(group, QLatin1String(key)); };
    KeptBase base{.profile = text("Profile")};
    const auto mark = readNumbers(settings, "SiteMark", 3), antenna = readNumbers(settings, "SiteAntenna", 2);
    if (base.profile.isEmpty() || !mark || !antenna)
        return {};
    base.place = BasePlace{.mark = geodeticAt((*mark)[0], (*mark)[1], (*mark)[2]),
        .origin = BasePlace::Origin(std::clamp((*antenna)[1], 0.0, 2.0)),
        .point = text("SitePointName"),
        .project = text("SiteProject"),
        .antennaHeight = (*antenna)[0]};
    if (const auto said = readNumbers(settings, "Said0", 4))
        base.place->said = {int((*said)[0]), (*said)[1], (*said)[2], (*said)[3]};
    const auto sent = readNumbers(settings, "Mark", 3), height = readNumbers(settings, "Antenna", 2);
    if (sent && height)
        base.sent = G2GivenPosition{{(*sent)[0], (*sent)[1], (*sent)[2]}, int((*height)[0]), (*height)[1]};
    return base;
}

void writeBase(IniStore &settings, const KeptBase &base)
{
    if (!base.place && !settings.config_loadGroupTest(group))
        return;
    const auto write = [&settings](const char *key, const QString &value) {
        settings.config_setItemValue(group, QLatin1String(key), value);
    };
    const BasePlace place = base.place.value_or(BasePlace());
    const G2GivenPosition sent = base.sent.value_or(G2GivenPosition());
    const BaseReference &said = place.said;
    write("Profile", base.place ? base.profile : QString());
    write("Mark", base.sent ? textOf({sent.Mark.Latitude, sent.Mark.Longitude, sent.Mark.Height}) : QString());
    write("Antenna", base.sent ? textOf({double(sent.AntennaId), sent.AntennaHeight}) : QString());
    write("SiteMark", textOf({place.mark.latitude, place.mark.longitude, place.mark.height}));
    write("SiteAntenna", textOf({place.antennaHeight, double(place.origin)}));
    write("SiteProject", place.project);
    write("SitePointName", place.point);
    write("Said0", textOf({double(said.number), said.latitude, said.longitude, said.antennaHeight}));
}
