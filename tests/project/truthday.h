#pragma once

#include "randomdays.h"
#include "silentsurveyor.h"

#include <QTemporaryDir>

#include <deque>
#include <map>
#include <random>

/// A point as the surveyor believes it to be.
struct TruePoint {
    PntXYZ place = {};
    QString code = {};
    double latitude = undefined;
    bool hasStatistics = false;
};

/// A project, and beside it a plain model of what it should hold. An action changes both.
struct TruthDay {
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
    void remove(const QString &name);
    RawRecords records() { return project.rawFile().records(); }

    std::mt19937 random;
    QTemporaryDir folder;
    QString place = folder.filePath("Site");
    ProgramSettings settings;
    SilentSurveyor surveyor;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    double scale = 1;

    std::map<QString, TruePoint> points;
    std::pair<QString, TruePoint> deleted; // last
    struct Stored {
        QString name;
        std::optional<TruePoint> before = std::nullopt; // returns while nothing else was recorded
        qint64 begin = 0, end = 0; // of its records
    };
    std::deque<Stored> undoable; // newest first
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
    bool holdsSetup() const
    {
        const auto isAt = [this](const QString &name, const PntXYZ &place) {
            return name.isEmpty() || (points.at(name).place.x == place.x && points.at(name).place.y == place.y);
        };
        return setup && isAt(setup->station, setup->stationPlace) && isAt(setup->backsight, setup->backsightPlace)
            && points.at(setup->station).place.z == setup->stationPlace.z;
    }
};
