#pragma once

#include "randomdays.h"
#include "silentsurveyor.h"

#include <QTemporaryDir>

#include <deque>
#include <functional>
#include <map>
#include <random>

/// A point as the model expects it.
struct TruePoint {
    PntXYZ place = {};
    QString code = {};
    double latitude = undefined;
    bool hasStatistics = false;
};

/// The content that a project should have.
struct TrueState {
    std::map<QString, TruePoint> points;
    struct Setup {
        QString station;
        QString backsight; // empty if oriented by azimuth
        double azimuth = 0; // from north
        double circle = 0; // on face 1
        double height = 0;
        PntXYZ stationPlace = {}; // positions when the set-up was made
        PntXYZ backsightPlace = {};
    };
    std::optional<Setup> setup;
    /// Returns whether the set-up is still valid: the station has not moved, and the backsight lies in the same
    /// direction.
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

/// A project with a simple model of its content. Every action changes both.
struct TruthDay : TrueState {
    explicit TruthDay(unsigned seed) : random(seed) { }

    int pick(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    /// Returns one of a few names, so that names are taken, freed and taken again.
    QString anyName() { return QString::number(pick(9)); }
    /// Returns the name of a random stored point, or an empty text if there is none.
    QString storedName()
    {
        return points.empty() ? QString() : std::next(points.begin(), pick(int(points.size())))->first;
    }
    /// Returns a point at a new place, with any name and code.
    Pnt anyPoint();
    /// Stores the point in the project with these records, and in the model.
    void store(const PointToStore &point, const RawRecords &records, bool hasStatistics = false);
    /// Performs `step`, which changes this point, and records that it can be undone.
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
        TrueState before = {}; // returns if nothing else was recorded since
        qint64 begin = 0, end = 0; // the step's part of the raw data file
    };
    std::deque<Step> undoable; // newest first
    // The state before the last deletion, and the steps that could then be undone.
    std::pair<TrueState, std::deque<Step>> beforeDeletion;
};
