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

/// What the total station in use tells of itself; its driver keeps it up to date.
struct InstrumentState {
    struct Target {
        int kind = 0; // 0 of the surveyor, 1 and 2 built in
        QString name;
        double prismConstant = 0; // millimetres
    };
    bool isConnected = false;
    double prismOffset = undefined; // of the current sight, millimetres
    bool prismOffsetApplied = true; // by the program
    bool constantInInstrument = false;
    std::optional<Target> target;
};

/// A point of the traverse being measured.
struct TraverseStation {
    enum Kind { StartBacksight, StartStation, Station };
    Pnt point = {};
    Kind kind = Station;
};

/// What the raw data file tells of the job: a replay restores it whole.
struct RecordedState {
    CSurveyUtility units;
    CogoScale scale;
    bool curvature = false; // earth curvature and refraction are taken into account
    TscStat station;
    COrientate orientation;
    std::vector<TraverseStation> traverse;

    QString coordinateSystem;
    QString geoid;
    /// Between WGS 84 and the system's old datum; nothing where the records are older than its note.
    std::optional<QString> datumShift;
    std::vector<structPntPairs> localizationPoints;
    GnssPosition position;
    QString lastPointName;
};

/// What the program and the instrument tell of it meanwhile.
struct LiveState {
    QString projectName;
    QString programBanner; // name, version and date of the program
    bool timeStamp = false; // a JB record before each point and observation
    bool separatePrecisions = true;
    std::function<QDateTime()> now = [] { return QDateTime::currentDateTime(); };
    InstrumentState instrument;
};

struct JobState : RecordedState, LiveState { };
