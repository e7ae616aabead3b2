#pragma once

#include "coordsys/projectposition.h"
#include "foundation/geometry/cogocalc.h"
#include "gnss/data/g2data.h"
#include "job/raw/rawfilestate.h"
#include "units/surveyutility.h"

/// What the GNSS module needs from the program around it: the open project, settings and sounds. Use it on the GUI
/// thread only.
class GnssHost {
public:
    virtual ~GnssHost() = default;

    // The open project
    /// Activates the project's coordinate system. If that fails, the surveyor is told why and can select another one.
    /// Returns whether a system is active.
    virtual bool ApplyProjectSystem() = 0;
    /// Returns nullptr if no coordinate system is active.
    virtual std::shared_ptr<const ProjectConverter> Converter() const = 0;
    virtual const LocalTransformation &Localization() const = 0;
    virtual const CSurveyUtility &Units() const = 0;
    virtual const CogoScale &Scale() const = 0; // from ground distances to grid distances
    virtual QString GetNextPointId() const = 0;
    virtual QString GetTopoDescription() const = 0;
    /// Call before relying on a position. Makes sure that a coordinate system is active and its datum shift is chosen,
    /// if necessary by asking the surveyor. Returns false if nothing measured there may be stored.
    virtual bool ConfirmPlace(double /*latitude*/, double /*longitude*/) { return true; }
    virtual void WriteLine(const QString &note) = 0; // into the raw data file

    // The program
    virtual void SaveSettings() = 0;
    virtual void PlaySoundEvent(int event) = 0;
};
