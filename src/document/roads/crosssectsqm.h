#pragma once

#include "datamodel/roads/crosssections.h"
#include "foundation/geometry/cogorecords.h"

class AlignmentQM;
class NDCModel;
class CrossSectsQM;

/// A surface across the alignment at one station.
class CrossSectSurfQM : public CrossSectSurf {
public:
    explicit CrossSectSurfQM(Object *parent = nullptr) : CrossSectSurf(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CrossSectSurfQM>(); }

    /// How lists name it: its name, and its description in brackets when it has one.
    QString label() const;
    /// The place of a pair on the ground. The extra offset goes to the right, or with `outward` away from the centre.
    std::optional<PntXYZ> SectionPoint(int index, double extraOffset = 0, bool outward = true) const;
    /// The line in space, into a segment of the map.
    void DrawSection(NDCModel &model, quint32 segment) const;
    /// Offset against elevation, into a segment of the section view.
    void DrawSectionView(NDCModel &model, quint32 segment, double exaggeration) const;

    void getHUDInfo(QString &info) const override;

    /// Of a section that was built from a road template, in percent.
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
    /// What the surveyor reads; the attribute sta is the internal station.
    double station() const;

    void getHUDInfo(QString &info) const override;
};

/// The sections of an alignment. They are asked for by the stations that the surveyor reads.
class CrossSectsQM : public CrossSects {
public:
    explicit CrossSectsQM(Object *parent = nullptr) : CrossSects(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CrossSectsQM>(); }

    ChildList<CrossSectQM> CrossSectList() const { return childList<CrossSectQM>(); }
    /// The section at exactly this station, or null.
    CrossSectQM *FindAtStation(double station) const;
    /// The next one along the alignment, and the one before.
    CrossSectQM *NextStation(double station) const;
    CrossSectQM *PreviousStation(double station) const;

    void CreateNDCSegment(const QString &name) override;

private:
    double internalStation(double station) const;
};
