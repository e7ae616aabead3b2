#pragma once

#include "datamodel/roads/crosssections.h"
#include "foundation/geometry/cogorecords.h"

class AlignmentQM;
class NDCModel;
class CrossSectsQM;

/// The line of a surface in one cross-section.
class CrossSectSurfQM : public CrossSectSurf {
public:
    explicit CrossSectSurfQM(Object *parent = nullptr) : CrossSectSurf(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CrossSectSurfQM>(); }

    /// Returns the name for lists: that of the surface, and its description in brackets if there is one.
    QString label() const;
    /// Returns the position in space of a pair of offset and elevation, or nullopt. `extraOffset` is added to the right
    /// or, with `outward`, away from the centre.
    std::optional<PntXYZ> SectionPoint(int index, double extraOffset = 0, bool outward = true) const;
    /// Draws the line at its place in space, into a segment of the map.
    void DrawSection(NDCModel &model, quint32 segment) const;
    /// Draws elevations against offsets, into a segment of the section view.
    void DrawSectionView(NDCModel &model, quint32 segment, double exaggeration) const;

    void getHUDInfo(QString &info) const override;

    /// The slopes beside the road, in percent, for a section that was built from a road template.
    struct SideSlopes {
        double cutSlope = undefined;
        double fillSlope = undefined;
    };
    SideSlopes leftSlopes, rightSlopes;
};

class CrossSectQM : public CrossSect {
public:
    explicit CrossSectQM(Object *parent = nullptr) : CrossSect(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CrossSectQM>(); }

    ChildList<CrossSectSurfQM> Surfaces() const { return childList<CrossSectSurfQM>(); }
    CrossSectSurfQM *FindSurface(const QString &label) const;
    const AlignmentQM *alignment() const;
    /// Returns the station that the surveyor reads. The attribute sta is the internal station.
    double station() const;

    void getHUDInfo(QString &info) const override;
};

/// The cross-sections of an alignment. They are found by the stations that the surveyor reads.
class CrossSectsQM : public CrossSects {
public:
    explicit CrossSectsQM(Object *parent = nullptr) : CrossSects(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CrossSectsQM>(); }

    ChildList<CrossSectQM> CrossSectList() const { return childList<CrossSectQM>(); }
    /// Returns the section at exactly this station, or nullptr.
    CrossSectQM *FindAtStation(double station) const;
    /// Returns the next section along the alignment, or nullptr; PreviousStation() returns the one before.
    CrossSectQM *NextStation(double station) const;
    CrossSectQM *PreviousStation(double station) const;

    void CreateNDCSegment(const QString &name) override;

private:
    double internalStation(double station) const;
};
