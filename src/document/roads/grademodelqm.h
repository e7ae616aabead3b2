#pragma once

#include "datamodel/roads/grademodel.h"
#include "document/roads/alignmentqm.h"

/// The line of an alignment with the elevations of its current profile. Road templates are applied to it.
class RoadLine {
public:
    explicit RoadLine(const AlignmentQM &alignment);

    const AlignmentGeometry &line() const { return m_line; }
    /// Returns the point at this distance and offset, or nullopt beyond the alignment. The elevation is that of the
    /// profile, and undefined without one.
    std::optional<PntXYZ> placeAt(double distance, double offset) const;

private:
    AlignmentGeometry m_line;
    ProfileGeometry m_profile;
};

/// The zones of a road template for one side, or for both sides alike.
class ZonesQM : public Zones {
public:
    explicit ZonesQM(Object *parent = nullptr) : Zones(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<ZonesQM>(); }

    /// Returns -1 for the left side and 1 for the right side, or both.
    std::vector<int> sides() const;
    /// Draws the zones as strips along the alignment: in space with `threeD`, otherwise flat.
    void BuildGraphics(NDCModel &model, const RoadLine &road, bool threeD, bool facesOn, double step);
    void ResetGraphics(NDCModel &model);
    /// Draws heights above the hinge against offsets, into a segment of the section view.
    void DrawSection(NDCModel &model, quint32 segment, Station internal, double baseElevation, double scale) const;

private:
    void ColourZones(NDCModel &model);
};

/// A road template along an alignment.
class GradeSurfaceQM : public GradeSurface {
public:
    explicit GradeSurfaceQM(Object *parent = nullptr) : GradeSurface(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<GradeSurfaceQM>(); }
    /// Takes over attributes, start and zones of another template.
    void CopyFrom(const GradeSurface &other) { Copy(other); }

    ChildList<ZonesQM> zoneSets() const { return childList<ZonesQM>(); }
    /// Returns the alignment that the template names, or nullptr.
    AlignmentQM *alignment() const;

    void BuildGraphics(NDCModel &model, bool threeD, bool facesOn);
    void ResetZones(NDCModel &model);

    // The extents of the template's section at a station. Stations are those that the surveyor reads; without one, each
    // zone is taken as it begins.
    struct Extents {
        double left = undefined, right = undefined, lowest = undefined, highest = undefined;
    };
    Extents ComputeSectionExtents(std::optional<double> station) const;
    void DrawSectionAtStation(NDCModel &model, quint32 segment, std::optional<double> station, double scale = 1) const;

    /// The template as a section surface at one station.
    struct BuiltSection {
        CrossSectSurfQM *surface = nullptr; // nullptr without an alignment, or beyond its ends
        std::unique_ptr<CrossSectQM> section; // the section that owns the surface, unless it is one of the alignment's
        /// For each point of the surface: the strip of the road that ends there, positive on the right, negative on the
        /// left, 0 at the centre. A strip has the same number along the whole road, even where others begin or end.
        std::vector<int> strips;
    };
    /// Builds the section surface at a station. With `addToSet`, the surface becomes part of the alignment's
    /// cross-sections, in place of an earlier one from this template.
    BuiltSection BuildCrossSection(double station, bool addToSet);
    /// The same at a distance along the alignment, which is unambiguous even where stations repeat.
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
