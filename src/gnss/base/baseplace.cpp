#include "gnss/base/baseplace.h"

#include "foundation/files/inistore.h"
#include "gnss/base/baseposition.h"

#include <algorithm>
#include <functional>

namespace {

const QString group = QStringLiteral("GNSSBASE");
constexpr int mostOwed = 2;
const QString elevationWord = QStringLiteral("Elevation");

/// Of a project that has heard the base.
QByteArray keyOf(int project, const char *what) { return "Project" + QByteArray::number(project) + what; }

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
Numbers numbersOf(const BaseReference &said)
{
    return {double(said.number), said.latitude, said.longitude, said.antennaHeight};
}
Numbers numbersOf(const BaseWord &word)
{
    return {word.mark.latitude, word.mark.longitude, word.mark.height, word.antennaHeight, word.measuredHeight,
        double(word.isAverage), double(word.how)};
}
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
    std::optional<BaseWord> word(const char *key) const
    {
        const auto read = numbers(key, 7);
        if (!read)
            return std::nullopt;
        const Numbers &all = *read;
        return BaseWord{.mark = geodeticAt(all[0], all[1], all[2]),
            .antennaHeight = all[3],
            .measuredHeight = all[4],
            .isAverage = all[5] != 0,
            .how = BaseNote::How(std::clamp(all[6], 0.0, double(BaseNote::OtherMark)))};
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

std::map<QString, BasePlace::Said> readProjects(const Reader &read)
{
    std::map<QString, BasePlace::Said> projects;
    for (int project = 0;; ++project) {
        auto last = read.numbers(keyOf(project, "Said"), 4);
        if (!last && (last = read.numbers(keyOf(project, "Said"), 3))) // earlier versions lack the height
            last->push_back(undefined);
        if (!last)
            return projects;
        BasePlace::Said said{.last = {int((*last)[0]), (*last)[1], (*last)[2], (*last)[3]}};
        for (int owed = 0; owed < mostOwed; ++owed) {
            if (const auto word = read.word(keyOf(project, "Owed") + QByteArray::number(owed)))
                said.owed.push_back(*word);
        }
        projects[read.text(keyOf(project, "Folder"))] = said;
    }
}

BasePlace readPlace(const Reader &read, const GeodeticPosition &mark, const Numbers &antenna, double origin)
{
    BasePlace place{.mark = mark, .typed = read.place("SitePlace")};
    place.project = read.text("SiteProject");
    place.day = QDate::fromString(read.text("SiteDay"), Qt::ISODate);
    place.declined = read.position("SiteDeclined");
    place.antennaHeight = antenna[0];
    place.isAverage = antenna[1] != 0;
    place.isElevation = read.text("SiteHeight") == elevationWord;
    place.origin = BasePlace::Origin(std::clamp(origin, 0.0, 2.0));
    place.projects = readProjects(read);
    if (const auto point = read.place("SitePoint")) {
        place.point = Pnt(*point);
        place.point->name = read.text("SitePointName");
        place.point->id = read.text("SitePointId").toLong();
    }
    return place;
}

} // namespace

KeptBase readBase(IniStore &settings)
{
    settings.config_loadGroupTest(group);
    const Reader read{settings};
    const auto mark = read.position("SiteMark");
    const auto antenna = read.numbers("SiteAntenna", 2);
    KeptBase base{.profile = read.text("Profile")};
    if (base.profile.isEmpty() || !mark || !antenna)
        return {};
    const Numbers state = read.numbers("SiteState", 2).value_or(Numbers{(*antenna)[1], 0}); // earlier versions lack it
    base.place = readPlace(read, *mark, *antenna, state[0]);
    if (state[1] != 0)
        base.toldOff = state[1];
    const auto sent = read.numbers("Mark", 3), height = read.numbers("Antenna", 2);
    if (sent && height)
        base.sent = G2GivenPosition{{(*sent)[0], (*sent)[1], (*sent)[2]}, int((*height)[0]), (*height)[1]};
    return base;
}

static void writeProjects(const std::map<QString, BasePlace::Said> &projects,
    const std::function<void(const QByteArray &key, const QString &value)> &write)
{
    int number = 0;
    for (const auto &[folder, said] : projects) {
        write(keyOf(number, "Folder"), folder);
        write(keyOf(number, "Said"), textOf(numbersOf(said.last)));
        for (std::size_t owed = 0; owed < mostOwed; ++owed)
            write(keyOf(number, "Owed") + QByteArray::number(owed),
                owed < said.owed.size() ? textOf(numbersOf(said.owed[owed])) : QString());
        ++number;
    }
    write(keyOf(number, "Said"), {}); // it may be one of a base before
}

void writeBase(IniStore &settings, const KeptBase &base)
{
    if (!base.place && !settings.config_loadGroupTest(group))
        return;
    const auto write = [&settings](const QByteArray &key, const QString &value) {
        settings.config_setItemValue(group, QString::fromLatin1(key), value);
    };
    const BasePlace place = base.place.value_or(BasePlace());
    const G2GivenPosition sent = base.sent.value_or(G2GivenPosition());
    write("Profile", base.place ? base.profile : QString());
    write("Mark", base.sent ? textOf({sent.Mark.Latitude, sent.Mark.Longitude, sent.Mark.Height}) : QString());
    write("Antenna", base.sent ? textOf({double(sent.AntennaId), sent.AntennaHeight}) : QString());
    write("SiteMark", textOf(numbersOf(place.mark)));
    write("SiteAntenna", textOf({place.antennaHeight, double(place.isAverage)}));
    write("SiteHeight", place.isElevation ? elevationWord : QString());
    write("SiteState", textOf({double(place.origin), base.toldOff.value_or(0)}));
    writeProjects(place.projects, write);
    write("SiteProject", place.project);
    write("SiteDay", place.day.toString(Qt::ISODate));
    write("SitePlace", textOf(numbersOf(place.typed)));
    write("SiteDeclined", textOf(numbersOf(place.declined)));
    write("SitePoint", textOf(numbersOf(place.point)));
    write("SitePointName", place.point ? place.point->name : QString());
    write("SitePointId", place.point ? QString::number(place.point->id) : QString());
}
