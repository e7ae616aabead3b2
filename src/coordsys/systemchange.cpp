#include "coordsys/systemchange.h"

#include "kit/geodesy/definitiontext.h"

static bool isSameSystem(const ProjectSystem &one, const ProjectSystem &other)
{
    return one.systemKey.compare(other.systemKey, Qt::CaseInsensitive) == 0;
}

bool isSameGeoid(const ProjectSystem &one, const ProjectSystem &other)
{
    return one.geoidName.compare(other.geoidName, Qt::CaseInsensitive) == 0
        || (isNoGeoid(one.geoidName) && isNoGeoid(other.geoidName));
}

bool isSameGrid(const ProjectSystem &present, const ProjectSystem &next)
{
    return isSameSystem(present, next) && (present.datumShift.isEmpty() || present.datumShift == next.datumShift);
}

LocalTransformation transformationAfterChange(
    const LocalTransformation &fit, const ProjectSystem &present, const ProjectSystem &next)
{
    if (present.systemKey.isEmpty())
        return fit;
    if (!isSameGrid(present, next))
        return {};
    LocalTransformation rest = fit;
    if (!isSameGeoid(present, next))
        rest.heightShift = rest.eastSlope = rest.northSlope = 0;
    return rest;
}

ProjectConverter::Opened prepareProjectSystem(geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem &names)
{
    if (const auto own = dictionary.userDefinition(names.systemKey); own && names.datumShift.isEmpty())
        names.datumShift = geodesy::definitionText(*own);
    const auto place = host.GetProjectPlace();
    const auto system = place ? dictionary.open(names.systemKey) : nullptr;
    if (system && system->isInUsefulRange(*place)) {
        const auto settled = withDatumShift(dictionary, host, names, *place);
        if (!settled)
            return Failure{};
        names = *settled;
    }
    return ProjectConverter::open(dictionary, names);
}

std::optional<ProjectSystem> withDatumShift(
    geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem names, geodesy::LatLon place)
{
    const auto system = names.datumShift.isEmpty() ? dictionary.open(names.systemKey, {{}, place}) : nullptr;
    if (!system || !system->definition().isOldDatum)
        return names;
    const auto entry = dictionary.find(names.systemKey);
    const auto shifts = geodesy::datumShiftsAt(entry ? entry->epsg : 0, place);
    const auto chosen = shifts.size() > 1 ? host.ChooseDatumShift(shifts) : std::optional<std::size_t>();
    if (shifts.size() > 1 && !chosen)
        return std::nullopt;
    names.datumShift = chosen ? shifts[*chosen].name : system->definition().statedShift.name;
    if (names.datumShift.isEmpty())
        names.datumShift = geodesy::noDatumShift;
    return names;
}
