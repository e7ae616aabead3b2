#pragma once

#include "datamodel/roads/alignment.h"
#include "document/roads/crosssectsqm.h"
#include "document/roads/profalignqm.h"

#include <QStringList>

class NDCModel;

/// The program's class for alignments, with functions for staking, profiles and sections. Stations are those that the
/// surveyor reads; offsets are positive to the right. Each call evaluates the present elements, so keep geometry() for
/// many calls.
class AlignmentQM : public Alignment {
public:
    explicit AlignmentQM(Object *parent = nullptr) : Alignment(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<AlignmentQM>(); }

    /// Adds a new, empty alignment to a set.
    static AlignmentQM *CreateCoordGeom(Alignments &set, const QString &name);

    // Short forms of the functions of AlignmentGeometry.
    AlignmentGeometry geometry() const { return AlignmentGeometry(*this); }
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0, bool strict = false) const
    {
        return geometry().PointAtStation(station, offset, strict);
    }
    std::optional<StationOffset> StationOffsetOfPoint(
        const PntXYZ &point, bool strict = false, std::optional<double> referenceDistance = std::nullopt) const
    {
        return geometry().StationOffsetOfPoint(point, strict, referenceDistance);
    }
    double OffsetDirectionAtStation(double station) const { return geometry().OffsetDirectionAtStation(station); }
    Crossing Intersect(const PntXYZ &point, double azimuth) const { return geometry().Intersect(point, azimuth); }
    int ElementIndexAtStation(double station) const { return geometry().ElementIndexAtStation(station); }
    double StationAtElementStart(int number) const { return geometry().StationAtElementStart(number); }
    /// Returns the elements of the centre line.
    std::vector<CoordGeomType *> elements() const;
    /// Returns the element with this index, or nullptr. For many elements, use elements().
    CoordGeomType *ElementAt(int index) const;
    /// Returns whether there are a start station and a start point with coordinates.
    bool HasValidStart() const;

    // Editing

    /// Moves an element and all that follow it by the vector between two places, and turns them there by `angle`, in
    /// degrees. Their shapes and joints stay the same. Stops at a chain, since that lies on survey points.
    void RotateElementsFrom(const CoordGeomType *element, const PntXYZ &from, const PntXYZ &to, double angle);
    /// Tells the surveyor which elements RecomputeStationing() has turned.
    struct Report {
        QString title;
        QString text;
    };
    /// Updates the start station of every element and the length of the alignment. Turns each element in `toSmooth`,
    /// with all that follow it, so that it continues the one before without a bend, unless neither is curved or one is
    /// a chain. Returns nullopt if nothing was turned.
    std::optional<Report> RecomputeStationing(const std::vector<const CoordGeomType *> &toSmooth = {});

    // Profile and sections

    /// Returns the designed profiles with the names by which they are chosen. Repeated names get a number.
    std::vector<std::pair<QString, ProfAlignQM *>> namedProfiles() const;
    /// Returns the profile with the chosen name, or the first one if no name was chosen; nullptr if there is none.
    ProfAlignQM *currentProfile() const;
    void setCurrentProfile(const QString &name) { m_profileName = name; }
    QString currentProfileName() const { return m_profileName; }

    CrossSectsQM *crossSects() const { return child<CrossSectsQM>(); }
    /// Returns the cross-sections, and creates the object for them if there is none.
    CrossSectsQM &ensureCrossSects();
    CrossSectQM *FindCrossSection(double station) const;
    /// Returns the labels of all surfaces in the cross-sections, each once.
    QStringList ListSectionSurfaces() const;

    // Map
    void CreateAlignmentSegment();
    /// Redraws all elements.
    void Rebuild(NDCModel &model);
    void ComputeGeometry(NDCModel &model) { Rebuild(model); }
    /// Labels the start of the alignment and the end of each element with its station. Earlier labels are removed; with
    /// `clearsOnly`, no new ones are drawn.
    void DrawStationLabels(NDCModel &model, bool clearsOnly = false) const;
    void getHUDInfo(QString &info) const override;

private:
    QString m_profileName;
};
