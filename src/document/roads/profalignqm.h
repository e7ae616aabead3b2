#pragma once

#include "datamodel/roads/profiles.h"

class AlignmentQM;
class NDCModel;
struct PntXYZ;

/// The program's class for designed profiles. Keep geometry() for many calls.
class ProfAlignQM : public ProfAlign {
public:
    explicit ProfAlignQM(Object *parent = nullptr) : ProfAlign(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<ProfAlignQM>(); }

    /// Returns the alignment to which the profile belongs, or nullptr.
    const AlignmentQM *alignment() const;
    ProfileGeometry geometry() const;
    /// Returns the design elevation, or undefined where there is none.
    double ElevationAtDistance(double distance) const { return geometry().ElevationAtDistance(distance); }
    /// Returns the distance along the alignment of a station that the surveyor reads.
    double StationToDistance(double station) const;
    /// Returns the point on the alignment with the profile's elevation, or nullopt where either is missing.
    std::optional<PntXYZ> PointAtDistance(double distance) const;
    /// Returns the element that is out of order, or whose curve overlaps a neighbour's; nullptr if all fit.
    ProfileElement *FindOverlap() const;

    struct Extents {
        double firstStation = undefined, lastStation = undefined, lowest = undefined, highest = undefined;
    };
    Extents ComputeExtents() const;
    /// Draws elevations against internal stations, into a segment of the profile view.
    void DrawProfile(NDCModel &model, quint32 segment, double exaggeration) const;
    /// Draws the profile in space along the alignment, into its own segment.
    void InsertGeometry(NDCModel &model);

    void getHUDInfo(QString &info) const override;
};
