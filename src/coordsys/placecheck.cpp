#include "coordsys/placecheck.h"

#include "foundation/text.h"
#include "text_coordsys.h"

namespace {

constexpr double goodEnoughMetres = 0.1;

bool awaitsDatumShift(const CGPSPosition &positions, const CoordSysHost &host)
{
    const auto converter = positions.Converter();
    return converter && converter->system().definition().isOldDatum && host.GetProjectSystem().datumShift.isEmpty();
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

bool PlaceCheck::isOutside(geodesy::LatLon place) const
{
    const auto converter = m_positions.Converter();
    return converter && converter != m_acceptedOutside.lock() && !converter->system().isInUsefulRange(place);
}

bool PlaceCheck::isDue(geodesy::LatLon place) const
{
    return isDefined(place.latitude) && (isOutside(place) || awaitsDatumShift(m_positions, m_host));
}

bool PlaceCheck::confirm(geodesy::LatLon place)
{
    if (!isDue(place))
        return true;
    const bool wasOutside = isOutside(place);
    if (wasOutside
        && !m_host.AskYesNo(CLoadStr(text::OutsideSystemTitle),
            CLoadStr(text::OutsideSystemQuestion).arg(m_host.GetProjectSystem().systemKey)))
        return false;
    const bool isSettled = settleDatumShift(m_positions, m_host, place);
    if (wasOutside)
        m_acceptedOutside = m_positions.Converter();
    return isSettled;
}

bool settleDatumShift(CGPSPosition &positions, CoordSysHost &host, geodesy::LatLon place)
{
    if (!awaitsDatumShift(positions, host))
        return true;
    ProjectSystem names = host.GetProjectSystem();
    const auto system = positions.dictionary().find(names.systemKey);
    const auto shifts = geodesy::datumShiftsAt(system ? system->epsg : 0, place);
    if (shifts.size() > 1) {
        const auto chosen = host.ChooseDatumShift(shifts);
        if (!chosen)
            return false;
        names.datumShift = shifts[*chosen].name;
    }
    if (const auto failure = positions.SetCoordinateSystem(names, place)) {
        host.ShowNotice(CLoadStr(text::DatumShiftTitle), failure->text);
        return false;
    }
    const auto converter = positions.Converter();
    host.SetProjectSystem(converter->names());
    tellIfCoarse(host, *converter);
    return true;
}

QString shownName(const geodesy::DatumShift &shift) { return QString(shift.name).remove(QLatin1String("Inverse of ")); }

QString accuracyText(const geodesy::DatumShift &shift)
{
    return isDefined(shift.accuracyMetres) ? CLoadStr(text::DatumShiftAccuracy).arg(shift.accuracyMetres)
                                           : CLoadStr(text::DatumShiftUnrated);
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
