#pragma once

#include "units/surveyutility.h"

#include <optional>

class CTDSRaw;

/// The mode record of a raw data file has numbers of its own for the length units.
enum RecordedLengthUnit { RecordedFoot = 0, RecordedMetre = 1, RecordedUsFoot = 2 };

inline RecordedLengthUnit recordedLengthUnit(int distanceUnit)
{
    const int family = CSurveyUtility::GetUnitCode(distanceUnit);
    return family == unit::Foot ? RecordedFoot : family == unit::UsFoot ? RecordedUsFoot : RecordedMetre;
}

inline int lengthUnitOfRecord(int recorded)
{
    return recorded == RecordedFoot ? unit::Foot : recorded == RecordedUsFoot ? unit::UsFoot : unit::Metre;
}

/// The unit that the file's lengths are in at its end. Files that others wrote may not tell it.
std::optional<int> lengthUnitIn(const CTDSRaw &raw);
