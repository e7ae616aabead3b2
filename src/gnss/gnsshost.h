#pragma once

#include "coordsys/projectposition.h"
#include "foundation/geometry/cogocalc.h"
#include "gnss/data/g2data.h"
#include "job/raw/rawfilestate.h"
#include "units/surveyutility.h"

/// What GNSS needs of the program around it: the open project and the surveyor. All on the window's thread.
class GnssHost {
public:
    virtual ~GnssHost() = default;

    // The open project
    /// Puts its coordinate system in force and tells the surveyor when that is not possible.
    virtual bool ApplyProjectSystem() = 0;
    /// Null: no system in force, or only the surveyor knows yet which datum shift holds here.
    virtual std::shared_ptr<const ProjectConverter> Converter() const = 0;
    virtual const LocalTransformation &Localization() const = 0;
    virtual const CSurveyUtility &Units() const = 0;
    virtual const CogoScale &Scale() const = 0; // from lengths on the ground to those of coordinates
    virtual QString GetNextPointId() const = 0;
    virtual QString GetTopoDescription() const = 0;
    /// Before a position is relied on. False: nothing measured there may be stored.
    virtual bool ConfirmPlace(double /*latitude*/, double /*longitude*/) { return true; }
    virtual void WriteLine(const QString &note) = 0; // into the raw data file

    // The program
    virtual void SaveSettings() = 0;
    virtual void PlaySoundEvent(int event) = 0;
};
