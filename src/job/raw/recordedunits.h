#pragma once

#include "units/surveyutility.h"

#include <optional>

class CTDSRaw;

/// Length units as MO records number them.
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

/// Angle units as MO records number them.
enum RecordedAngleUnit { RecordedDms = 0, RecordedGon = 1, RecordedRadian = 2 };

inline RecordedAngleUnit recordedAngleUnit(int angleUnit)
{
    return angleUnit == unit::Gon ? RecordedGon : angleUnit == unit::Radian ? RecordedRadian : RecordedDms;
}

inline int angleUnitOfRecord(int recorded)
{
    return recorded == RecordedGon ? unit::Gon : recorded == RecordedRadian ? unit::Radian : unit::Dms;
}

/// Returns the length unit in force at the end of the file, or nullopt if the file cannot be read or has no readable MO
/// record, as files of other programs may lack it.
std::optional<int> lengthUnitIn(const CTDSRaw &raw);
