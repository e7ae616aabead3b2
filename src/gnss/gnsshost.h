#pragma once

#include "coordsys/projectposition.h"
#include "foundation/geometry/cogocalc.h"
#include "gnss/data/g2data.h"
#include "units/surveyutility.h"

/// A measured point on its way into the project.
struct GnssPoint {
    /// A shot from the occupied place to the point itself; lengths in the project's unit.
    struct Offset {
        double azimuth = 0;
        double zenith = 90;
        double slopeDistance = 0;
    };
    Pnt record; // name, description, and the place in the project's unit
    G2DataPosGeod geodetic; // of the point itself
    G2DataStatistics statistics; // their position is the occupied one
    double antennaHeight = 0; // up to the phase centre, metres
    double measuredAntennaHeight = 0; // metres
    std::optional<Offset> offset;
    QStringList toleranceNotes; // to be written before the point, when they changed
    bool replaces = false; // takes the place of a point with the same name
    bool isStaked = false;
};

/// What GNSS needs of the program around it: the open project and the surveyor. All on the window's thread.
class GnssHost {
public:
    virtual ~GnssHost() = default;

    // The open project
    /// Puts its coordinate system in force and tells the surveyor when that is not possible.
    virtual bool ApplyProjectSystem() = 0;
    virtual std::shared_ptr<const ProjectConverter> Converter() const = 0; // null: no system in force
    virtual const TscStat::Localization &Localization() const = 0;
    virtual const CSurveyUtility &Units() const = 0;
    virtual const CogoScale &Scale() const = 0; // from lengths on the ground to those of coordinates
    virtual QString GetNextPointId() const = 0;
    virtual QString GetTopoDescription() const = 0;
    /// Stores point and raw records as one step, draws the figure it belongs to, and moves on to the next point id.
    [[nodiscard]] virtual std::optional<Failure> StorePoint(const GnssPoint &point) = 0;
    virtual void WriteLine(const QString &note) = 0; // into the raw data file

    // The program
    virtual void SaveSettings() = 0;
    virtual void PlaySoundEvent(int event) = 0;
};
