#pragma once

#include "datamodel/points/pointorigin.h"
#include "foundation/geometry/cogorecords.h"
#include "job/points/linecommand.h"
#include "job/raw/rawfilestate.h"

#include <optional>

class CgPoint;

/// The attributes of a point besides its name, place, code and note.
struct PointAttributes {
    int role = 0; // EnumSurveyRoleType
    int dtmAttribute = 0; // EnumDTMAttributeType
    int surveyKind = 0; // EnumSurvPntType
    int geometry = 0; // EnumPointGeometryType
    int zone = 0;
    bool isChosen = false; // by the surveyor, and not only proposed

    /// Returns the attributes that follow from the origin.
    static PointAttributes of(const PointOrigin &origin)
    {
        return {.role = origin.role(), .dtmAttribute = origin.dtmAttribute()};
    }
    /// Returns the attributes of a stored point.
    static PointAttributes of(const CgPoint &point);
};

/// A point to store, and how it came to be: `{.record = point, .origin = PointOrigin::typed()}`.
struct PointToStore {
    Pnt record; // name, place, code and note
    PointOrigin origin;
    bool replace = false; // replace the point that has this name; otherwise storing fails if there is one
    /// Attributes from the point's page, in place of those from the origin. If the point replaces another one, that
    /// one's role, surface attribute and zone may stay where the surveyor has not chosen them.
    std::optional<PointAttributes> chosen = std::nullopt;
    std::optional<GnssPosition> position = std::nullopt; // a point that moves without a new one loses its position
    /// The line that the point joins in the same step.
    std::optional<LineJoin> line = std::nullopt;
};
