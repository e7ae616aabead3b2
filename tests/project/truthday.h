#pragma once

#include "randomdays.h"
#include "silentsurveyor.h"

#include <QTemporaryDir>

#include <deque>
#include <functional>
#include <map>
#include <random>

/// A point as the surveyor believes it to be.
struct TruePoint {
    PntXYZ place = {};
    QString code = {};
    double latitude = undefined;
    bool hasStatistics = false;
};

/// What a project should hold.
struct TrueState {
    std::map<QString, TruePoint> points;
    struct Setup {
        QString station;
        QString backsight; // empty: by azimuth
        double azimuth = 0; // from north
        double circle = 0; // on face 1
        double height = 0;
        PntXYZ stationPlace = {}; // where they were when it was made
        PntXYZ backsightPlace = {};
    };
    std::optional<Setup> setup;
    /// The station is where it was, and the backsight in the same direction.
    bool holdsSetup() const
    {
        if (!setup || !isAtPlace(points.at(setup->station).place, setup->stationPlace))
            return false;
        if (setup->backsight.isEmpty())
            return true;
        const PntXYZ &station = setup->stationPlace, &now = points.at(setup->backsight).place;
        const auto azimuth = [&station](const PntXYZ &to) { return std::atan2(to.x - station.x, to.y - station.y); };
        const double turned = std::remainder(azimuth(now) - azimuth(setup->backsightPlace), 2 * M_PI);
        return std::abs(turned) * std::hypot(now.x - station.x, now.y - station.y) < 0.002;
    }
};

/// A project, and beside it a plain model of it. An action changes both.
struct TruthDay : TrueState {
    explicit TruthDay(unsigned seed) : random(seed) { }

    int pick(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    /// One of few, so that names are taken, freed and taken again.
    QString anyName() { return QString::number(pick(9)); }
    /// Empty while there is no point.
    QString storedName()
    {
        return points.empty() ? QString() : std::next(points.begin(), pick(int(points.size())))->first;
    }
    /// At a new place, with any name and code.
    Pnt anyPoint();
    /// Stores the point in the project with these records, and in the model.
    void store(const PointToStore &point, const RawRecords &records, bool hasStatistics = false);
    /// The step changes the point, and can be taken back.
    void take(const QString &name, const std::function<void()> &step);
    void remove(const QString &name);
    RawRecords records() { return project.rawFile().records(); }

    std::mt19937 random;
    QTemporaryDir folder;
    QString place = folder.filePath("Site");
    ProgramSettings settings;
    SilentSurveyor surveyor;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    double scale = 1;

    struct Step {
        QString name;
        bool isNew = false;
        TrueState before = {}; // returns while nothing else was recorded
        qint64 begin = 0, end = 0; // of its records
    };
    std::deque<Step> undoable; // newest first
    std::pair<TrueState, std::deque<Step>> beforeDeletion; // the last one
};
