#include "coordsys/gpsposition.h"

#include "coordsys/projectconverter.h"
#include "foundation/text.h"
#include "text_coordsys.h"

#include <QDir>

#include <cmath>

namespace {

bool isSame(const QString &one, const QString &other) { return one.compare(other, Qt::CaseInsensitive) == 0; }

QString descriptionOf(const geodesy::Group &group)
{
    return group.name == QLatin1String(geodesy::userGroup) ? CLoadStr(text::UserDefinedGroup) : group.description;
}

std::shared_ptr<const geodesy::GeoidModel> geoidOf(const QString &folder, const QString &name)
{
    return name.isEmpty() || isNoGeoid(name) ? nullptr : geodesy::openGeoid(geoidPath(folder, name));
}

/// Opens a system with the datum shift that suits the position best. The shifts of an old datum differ by up to several
/// metres.
std::shared_ptr<const geodesy::CoordinateSystem> systemAt(
    geodesy::Dictionary &dictionary, const QString &key, geodesy::LatLon position)
{
    auto system = dictionary.open(key);
    const bool hasShift
        = system && !system->definition().statedShift.name.isEmpty() && system->isInUsefulRange(position);
    return hasShift ? dictionary.open(key, {{}, position}) : system;
}

std::optional<geodesy::GridFactors> factorsAt(
    geodesy::Dictionary &dictionary, const QString &key, double north, double east)
{
    const auto system = dictionary.open(key);
    const auto position = system ? system->toWgs84({east, north}) : std::nullopt;
    return position ? system->factorsAt(*position) : std::nullopt;
}

} // namespace

ChoiceList CGPSPosition::FillCoordSysCombo(const QString &selectedDescription, bool leaveOutGeographic) const
{
    ChoiceList list;
    const auto groups = m_dictionary.groups();
    for (std::size_t i = 0; i < groups.size(); ++i) {
        if (leaveOutGeographic && groups[i].name == QLatin1String("LL"))
            continue;
        list.choices.push_back({descriptionOf(groups[i]), int(i)});
        if (!selectedDescription.isEmpty() && isSame(list.choices.back().text, selectedDescription))
            list.selected = int(list.choices.size()) - 1;
    }
    if (list.selected < 0 && !list.choices.empty())
        list.selected = 0;
    return list;
}

ChoiceList CGPSPosition::FillSystemsOfGroup(int group, const QString &selectedKey, const QStringList &leaveOut) const
{
    ChoiceList list;
    const auto groups = m_dictionary.groups();
    if (group < 0 || group >= int(groups.size()))
        return list;
    const auto systems = m_dictionary.systemsOf(groups[std::size_t(group)].name);
    for (std::size_t i = 0; i < systems.size(); ++i) {
        if (leaveOut.contains(systems[i].key, Qt::CaseInsensitive))
            continue;
        list.choices.push_back({systems[i].key, int(i)});
        if (!selectedKey.isEmpty() && isSame(systems[i].key, selectedKey))
            list.selected = int(list.choices.size()) - 1;
    }
    if (list.selected < 0 && !list.choices.empty())
        list.selected = 0;
    return list;
}

QString CGPSPosition::GetGroupDescription(int group) const
{
    const auto groups = m_dictionary.groups();
    return group >= 0 && group < int(groups.size()) ? descriptionOf(groups[std::size_t(group)]) : QString();
}

std::optional<QString> CGPSPosition::FindGroupOfSystem(const QString &key, bool wantsName) const
{
    const auto system = m_dictionary.find(key);
    if (!system)
        return std::nullopt;
    for (const geodesy::Group &group : m_dictionary.groups())
        if (group.name == system->group)
            return wantsName ? group.name : descriptionOf(group);
    return std::nullopt;
}

QString CGPSPosition::GetSystemKeyOfGroup(int group, int system, bool *isSouthOriented) const
{
    const auto groups = m_dictionary.groups();
    if (group < 0 || group >= int(groups.size()))
        return {};
    const auto systems = m_dictionary.systemsOf(groups[std::size_t(group)].name);
    if (system < 0 || system >= int(systems.size()))
        return {};
    const QString key = systems[std::size_t(system)].key;
    if (isSouthOriented) {
        const auto opened = m_dictionary.open(key);
        *isSouthOriented = opened && opened->isSouthOriented();
    }
    return key;
}

bool CGPSPosition::IsGeographicSystem(const QString &key) const
{
    return FindGroupOfSystem(key, true) == QLatin1String("LL");
}

ChoiceList CGPSPosition::FillGeoidCombo(const QString &selectedName, bool isShort) const
{
    ChoiceList list;
    const QString selected = storedGeoidName(selectedName);
    const auto add = [&](const QString &name, Qt::CaseSensitivity sensitivity) {
        if (storedGeoidName(name).compare(selected, sensitivity) == 0)
            list.selected = int(list.choices.size());
        list.choices.push_back({name, int(list.choices.size())});
    };
    if (!isShort)
        add(CLoadStr(text::NoGeoidModel), Qt::CaseSensitive);
    add(CLoadStr(text::GeoidNone), Qt::CaseSensitive);
    const QDir folder(m_dictionary.folder());
    for (const char *pattern : {"*.byn", "*.bin", "*.geo", "*.gtx", "*.tif"})
        for (const QString &name :
            folder.entryList({QLatin1String(pattern)}, QDir::Files, QDir::Name | QDir::IgnoreCase))
            add(name, Qt::CaseInsensitive);
    return list;
}

int CGPSPosition::ComputeConvergence(const QString &key, double north, double east, double *convergence) const
{
    const auto factors = factorsAt(m_dictionary, key, north, east);
    if (!factors)
        return PositionFailed;
    *convergence = factors->convergence;
    return PositionConverted;
}

int CGPSPosition::ComputeScaleFactor(const QString &key, double north, double east, double *scale) const
{
    const auto factors = factorsAt(m_dictionary, key, north, east);
    if (!factors)
        return PositionFailed;
    *scale = factors->scale;
    return PositionConverted;
}

double CGPSPosition::GridToEllipsoidFactor(double latitude, double longitude) const
{
    const auto converter = Converter();
    const auto factors = converter ? converter->system().factorsAt({latitude, longitude}) : std::nullopt;
    return factors ? 1 / factors->scale : undefined;
}

double CGPSPosition::EllipsoidToGroundFactor(double latitude, double longitude, double elevation)
{
    const geodesy::Xyz point = geodesy::toEarthCentred({latitude, longitude}, 0);
    const double radius = std::hypot(point.x, point.y, point.z);
    return (radius + elevation) / radius;
}

void CGPSPosition::OpenGeoidFiles(const QString &first, const QString &second)
{
    const QString folder = m_dictionary.folder();
    auto firstGeoid = geoidOf(folder, first);
    auto secondGeoid = geoidOf(folder, second);
    const QMutexLocker lock(&m_mutex);
    m_firstGeoid = std::move(firstGeoid);
    m_secondGeoid = std::move(secondGeoid);
}

void CGPSPosition::CloseGeoidFiles()
{
    const QMutexLocker lock(&m_mutex);
    m_firstGeoid = nullptr;
    m_secondGeoid = nullptr;
}

int CGPSPosition::ConvertBetweenSystems(const QString &firstKey, double *firstNorth, double *firstEast,
    double *firstElevation, const QString &secondKey, double *secondNorth, double *secondEast, double *secondElevation,
    int direction) const
{
    const bool isForward = direction == 1;
    std::shared_ptr<const geodesy::GeoidModel> sourceGeoid;
    std::shared_ptr<const geodesy::GeoidModel> targetGeoid;
    {
        const QMutexLocker lock(&m_mutex);
        sourceGeoid = isForward ? m_firstGeoid : m_secondGeoid;
        targetGeoid = isForward ? m_secondGeoid : m_firstGeoid;
    }
    const QString &sourceKey = isForward ? firstKey : secondKey;
    const QString &targetKey = isForward ? secondKey : firstKey;
    const auto source = m_dictionary.open(sourceKey);
    if (!source || !m_dictionary.open(targetKey))
        return fail(CLoadStr(text::SystemNotKnown) + (source ? targetKey : sourceKey));

    const geodesy::GridPoint start{isForward ? *firstEast : *secondEast, isForward ? *firstNorth : *secondNorth};
    const auto roughly = source->toWgs84(start);
    if (!roughly)
        return fail(CLoadStr(text::NoCoordinatesAtPosition).arg(sourceKey));

    double elevation = isForward ? *firstElevation : *secondElevation;
    double height = undefined;
    if (isDefined(elevation)) {
        const auto sourceSeparation = sourceGeoid ? sourceGeoid->separationAt(*roughly) : 0.0;
        const auto targetSeparation = targetGeoid ? targetGeoid->separationAt(*roughly) : 0.0;
        if (!sourceSeparation || !targetSeparation)
            return fail(CLoadStr(text::NoSeparationAtPosition));
        height = elevation + *sourceSeparation;
        elevation = height - *targetSeparation;
    }
    const auto position = systemAt(m_dictionary, sourceKey, *roughly)->toWgs84(start, height);
    const auto target = position ? systemAt(m_dictionary, targetKey, *position) : nullptr;
    const auto point = target ? target->fromAnywhere(*position, height) : std::nullopt;
    if (!point)
        return fail(CLoadStr(text::NoCoordinatesAtPosition).arg(position ? targetKey : sourceKey));
    *(isForward ? secondNorth : firstNorth) = point->y;
    *(isForward ? secondEast : firstEast) = point->x;
    *(isForward ? secondElevation : firstElevation) = elevation;
    return target->isInUsefulRange(*position) ? PositionConverted : PositionOutsideRange;
}
