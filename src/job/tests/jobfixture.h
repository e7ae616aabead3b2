#pragma once

#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <map>

/// Points that a test knows, in place of a project.
struct KnownPoints : PointSource {
    std::map<QString, Pnt> points;
    std::optional<Pnt> pointRecord(const QString &name) const override
    {
        const auto found = points.find(name);
        return found == points.end() ? std::nullopt : std::optional<Pnt>(found->second);
    }
    Pnt &add(const QString &name, double east, double north, double elevation = undefined, const QString &code = {})
    {
        Pnt &point = points[name] = Pnt(east, north, elevation);
        point.name = name;
        point.code = code;
        return point;
    }
};

/// A job in metres with its raw data file in a folder of its own.
struct Job {
    Job()
    {
        state.projectName = QStringLiteral("Site");
        state.programBanner = QStringLiteral("Quillmark v 6.0.94 (2026-01-02)");
        state.now = [] { return QDateTime(QDate(2026, 3, 4), QTime(5, 6, 7)); };
        state.orientation.setPoints(&points);
        raw.failed = [](const Failure &failure) { ADD_FAILURE() << qPrintable(failure.text); };
        const auto failure = raw.OpenFile(path());
        EXPECT_FALSE(failure) << qPrintable(failure->text);
    }
    QString path() const { return folder.filePath(QStringLiteral("site.raw")); }
    QByteArray written() const
    {
        QFile file(path());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    }
    /// The state, points and damaged records that the file gives.
    ReplayResult replay(ReplayMode mode, PositionConverter *positions = nullptr)
    {
        ReplayResult result;
        const auto failure = raw.Replay(mode, result, positions);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
        return result;
    }

    QTemporaryDir folder;
    KnownPoints points;
    JobState state;
    CTDSRaw raw{state, points};
};

inline Pnt makePoint(
    const QString &name, double east, double north, double elevation = undefined, const QString &code = {})
{
    Pnt point(east, north, elevation);
    point.name = name;
    point.code = code;
    return point;
}
