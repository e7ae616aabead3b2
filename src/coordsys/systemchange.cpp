#include "coordsys/systemchange.h"

#include "coordsys/placecheck.h"
#include "foundation/text.h"
#include "kit/geodesy/definitiontext.h"
#include "text_answers.h"
#include "text_coordsys.h"

namespace {

constexpr double goodEnoughMetres = 0.1;

bool isSameSystem(const ProjectSystem &one, const ProjectSystem &other)
{
    return one.systemKey.compare(other.systemKey, Qt::CaseInsensitive) == 0;
}

bool isSameGeoid(const ProjectSystem &one, const ProjectSystem &other)
{
    return one.geoidName.compare(other.geoidName, Qt::CaseInsensitive) == 0
        || (isNoGeoid(one.geoidName) && isNoGeoid(other.geoidName));
}

/// A datum shift that is settled only now leaves the grid as it is.
bool isSameGrid(const ProjectSystem &present, const ProjectSystem &next)
{
    return isSameSystem(present, next) && (present.datumShift.isEmpty() || present.datumShift == next.datumShift);
}

QString endOfFit(const LocalTransformation &fit, const ProjectSystem &present, const ProjectSystem &next)
{
    const bool ends = fitAfterChange(fit, present, next) != fit;
    return !ends ? QString()
                 : CLoadStr(isSameGrid(present, next) ? text::FitHeightsEndWithGeoid : text::FitEndsWithSystem) + u' ';
}

bool mayDiffer(CoordSysHost &host, const ProjectSystem &present, const ProjectSystem &next)
{
    const bool converts = host.ConvertsHeights(),
               isSame = isSameGrid(present, next) && (isSameGeoid(present, next) || converts);
    if (isSame || present.systemKey.isEmpty() || !host.HasMeasuredPoints())
        return true;
    const QString geoid = shownGeoidName(next.geoidName),
                  question = converts
        ? CLoadStr(text::ChangeAndConvertQuestion).arg(next.systemKey, geoid)
        : CLoadStr(text::ChangeSystemQuestion)
              .arg(next.systemKey, geoid, endOfFit(host.GetLocalTransformation(), present, next));
    return host.AskYesNo(CLoadStr(text::ProjectSystemTitle), question, text::AnswerChange, text::AnswerKeep);
}

void tellIfCoarse(CoordSysHost &host, const ProjectConverter &converter)
{
    const geodesy::DatumShift &shift = converter.system().definition().statedShift;
    if (shift.accuracyMetres <= goodEnoughMetres)
        return;
    const QString key = converter.names().systemKey;
    const QString cause = shift.name.isEmpty() ? CLoadStr(text::DatumShiftMissingNotice).arg(key)
        : isDefined(shift.accuracyMetres)
        ? CLoadStr(text::DatumShiftCoarseNotice).arg(key, QString::number(shift.accuracyMetres), shownName(shift))
        : CLoadStr(text::DatumShiftUnratedNotice).arg(key, shownName(shift));
    host.ShowNotice(CLoadStr(text::DatumShiftTitle), cause + CLoadStr(text::DatumShiftWayOut));
}

} // namespace

std::optional<Failure> changeProjectSystem(CGPSPosition &positions, CoordSysHost &host, const ProjectSystem &names)
{
    const ProjectSystem before = host.GetProjectSystem();
    if (auto failure = host.ChangeProjectSystem(names))
        return failure;
    const ProjectSystem now = host.GetProjectSystem();
    const ProjectConverter &converter = *positions.Converter();
    if (converter.system().definition().isOldDatum && !now.datumShift.isEmpty()
        && (before.datumShift.isEmpty() || !isSameSystem(before, now)))
        tellIfCoarse(host, converter);
    return std::nullopt;
}

LocalTransformation fitAfterChange(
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
    if (!mayDiffer(host, host.GetProjectSystem(), names))
        return Failure{};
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
    const QString &best = system->definition().statedShift.name;
    names.datumShift = best.isEmpty() ? geodesy::noDatumShift : best;
    if (shifts.size() > 1) {
        const auto chosen = host.ChooseDatumShift(shifts);
        if (!chosen)
            return std::nullopt;
        names.datumShift = shifts[*chosen].name;
    }
    return names;
}
