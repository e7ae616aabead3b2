#include "coordsys/placecheck.h"

#include "coordsys/systemchange.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "kit/geodesy/coordinatesystem.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

bool PlaceCheck::awaitsDatumShift() const
{
    const auto converter = m_positions.Converter();
    return converter && converter->system().definition().isOldDatum && m_host.GetProjectSystem().datumShift.isEmpty();
}

bool PlaceCheck::isOutside(geodesy::LatLon place) const
{
    const auto converter = m_positions.Converter();
    return converter && converter->names().systemKey != m_acceptedOutside
        && !converter->system().isInUsefulRange(place);
}

bool PlaceCheck::isDue(geodesy::LatLon place) const
{
    return isDefined(place.latitude) && (isOutside(place) || awaitsDatumShift());
}

bool PlaceCheck::confirm(geodesy::LatLon place)
{
    if (!isDue(place))
        return true;
    const bool wasOutside = isOutside(place);
    if (wasOutside
        && !m_host.AskYesNo(CLoadStr(text::OutsideSystemTitle),
            CLoadStr(text::OutsideSystemQuestion).arg(m_host.GetProjectSystem().systemKey), text::AnswerUseAnyway,
            text::AnswerCancel))
        return false;
    if (!settleDatumShift(place))
        return false;
    if (wasOutside)
        m_acceptedOutside = m_host.GetProjectSystem().systemKey;
    return true;
}

bool PlaceCheck::settleDatumShift(geodesy::LatLon place)
{
    if (!awaitsDatumShift())
        return true;
    const auto names = withDatumShift(m_positions.dictionary(), m_host, m_host.GetProjectSystem(), place);
    const auto failure = names ? changeProjectSystem(m_positions, m_host, *names) : Failure{};
    if (failure && !failure->text.isEmpty())
        m_host.ShowNotice(CLoadStr(text::DatumShiftTitle), failure->text);
    return !failure;
}

QString shownName(const geodesy::DatumShift &shift) { return QString(shift.name).remove(QLatin1String("Inverse of ")); }

QString accuracyText(const geodesy::DatumShift &shift)
{
    return isDefined(shift.accuracyMetres) ? CLoadStr(text::DatumShiftAccuracy).arg(shift.accuracyMetres)
                                           : CLoadStr(text::DatumShiftUnrated);
}

QString middleLine(const geodesy::CoordinateSystem &system, const CSurveyUtility &units)
{
    const auto &area = system.definition().usefulRange;
    if (!area || area->west > area->east || system.isGeographic() || system.isSouthOriented())
        return {};
    const auto middle = system.project({(area->south + area->north) / 2, (area->west + area->east) / 2});
    const int shown = units.GetDistanceUnits();
    const int unit = shown == unit::FootInches ? unit::Foot : shown == unit::UsFootInches ? unit::UsFoot : shown;
    const auto rounded = [unit](double metres) {
        constexpr QChar thinSpace(0x202f);
        const double thousands = unit::convertDistance(metres, unit::Metre, unit) / 1000;
        return withThousands(std::llround(thousands) * 1000) + thinSpace + lengthUnitName(unit);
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
