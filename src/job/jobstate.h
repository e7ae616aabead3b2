#pragma once

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/stationstate.h"
#include "job/orientate.h"
#include "job/raw/rawfilestate.h"
#include "units/surveyutility.h"

#include <QDateTime>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

/// The total station in use, as the notes in the raw data file describe it. Its driver keeps this up to date.
struct InstrumentState {
    /// Who made a target. Files store these numbers.
    enum TargetKind { UserTarget = 0, Leica = 1, GeoMax = 2 };
    struct Target {
        int kind = UserTarget;
        QString name;
        double prismConstant = 0; // millimetres
    };
    bool isConnected = false;
    double prismOffset = undefined; // in millimetres, for the current sight
    bool prismOffsetApplied = true; // the program applies the offset, not the instrument
    bool constantInInstrument = false;
    std::optional<Target> target;
};

/// A point of the traverse being measured.
struct TraverseStation {
    enum Kind { StartBacksight, StartStation, Station };
    Pnt point = {};
    Kind kind = Station;
};

/// The part of the job's state that stands in the raw data file. A replay restores all of it.
struct RecordedState {
    CSurveyUtility units;
    CogoScale scale;
    bool curvature = false; // correct for earth curvature and refraction
    TscStat station;
    COrientate orientation;
    std::vector<TraverseStation> traverse;

    QString coordinateSystem;
    QString geoid;
    /// The shift between WGS 84 and the old datum of the coordinate system; nullopt if the records say nothing about
    /// it, as older ones do.
    std::optional<QString> datumShift;
    std::vector<structPntPairs> localizationPoints;
    GnssPosition position;
    QString lastPointName;
};

/// The part of the job's state that comes from the program and the instrument.
struct LiveState {
    QString projectName;
    QString programBanner; // name, version and date of the program
    bool timeStamp = false; // write a JB record before each point and observation
    bool separatePrecisions = true;
    std::function<QDateTime()> now = [] { return QDateTime::currentDateTime(); };
    InstrumentState instrument;
};

struct JobState : RecordedState, LiveState { };
