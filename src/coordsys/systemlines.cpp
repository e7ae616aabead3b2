#include "coordsys/systemlines.h"

#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "kit/geodesy/coordinatesystem.h"
#include "text_coordsys.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

QString shownName(const geodesy::DatumShift &shift) { return QString(shift.name).remove(QLatin1String("Inverse of ")); }

QString accuracyText(const geodesy::DatumShift &shift)
{
    return isDefined(shift.accuracyMetres) ? CLoadStr(text::DatumShiftAccuracy).arg(shift.accuracyMetres)
                                           : CLoadStr(text::DatumShiftUnrated);
}

QString coordinatesText(const geodesy::CoordinateSystem &system, const CSurveyUtility &units)
{
    if (system.isSouthOriented())
        return CLoadStr(text::SystemAxesSouthWest);
    const auto &area = system.definition().usefulRange;
    if (!area || area->west > area->east || system.isGeographic())
        return {};
    const auto middle = system.project({(area->south + area->north) / 2, (area->west + area->east) / 2});
    const int shown = units.GetDistanceUnits();
    const int unit = shown == unit::FootInches ? unit::Foot : shown == unit::UsFootInches ? unit::UsFoot : shown;
    const auto rounded = [unit](double metres) {
        constexpr QChar thinSpace(0x202f);
        const double thousands = unit::convertDistance(metres, unit::Metre, unit) / 1000;
        return thinSpace + withThousands(std::llround(thousands) * 1000) + thinSpace + lengthUnitName(unit);
    };
    return middle ? CLoadStr(text::SystemMiddle).arg(rounded(middle->y), rounded(middle->x)) : QString();
}

QString datumShiftLines(const geodesy::SystemDefinition &definition)
{
    const geodesy::DatumShift &shift = definition.statedShift;
    if (!definition.isOldDatum)
        return {};
    return shift.name.isEmpty()
        ? CLoadStr(text::DatumShiftMissing)
        : CLoadStr(text::DatumShiftLines).arg(shownName(shift), accuracyText(shift), shift.area);
}
