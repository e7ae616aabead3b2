#include "gnss/base/leftbase.h"

#include "foundation/files/inistore.h"
#include "gnss/profile/g2config.h"

namespace {

const QString group = QStringLiteral("GNSSBASE");

using Numbers = std::vector<double>;

QString textOf(const Numbers &numbers)
{
    QStringList texts;
    for (const double number : numbers)
        texts += QString::number(number, 'g', 17);
    return texts.join(u',');
}

Numbers numbersOf(const GeodeticPosition &position) { return {position.latitude, position.longitude, position.height}; }
Numbers numbersOf(const PntXYZ &place) { return {place.x, place.y, place.z}; }
template <class Place> Numbers numbersOf(const std::optional<Place> &place)
{
    return place ? numbersOf(*place) : Numbers();
}

struct Reader {
    const IniStore &settings;

    QString text(const char *key) const { return settings.config_getItemValue(group, QLatin1String(key)); }
    /// Nothing when one of them is missing.
    std::optional<Numbers> numbers(const char *key, qsizetype count) const
    {
        const QStringList texts = text(key).split(u',');
        if (texts.size() != count)
            return std::nullopt;
        Numbers numbers;
        for (const QString &number : texts) {
            bool isNumber = false;
            numbers.push_back(number.toDouble(&isNumber));
            if (!isNumber)
                return std::nullopt;
        }
        return numbers;
    }
    std::optional<GeodeticPosition> position(const char *key) const
    {
        const auto read = numbers(key, 3);
        return read ? std::optional(geodeticAt((*read)[0], (*read)[1], (*read)[2])) : std::nullopt;
    }
    std::optional<PntXYZ> place(const char *key) const
    {
        const auto read = numbers(key, 3);
        return read ? std::optional(PntXYZ{(*read)[0], (*read)[1], (*read)[2]}) : std::nullopt;
    }
};

std::optional<BaseSite> readSite(const Reader &read)
{
    const auto mark = read.position("SiteMark");
    const auto antenna = read.numbers("SiteAntenna", 2);
    if (!mark || !antenna)
        return std::nullopt;
    BaseSite site{.mark = *mark, .place = read.place("SitePlace"), .project = read.text("SiteProject")};
    site.declined = read.position("SiteDeclined");
    site.antennaHeight = (*antenna)[0];
    site.isAveraged = (*antenna)[1] != 0;
    site.grid = read.place("SiteGrid").value_or(PntXYZ());
    if (const auto place = read.place("SitePoint")) {
        site.point = Pnt(*place);
        site.point->name = read.text("SitePointName");
        site.point->id = read.text("SitePointId").toLong();
    }
    return site;
}

} // namespace

bool isBaseOf(const LeftBase &left, const CGPSConfig &config)
{
    const structProfileG2 &profile = config.Profile;
    if (profile.GNSSMode != InstrumentKind::GnssReference || left.profile == profile.GNSSProfile)
        return profile.GNSSMode == InstrumentKind::GnssReference;
    for (int i = 0; i < config.GetCount(); ++i)
        if (config.GetAt(i).GNSSMode == InstrumentKind::GnssReference && config.GetAt(i).GNSSProfile == left.profile)
            return false;
    const structReferenceG2 &base = profile.Reference;
    const G2DataPosGeod &mark = left.given.Mark;
    return isSameMark(geodeticAt(base.ReferenceLatitude, base.ReferenceLongitude, base.ReferenceHeight),
        geodeticAt(mark.Latitude, mark.Longitude, mark.Height));
}

void writeLeftBase(IniStore &settings, const std::optional<LeftBase> &left)
{
    if (!left && !settings.config_loadGroupTest(group))
        return;
    const auto write = [&settings](const char *key, const QString &value) {
        settings.config_setItemValue(group, QLatin1String(key), value);
    };
    const LeftBase base = left.value_or(LeftBase());
    const BaseSite site = base.site.value_or(BaseSite());
    const G2GivenPosition &given = base.given;
    write("Profile", base.profile);
    write("Mark", textOf({given.Mark.Latitude, given.Mark.Longitude, given.Mark.Height}));
    write("Antenna", textOf({double(given.AntennaId), given.AntennaHeight}));
    write("Told", textOf(numbersOf(base.told)));
    write("SiteMark", base.site ? textOf(numbersOf(site.mark)) : QString());
    write("SiteAntenna", textOf({site.antennaHeight, double(site.isAveraged)}));
    write("SiteGrid", textOf(numbersOf(site.grid)));
    write("SiteProject", site.project);
    write("SitePlace", textOf(numbersOf(site.place)));
    write("SiteDeclined", textOf(numbersOf(site.declined)));
    write("SitePoint", textOf(numbersOf(site.point)));
    write("SitePointName", site.point ? site.point->name : QString());
    write("SitePointId", site.point ? QString::number(site.point->id) : QString());
}

std::optional<LeftBase> readLeftBase(IniStore &settings)
{
    if (!settings.config_loadGroupTest(group))
        return std::nullopt;
    const Reader read{settings};
    const QString profile = read.text("Profile");
    const auto mark = read.numbers("Mark", 3);
    const auto antenna = read.numbers("Antenna", 2);
    if (profile.isEmpty() || !mark || !antenna)
        return std::nullopt;
    LeftBase base{.profile = profile, .given = {}, .site = readSite(read), .told = read.position("Told")};
    base.given.Mark.Latitude = (*mark)[0];
    base.given.Mark.Longitude = (*mark)[1];
    base.given.Mark.Height = (*mark)[2];
    base.given.AntennaId = int((*antenna)[0]);
    base.given.AntennaHeight = (*antenna)[1];
    return base;
}
