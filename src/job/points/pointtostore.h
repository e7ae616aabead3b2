#pragma once

#include "datamodel/points/pointorigin.h"
#include "foundation/geometry/cogorecords.h"
#include "job/points/linecommand.h"
#include "job/raw/rawfilestate.h"

#include <optional>

class CgPoint;

/// What a point has besides name, place and words.
struct PointAttributes {
    int role = 0; // EnumSurveyRoleType
    int dtmAttribute = 0; // EnumDTMAttributeType
    int surveyKind = 0; // EnumSurvPntType
    int geometry = 0; // EnumPointGeometryType
    int zone = 0;

    /// Those that follow from the origin.
    static PointAttributes of(const PointOrigin &origin)
    {
        return {.role = origin.role(), .dtmAttribute = origin.dtmAttribute()};
    }
    /// Those that a stored point has.
    static PointAttributes of(const CgPoint &point);
};

/// A point to store, and how it came to be: `{.record = point, .origin = PointOrigin::typed()}`.
struct PointToStore {
    Pnt record; // name, place, code and note
    PointOrigin origin;
    bool replace = false; // put it in the place of the point that has the name
    /// By the surveyor, on the point's page; they overrule the origin. A 0 leaves a stored point its own, unless the
    /// page was that point's.
    std::optional<PointAttributes> chosen = std::nullopt;
    std::optional<GnssPosition> position = std::nullopt; // without one, a point that moves loses its own
    /// In the same step. A point that is measured again keeps its place in its line.
    std::optional<LineJoin> line = std::nullopt;
};
