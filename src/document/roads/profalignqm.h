#pragma once

#include "datamodel/roads/profiles.h"

class AlignmentQM;
class NDCModel;
struct PntXYZ;

/// The program's designed profile. To ask it often, keep its geometry().
class ProfAlignQM : public ProfAlign {
public:
    explicit ProfAlignQM(Object *parent = nullptr) : ProfAlign(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<ProfAlignQM>(); }

    /// The alignment that it belongs to, or null.
    const AlignmentQM *alignment() const;
    ProfileGeometry geometry() const;
    /// Undefined where the design gives none.
    double ElevationAtDistance(double distance) const { return geometry().ElevationAtDistance(distance); }
    /// From what the surveyor reads.
    double StationToDistance(double station) const;
    /// On the alignment's line, with the profile's elevation; nothing where either is missing.
    std::optional<PntXYZ> PointAtDistance(double distance) const;
    /// The element that lies out of order or whose curve overlaps a neighbour's; null when all fit.
    ProfileElement *FindOverlap() const;

    struct Extents {
        double firstStation = undefined, lastStation = undefined, lowest = undefined, highest = undefined;
    };
    Extents ComputeExtents() const;
    /// Internal station against elevation, into a segment of the profile view.
    void DrawProfile(NDCModel &model, quint32 segment, double exaggeration) const;
    /// The profile in space along the alignment, into its own segment.
    void InsertGeometry(NDCModel &model);

    void getHUDInfo(QString &info) const override;
};
