#pragma once

#include "datamodel/roads/grademodel.h"
#include "document/roads/alignmentqm.h"

/// The line of an alignment with the elevations of its current profile: what road templates hang on.
class RoadLine {
public:
    explicit RoadLine(const AlignmentQM &alignment);

    const AlignmentGeometry &line() const { return m_line; }
    /// Without a profile, or where it has none, the elevation is undefined. Nothing off the alignment.
    std::optional<PntXYZ> placeAt(double distance, double offset) const;

private:
    AlignmentGeometry m_line;
    ProfileGeometry m_profile;
};

/// The zones of one side of a road template. A set for both sides counts for each of them.
class ZonesQM : public Zones {
public:
    explicit ZonesQM(Object *parent = nullptr) : Zones(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<ZonesQM>(); }

    /// -1 left, 1 right; both for a set of both sides.
    std::vector<int> sides() const;
    /// Strips along the alignment; in space when `threeD`, else flat.
    void BuildGraphics(NDCModel &model, const RoadLine &road, bool threeD, bool facesOn, double step);
    void ResetGraphics(NDCModel &model);
    /// Offset against height above the hinge, into a segment of the section view.
    void DrawSection(NDCModel &model, quint32 segment, Station internal, double baseElevation, double scale) const;

private:
    void ColourZones(NDCModel &model);
};

/// A road template along an alignment.
class GradeSurfaceQM : public GradeSurface {
public:
    explicit GradeSurfaceQM(Object *parent = nullptr) : GradeSurface(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<GradeSurfaceQM>(); }
    /// Attributes, start and zones of another template.
    void CopyFrom(const GradeSurface &other) { Copy(other); }

    ChildList<ZonesQM> zoneSets() const { return childList<ZonesQM>(); }
    /// The one that it names, or null.
    AlignmentQM *alignment() const;

    void BuildGraphics(NDCModel &model, bool threeD, bool facesOn);
    void ResetZones(NDCModel &model);

    // The template at a station that the surveyor reads, or without one as each zone begins.
    struct Extents {
        double left = undefined, right = undefined, lowest = undefined, highest = undefined;
    };
    Extents ComputeSectionExtents(std::optional<double> station) const;
    void DrawSectionAtStation(NDCModel &model, quint32 segment, std::optional<double> station, double scale = 1) const;

    /// The template as a section surface at a station, in a section of its own. With `addToSet` the alignment keeps
    /// it, in place of the one that this template gave there before.
    struct BuiltSection {
        CrossSectSurfQM *surface = nullptr; // null without an alignment, or beside it
        std::unique_ptr<CrossSectQM> section; // a new one that was not added to the alignment; holds the surface then
        /// Of each point of the surface, the strip of the road that ends there: above 0 on the right, below on the
        /// left, 0 at the centre. It stays the same along the road, also where other strips begin or end.
        std::vector<int> strips;
    };
    BuiltSection BuildCrossSection(double station, bool addToSet);
    /// At a distance along the alignment, which tells repeated stations apart.
    BuiltSection buildSectionAt(double distance, bool addToSet = false);

private:
    std::optional<double> internalOf(std::optional<double> station) const;
};

class GradeModelQM : public GradeModel {
public:
    explicit GradeModelQM(Object *parent = nullptr) : GradeModel(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<GradeModelQM>(); }

    ChildList<GradeSurfaceQM> getGradeSurfaceCollection() const { return childList<GradeSurfaceQM>(); }
};
