#include "kit/geodesy/epsgsystem.h"

#include "kit/geodesy/threadproj.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace geodesy {

namespace {

constexpr std::string_view fromDegrees = "+proj=pipeline +step +proj=unitconvert +xy_in=deg +xy_out=rad +step ";

/// Old datums that need a datum shift although they use the ellipsoid GRS 80 or WGS 84. Other systems on these
/// ellipsoids need none, because GNSS corrections already give positions in their frame.
constexpr std::array datumsNeedingShift = {4121, 4141, 4318, 4319, 4750, 4756, 6311, 6990, 7139};

/// Datum shifts that are wrong in the register: those of Thailand (Indian 1975) and of Kosovo (MGI 1901) lead 190 m and
/// 1600 m away from where the other shifts of the same datums lead.
constexpr std::array wrongShifts = {1812, 9143};

Projection fromRegister(int code)
{
    return Projection(
        proj_create_from_database(threadContext(), "EPSG", std::to_string(code).c_str(), PJ_CATEGORY_CRS, 0, nullptr));
}

constexpr int wgs84 = 4326, etrs89 = 4258;

/// The frames in which regional GNSS services give positions: ETRS89, GDA94, NZGD2000 and SIRGAS 2000.
constexpr std::array serviceFrames = {etrs89, 4283, 4167, 4674};

std::string operationText(PJ *operation)
{
    // Puts longitude before latitude, and easting before northing.
    const Projection normalized(proj_normalize_for_visualization(threadContext(), operation));
    const char *text
        = normalized ? proj_as_proj_string(threadContext(), normalized.get(), PJ_PROJ_5, nullptr) : nullptr;
    QByteArray operationText(text);
    // A few French systems have latitudes and longitudes in grads, but this program uses degrees.
    operationText.replace("=grad", "=deg");
    return operationText == "+proj=noop" ? std::string() : operationText.toStdString();
}

Ellipsoid ellipsoidOf(PJ *system)
{
    Ellipsoid ellipsoid;
    const Projection found(proj_get_ellipsoid(threadContext(), system));
    proj_ellipsoid_get_parameters(
        threadContext(), found.get(), &ellipsoid.semiMajorAxis, &ellipsoid.semiMinorAxis, nullptr, nullptr);
    return ellipsoid;
}

std::optional<Area> areaOf(PJ *system)
{
    Area area;
    if (!proj_get_area_of_use(threadContext(), system, &area.west, &area.south, &area.east, &area.north, nullptr)
        || area.west < -180)
        return std::nullopt;
    return area;
}

int codeOf(PJ *system)
{
    const char *code = proj_get_id_code(system, 0);
    return code ? std::atoi(code) : 0;
}

bool needsDatumShift(int geographicCode, const Ellipsoid &ellipsoid)
{
    return std::abs(ellipsoid.semiMajorAxis - 6378137) > 1
        || std::find(datumsNeedingShift.begin(), datumsNeedingShift.end(), geographicCode) != datumsNeedingShift.end();
}

std::unique_ptr<PJ_OBJ_LIST, ProjDeleter> operationsFrom(int frame, PJ *geographic, std::optional<Area> area)
{
    PJ_CONTEXT *context = threadContext();
    const std::unique_ptr<PJ_OPERATION_FACTORY_CONTEXT, ProjDeleter> factory(
        proj_create_operation_factory_context(context, nullptr));
    proj_operation_factory_context_set_allow_ballpark_transformations(context, factory.get(), 0);
    proj_operation_factory_context_set_grid_availability_use(
        context, factory.get(), PROJ_GRID_AVAILABILITY_DISCARD_OPERATION_IF_MISSING_GRID);
    proj_operation_factory_context_set_spatial_criterion(
        context, factory.get(), PROJ_SPATIAL_CRITERION_PARTIAL_INTERSECTION);
    if (area)
        proj_operation_factory_context_set_area_of_interest(
            context, factory.get(), area->west, area->south, area->east, area->north);
    const Projection source = fromRegister(frame);
    return std::unique_ptr<PJ_OBJ_LIST, ProjDeleter>(
        proj_create_operations(context, source.get(), geographic, factory.get()));
}

Area around(LatLon place)
{
    constexpr double reach = 0.1;
    return {std::remainder(place.longitude - reach, 360), std::max(place.latitude - reach, -90.0),
        std::remainder(place.longitude + reach, 360), std::min(place.latitude + reach, 90.0)};
}

LatLon middleOf(const Area &area)
{
    const double width = area.east - area.west;
    return {(area.south + area.north) / 2, std::remainder(area.west + (width < 0 ? width + 360 : width) / 2, 360)};
}

bool isWrongShift(PJ *operation)
{
    return std::find(wrongShifts.begin(), wrongShifts.end(), codeOf(operation)) != wrongShifts.end();
}

DatumShift statedShiftOf(PJ *operation)
{
    const char *area = nullptr;
    proj_get_area_of_use(threadContext(), operation, nullptr, nullptr, nullptr, nullptr, &area);
    DatumShift shift{QString::fromUtf8(proj_get_name(operation)), QString::fromUtf8(area)};
    if (const double accuracy = proj_coordoperation_get_accuracy(threadContext(), operation); accuracy >= 0)
        shift.accuracyMetres = accuracy;
    return shift;
}

/// Returns the formula of an operation with GRS 80 replaced by WGS 84. Operations name one or the other, although the
/// two ellipsoids are equal to 0.1 mm.
std::string formulaOf(PJ *operation)
{
    return QByteArray::fromStdString(operationText(operation)).replace("=GRS80", "=WGS84").toStdString();
}

/// Replaces the accuracy of a datum shift by a better one if the register states it. The register rates all shifts from
/// WGS 84 as inaccurate, because WGS 84 itself is only known to a metre. If the same formula is also listed from the
/// frame of the region's GNSS service, the accuracy given there is the right one.
void improveStatedAccuracy(DatumShift &shift, PJ *operation, PJ *geographic, std::optional<Area> area)
{
    for (const int frame : serviceFrames) {
        const auto region = areaOf(fromRegister(frame).get());
        if (area && region && !region->contains(middleOf(*area)))
            continue; // searching for an operation that does not exist would take long
        const auto operations = operationsFrom(frame, geographic, area);
        const int count = operations ? proj_list_get_count(operations.get()) : 0;
        for (int i = 0; i < count; ++i) {
            const Projection served(proj_list_get(threadContext(), operations.get(), i));
            const double accuracy = proj_coordoperation_get_accuracy(threadContext(), served.get());
            if (accuracy >= 0 && accuracy < shift.accuracyMetres && formulaOf(served.get()) == formulaOf(operation))
                shift.accuracyMetres = accuracy;
        }
    }
}

/// Returns the countries in the area of a datum shift. The register describes areas as "Portugal; Spain - mainland." or
/// "Denmark including Bornholm."
QSet<QString> countriesOf(const DatumShift &shift)
{
    static const QRegularExpression details(QStringLiteral("( - |[.,]| onshore| offshore| including).*"));
    const QStringList names = QString(shift.area).remove(details).split(QStringLiteral("; "));
    return {names.begin(), names.end()};
}

/// Takes the first datum shift in the area, or the one with this name, which a project may have used for long even if
/// it is wrong. Returns false if there is none.
bool takeDatumShift(SystemDefinition &definition, PJ *geographic, std::optional<Area> area, const QString &name)
{
    const auto operations = operationsFrom(wgs84, geographic, area);
    const int count = operations ? proj_list_get_count(operations.get()) : 0;
    for (int i = 0; i < count; ++i) {
        const Projection operation(proj_list_get(threadContext(), operations.get(), i));
        DatumShift found = statedShiftOf(operation.get());
        if (name.isEmpty() ? isWrongShift(operation.get()) : found.name != name)
            continue;
        improveStatedAccuracy(found, operation.get(), geographic, area);
        definition.datumShift = operationText(operation.get());
        definition.statedShift = found;
        return true;
    }
    return false;
}

/// Returns false if `choice` names a datum shift that PROJ does not know between these datums.
bool chooseDatumShift(SystemDefinition &definition, PJ *geographic, const DatumShiftChoice &choice)
{
    if (choice.name == noDatumShift)
        return true;
    if (!choice.name.isEmpty())
        return takeDatumShift(definition, geographic, std::nullopt, choice.name);
    if (choice.place && takeDatumShift(definition, geographic, around(*choice.place), {}))
        return true;
    if (choice.isKnownEverywhere)
        takeDatumShift(definition, geographic, definition.usefulRange, {});
    return true;
}

/// Widens a European UTM zone, because countries use one zone beyond its limits: Bergen and Copenhagen use zone 32 but
/// are outside of it.
void widenEuropeanZone(SystemDefinition &definition, int geographicCode)
{
    constexpr double beyond = 3; // degrees, half a zone
    const bool isZone = definition.projection.find("+proj=utm") != std::string::npos;
    if (geographicCode != etrs89 || !isZone || !definition.usefulRange)
        return;
    Area &area = *definition.usefulRange;
    area.west = std::remainder(area.west - beyond, 360);
    area.east = std::remainder(area.east + beyond, 360);
}

void readAxes(SystemDefinition &definition, PJ *system)
{
    const Projection axes(proj_crs_get_coordinate_system(threadContext(), system));
    const char *first = nullptr;
    const char *second = nullptr;
    proj_cs_get_axis_info(threadContext(), axes.get(), 0, nullptr, nullptr, &first, nullptr, nullptr, nullptr, nullptr);
    const bool southFirst = first && std::strcmp(first, "south") == 0;
    proj_cs_get_axis_info(
        threadContext(), axes.get(), 1, nullptr, nullptr, &second, nullptr, nullptr, nullptr, nullptr);
    const bool southSecond = second && std::strcmp(second, "south") == 0;
    const bool west = (first && std::strcmp(first, "west") == 0) || (second && std::strcmp(second, "west") == 0);
    definition.isSouthOriented = west && (southFirst || southSecond);
    definition.givesSouthingFirst = definition.isSouthOriented && southFirst;
}

/// Returns the operation from the system's own latitude and longitude to its grid; empty if PROJ finds none.
std::string projectionText(PJ *geographic, PJ *system)
{
    const std::unique_ptr<PJ_OPERATION_FACTORY_CONTEXT, ProjDeleter> factory(
        proj_create_operation_factory_context(threadContext(), nullptr));
    const std::unique_ptr<PJ_OBJ_LIST, ProjDeleter> operations(
        proj_create_operations(threadContext(), geographic, system, factory.get()));
    if (!operations || proj_list_get_count(operations.get()) == 0)
        return {};
    const Projection operation(proj_list_get(threadContext(), operations.get(), 0));
    const std::string text = operationText(operation.get());
    // A single projection step runs faster without the pipeline around it.
    const std::string step = text.substr(std::min(text.size(), fromDegrees.size()));
    const bool isSingle = text.rfind(fromDegrees, 0) == 0 && step.find("+step") == std::string::npos;
    return isSingle ? step : text;
}

} // namespace

std::optional<SystemDefinition> epsgDefinition(int code, const DatumShiftChoice &choice)
{
    const Projection system = fromRegister(code);
    const Projection geographic(system ? proj_crs_get_geodetic_crs(threadContext(), system.get()) : nullptr);
    if (!geographic)
        return std::nullopt;

    SystemDefinition definition;
    definition.ellipsoid = ellipsoidOf(system.get());
    definition.usefulRange = areaOf(system.get());
    const int geographicCode = codeOf(geographic.get());
    if (geographicCode != code) {
        definition.projection = projectionText(geographic.get(), system.get());
        if (definition.projection.empty())
            return std::nullopt;
        readAxes(definition, system.get());
    }
    definition.isOldDatum = needsDatumShift(geographicCode, definition.ellipsoid);
    if (definition.isOldDatum && !chooseDatumShift(definition, geographic.get(), choice))
        return std::nullopt;
    widenEuropeanZone(definition, geographicCode);
    return definition;
}

std::vector<DatumShift> datumShiftsAt(int code, LatLon place)
{
    const Projection system = fromRegister(code);
    const Projection geographic(system ? proj_crs_get_geodetic_crs(threadContext(), system.get()) : nullptr);
    const auto operations = geographic ? operationsFrom(wgs84, geographic.get(), around(place)) : nullptr;
    const int count = operations ? proj_list_get_count(operations.get()) : 0;
    std::vector<DatumShift> shifts;
    QSet<QString> served;
    for (int i = 0; i < count; ++i) {
        const Projection operation(proj_list_get(threadContext(), operations.get(), i));
        DatumShift shift = statedShiftOf(operation.get());
        const QSet<QString> countries = countriesOf(shift);
        if (isWrongShift(operation.get()) || served.intersects(countries))
            continue;
        served.unite(countries);
        improveStatedAccuracy(shift, operation.get(), geographic.get(), around(place));
        shifts.push_back(shift);
    }
    return shifts;
}

EpsgNames epsgNames(int code)
{
    PJ_CONTEXT *context = threadContext();
    const Projection system = fromRegister(code);
    if (!system)
        return {};
    const Projection datum(proj_crs_get_datum_forced(context, system.get()));
    const Projection ellipsoid(proj_get_ellipsoid(context, system.get()));
    return {QString::fromUtf8(datum ? proj_get_name(datum.get()) : ""),
        QString::fromUtf8(ellipsoid ? proj_get_name(ellipsoid.get()) : "")};
}

} // namespace geodesy
