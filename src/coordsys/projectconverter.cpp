#include "coordsys/projectconverter.h"

#include "foundation/text.h"
#include "text_coordsys.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <cmath>

namespace {

QString englishText(int number)
{
    const BaseText *end = baseTexts + baseTextCount;
    const BaseText *found
        = std::find_if(baseTexts, end, [number](const BaseText &text) { return text.number == number; });
    return found == end ? QString() : QString::fromUtf8(found->wording);
}

std::variant<std::shared_ptr<const geodesy::GeoidModel>, Failure> openGeoidOf(
    const QString &folder, const QString &name)
{
    if (isNoGeoid(name))
        return nullptr;
    const QString path = geoidPath(folder, name);
    if (auto geoid = geodesy::openGeoid(path))
        return geoid;
    return Failure{QFileInfo(path).isFile()
            ? name + CLoadStr(text::GeoidNotReadable)
            : CLoadStr(text::GeoidFile) + name + CLoadStr(text::GeoidNotFound).arg(QDir::toNativeSeparators(folder))};
}

} // namespace

QString storedGeoidName(const QString &shownName)
{
    if (shownName == CLoadStr(text::GeoidNone))
        return englishText(text::EllipsoidHeights);
    for (const int number : {text::EllipsoidHeights, text::NoGeoidModel})
        if (shownName == CLoadStr(number))
            return englishText(number);
    return QString(shownName).replace(u',', u';');
}

QString geoidPath(const QString &folder, const QString &storedName)
{
    // The name comes from a project file. Use only its last part, so that it cannot lead out of the folder.
    const QString name = QFileInfo(storedName).fileName();
    const QStringList files = name.contains(u';') ? QDir(folder).entryList(QDir::Files) : QStringList();
    const auto found = std::ranges::find(files, name, storedGeoidName);
    return QDir(folder).filePath(found == files.end() ? name : *found);
}

QString shownGeoidName(const QString &storedName)
{
    return isNoGeoid(storedName) ? CLoadStr(text::GeoidNone) : storedName;
}

bool isNoGeoid(const QString &geoidName)
{
    const QString stored = storedGeoidName(geoidName);
    return stored == englishText(text::EllipsoidHeights) || stored == englishText(text::NoGeoidModel);
}

ProjectConverter::Opened ProjectConverter::open(
    geodesy::Dictionary &dictionary, const ProjectSystem &names, std::optional<geodesy::LatLon> place)
{
    if (names.systemKey.isEmpty() || names.geoidName.isEmpty())
        return Failure{CLoadStr(text::ProjectHasNoSystem)};
    const auto system = dictionary.open(names.systemKey, {names.datumShift, place});
    if (!system)
        return Failure{names.datumShift.isEmpty() || !dictionary.find(names.systemKey)
                ? CLoadStr(text::SystemNotKnown) + names.systemKey
                : CLoadStr(text::DatumShiftNotKnown).arg(names.systemKey, names.datumShift)};
    const auto geoid = openGeoidOf(dictionary.folder(), names.geoidName);
    if (const auto *failure = std::get_if<Failure>(&geoid))
        return *failure;

    std::shared_ptr<ProjectConverter> converter(new ProjectConverter(dictionary, names));
    converter->m_opened = system;
    converter->m_system = system.get();
    converter->m_awaitsPlace = names.datumShift.isEmpty() && !place && system->definition().isOldDatum;
    converter->m_geoid = std::get<std::shared_ptr<const geodesy::GeoidModel>>(geoid);
    return std::shared_ptr<const ProjectConverter>(converter);
}

ProjectConverter::ProjectConverter(geodesy::Dictionary &dictionary, ProjectSystem names)
    : m_dictionary(dictionary),
      m_names(std::move(names))
{
}

ProjectSystem ProjectConverter::names() const
{
    ProjectSystem names = m_names;
    if (m_awaitsPlace)
        return names;
    const geodesy::SystemDefinition &definition = system().definition();
    if (definition.isOldDatum)
        names.datumShift = definition.statedShift.name.isEmpty() ? geodesy::noDatumShift : definition.statedShift.name;
    return names;
}

const geodesy::CoordinateSystem &ProjectConverter::systemAt(geodesy::LatLon position) const
{
    if (m_awaitsPlace && system().isInUsefulRange(position)) {
        const QMutexLocker lock(&m_choosing);
        if (m_awaitsPlace) {
            m_chosen = m_dictionary.open(m_names.systemKey, {{}, position});
            if (m_chosen)
                m_system = m_chosen.get();
            m_awaitsPlace = false;
        }
    }
    return system();
}

GridPosition ProjectConverter::toGrid(double latitude, double longitude, double height) const
{
    const geodesy::LatLon position{latitude, longitude};
    double separation = 0;
    if (m_geoid && isDefined(height)) {
        const auto found = m_geoid->separationAt(position);
        if (!found)
            return {.error = CLoadStr(text::NoSeparationAtPosition)};
        separation = *found;
    }
    const geodesy::CoordinateSystem &system = systemAt(position);
    const auto point = system.fromAnywhere(position, height);
    if (!point)
        return {.error = CLoadStr(text::NoCoordinatesAtPosition).arg(m_names.systemKey)};
    return {system.isInUsefulRange(position) ? PositionConverted : PositionOutsideRange, point->y, point->x,
        isDefined(height) ? height - separation : undefined, {}};
}

GeodeticPosition ProjectConverter::toGeodetic(double north, double east, double elevation) const
{
    auto position = system().toWgs84({east, north});
    if (position && m_awaitsPlace)
        position = systemAt(*position).toWgs84({east, north});
    if (!position)
        return {.error = CLoadStr(text::NoCoordinatesAtPosition).arg(m_names.systemKey)};
    double separation = 0;
    if (m_geoid && isDefined(elevation)) {
        const auto found = m_geoid->separationAt(*position);
        if (!found)
            return {.error = CLoadStr(text::NoSeparationAtPoint)};
        separation = *found;
    }
    const double height = elevation + separation;
    // The datum shift depends on the height, and the height on a first position. So now compute the position again.
    if (!system().definition().datumShift.empty())
        position = system().toWgs84({east, north}, height).value_or(*position);
    return {system().isInUsefulRange(*position) ? PositionConverted : PositionOutsideRange, position->latitude,
        position->longitude, height, {}};
}

// Computes the scale from positions half a kilometre to each side. The projection's own scale factor cannot be used
// with a height above WGS 84, because the ellipsoid of an old datum lies tens of metres above or below.
double ProjectConverter::scaleAt(double latitude, double longitude, double height) const
{
    constexpr double reach = 500;
    height = isDefined(height) ? height : 0;
    const auto middle = system().isGeographic() ? std::nullopt : system().fromWgs84({latitude, longitude}, height);
    if (!middle)
        return undefined;
    const auto lengthOnGround = [&](double east, double north) {
        const auto one = system().toWgs84({middle->x - east, middle->y - north}, height),
                   other = system().toWgs84({middle->x + east, middle->y + north}, height);
        if (!one || !other)
            return undefined;
        const geodesy::Xyz from = geodesy::toEarthCentred(*one, height), to = geodesy::toEarthCentred(*other, height);
        return std::hypot(to.x - from.x, to.y - from.y, to.z - from.z);
    };
    return 2 * reach / std::sqrt(lengthOnGround(reach, 0) * lengthOnGround(0, reach));
}
