#pragma once

#include "job/jobstate.h"
#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

/// The points of a project without the project: table and raw data file in a folder of their own.
struct PointProject : JobQuestions {
    PointProject()
    {
        auto set = std::make_unique<CgPointsQM>();
        const auto problem = set->OpenPointTable(folder.filePath("site.dbf"));
        EXPECT_FALSE(problem) << qPrintable(problem->text);
        points.Attach(std::move(set), folder.path() + '/');
        const auto failure = points.raw().OpenFile(folder.filePath("site.raw"));
        EXPECT_FALSE(failure) << qPrintable(failure->text);
    }
    bool confirmAction(const QString &, const QString &, Answers) override { return true; }
    void tell(const QString &, const QString &text) override { told << text; }

    void add(const QString &name, double east, double north, double elevation = undefined, const QString &code = {},
        const QString &note = {})
    {
        Pnt record(east, north, elevation);
        record.name = name;
        record.code = code;
        record.note = note;
        const auto failure = points.AddOrReplacePoint({.record = record, .origin = PointOrigin::typed()});
        EXPECT_FALSE(failure) << qPrintable(failure->text);
    }
    QString write(const QString &name, const QByteArray &bytes) const
    {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return file.fileName();
    }
    QByteArray read(const QString &name) const
    {
        QFile file(folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    QTemporaryDir folder;
    QStringList told;
    JobState job;
    CSvPnts points{job, *this};
    NextPointId nextName{points};
};
