#pragma once

#include "datamodel/roads/alignment.h"
#include "document/roads/crosssectsqm.h"
#include "document/roads/profalignqm.h"

#include <QStringList>

class NDCModel;

/// The program's alignment: what staking, profiles and sections ask of it. Stations are those that the surveyor reads,
/// offsets are positive to the right. Each question looks at the elements as they are now; to ask often, keep
/// geometry().
class AlignmentQM : public Alignment {
public:
    explicit AlignmentQM(Object *parent = nullptr) : Alignment(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<AlignmentQM>(); }

    /// Puts a new, empty alignment into a set.
    static AlignmentQM *CreateCoordGeom(Alignments &set, const QString &name);

    // Questions; see AlignmentGeometry.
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
    /// From 0; null when there is none.
    CoordGeomType *ElementAt(int index) const;
    /// The start station and a start that is a place.
    bool HasValidStart() const;

    // Editing
    /// Carries an element and those that follow it from one place to another, and turns them there by an angle. Their
    /// shapes and joints stay as they are. A chain lies on survey points: it stays, with everything behind it.
    void RotateElementsFrom(const CoordGeomType *element, const PntXYZ &from, const PntXYZ &to, double angle);
    /// Gives every element its start station and the alignment its length. Each of the named elements is turned to run
    /// on smoothly from the one before it, unless both are lines or one is a chain; nothing else moves. Returns what
    /// was turned, for the surveyor.
    struct Report {
        QString title;
        QString text;
    };
    std::optional<Report> RecomputeStationing(const std::vector<const CoordGeomType *> &toSmooth = {});

    // Profile and sections
    /// The designed profiles with the names by which they are chosen; a name that comes again gets a number.
    std::vector<std::pair<QString, ProfAlignQM *>> namedProfiles() const;
    /// The one that was chosen by name, else the first; null without a profile.
    ProfAlignQM *currentProfile() const;
    void setCurrentProfile(const QString &name) { m_profileName = name; }
    QString currentProfileName() const { return m_profileName; }

    CrossSectsQM *crossSects() const { return child<CrossSectsQM>(); }
    /// Made when there are none.
    CrossSectsQM &ensureCrossSects();
    CrossSectQM *FindCrossSection(double station) const;
    /// The labels of all section surfaces, each once.
    QStringList ListSectionSurfaces() const;

    // Map
    void CreateAlignmentSegment();
    /// Draws every element anew.
    void Rebuild(NDCModel &model);
    void ComputeGeometry(NDCModel &model) { Rebuild(model); }
    /// Marks the start and the end of every element with its station, in place of all such marks.
    void DrawStationLabels(NDCModel &model, bool clearsOnly = false) const;
    void getHUDInfo(QString &info) const override;

private:
    QString m_profileName;
};
