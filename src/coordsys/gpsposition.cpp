#include "coordsys/gpsposition.h"

#include "coordsys/projectconverter.h"
#include "foundation/text.h"
#include "text_coordsys.h"

namespace {

void put(double *target, double value)
{
    if (target)
        *target = value;
}

} // namespace

CGPSPosition::CGPSPosition(geodesy::Dictionary &dictionary)
    : m_dictionary(dictionary),
      m_lastError(CLoadStr(text::ProjectHasNoSystem))
{
}

std::optional<Failure> CGPSPosition::SetMappingFolder(const QString &folder)
{
    if (m_dictionary.openFolder(folder))
        return std::nullopt;
    return Failure{CLoadStr(text::MappingFolderNotUsable).arg(QDir::toNativeSeparators(folder))};
}

std::optional<Failure> CGPSPosition::SetCoordinateSystem(
    const ProjectSystem &names, std::optional<geodesy::LatLon> place)
{
    const auto opened = ProjectConverter::open(m_dictionary, names, place);
    if (const auto *failure = std::get_if<Failure>(&opened))
        return *failure;
    UseConverter(std::get<std::shared_ptr<const ProjectConverter>>(opened));
    return std::nullopt;
}

void CGPSPosition::UseConverter(std::shared_ptr<const ProjectConverter> converter)
{
    const QMutexLocker lock(&m_mutex);
    m_converter = std::move(converter);
    m_lastError.clear();
}

void CGPSPosition::ClearCoordinateSystem(const QString &reason)
{
    const QMutexLocker lock(&m_mutex);
    m_converter = nullptr;
    m_lastError = reason;
}

bool CGPSPosition::ApplyProjectSystem(CoordSysHost &host, Report report)
{
    const ProjectSystem names = host.GetProjectSystem();
    const auto failure = SetCoordinateSystem(names, host.GetProjectPlace());
    if (!failure)
        return true;
    // Do not keep the previous project's system, which would give plausible but wrong coordinates.
    ClearCoordinateSystem(failure->text);
    if (report == WithNotice)
        host.ShowNotice(CLoadStr(text::LocalizationTitle), failure->text + CLoadStr(text::ChooseSystemFirst));
    else if (report == WithSelection)
        host.RunSelection(failure->text);
    return Converter() != nullptr;
}

std::shared_ptr<const ProjectConverter> CGPSPosition::Converter() const
{
    const QMutexLocker lock(&m_mutex);
    return m_converter;
}

int CGPSPosition::fail(const QString &error) const
{
    const QMutexLocker lock(&m_mutex);
    m_lastError = error;
    return PositionFailed;
}

int CGPSPosition::ProcessPosition(
    double latitude, double longitude, double height, double *north, double *east, double *elevation) const
{
    const auto converter = Converter();
    if (!converter)
        return PositionFailed;
    const GridPosition point = converter->toGrid(latitude, longitude, height);
    if (point.result == PositionFailed)
        return fail(point.error);
    put(north, point.north);
    put(east, point.east);
    put(elevation, point.elevation);
    return point.result;
}

int CGPSPosition::ProjectToLatLon(
    double north, double east, double elevation, double *latitude, double *longitude, double *height) const
{
    const auto converter = Converter();
    if (!converter)
        return PositionFailed;
    const GeodeticPosition position = converter->toGeodetic(north, east, elevation);
    if (position.result == PositionFailed)
        return fail(position.error);
    put(latitude, position.latitude);
    put(longitude, position.longitude);
    put(height, position.height);
    return position.result;
}

int CGPSPosition::XyzToLatLonHeight(double x, double y, double z, double *latitude, double *longitude, double *height)
{
    const auto found = geodesy::fromEarthCentred({x, y, z});
    if (!found)
        return PositionFailed;
    put(latitude, found->position.latitude);
    put(longitude, found->position.longitude);
    put(height, found->height);
    return PositionConverted;
}

int CGPSPosition::LatLonHeightToXyz(double latitude, double longitude, double height, double *x, double *y, double *z)
{
    const geodesy::Xyz point = geodesy::toEarthCentred({latitude, longitude}, height);
    if (!isDefined(point.x + point.y + point.z))
        return PositionFailed;
    put(x, point.x);
    put(y, point.y);
    put(z, point.z);
    return PositionConverted;
}

QString CGPSPosition::LastError() const
{
    const QMutexLocker lock(&m_mutex);
    return m_lastError;
}

bool CGPSPosition::SouthOriented() const
{
    const auto converter = Converter();
    return converter && converter->system().isSouthOriented();
}
