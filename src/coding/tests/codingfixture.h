#pragma once

#include "coding/edfcfdoc.h"
#include "coding/figures.h"
#include "drawing/ndcmodel.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/tests/answers.h"

#include <QFileInfo>
#include <QTemporaryDir>

#include <gtest/gtest.h>

/// Points, codes and figures in a temporary folder, without a project around them.
struct Coding {
    Coding()
    {
        auto set = std::make_unique<CgPointsQM>();
        EXPECT_FALSE(set->OpenPointTable(folder.filePath("p.dbf")));
        EXPECT_FALSE(set->LoadPoints());
        points.Attach(std::move(set), folder.path() + '/');
        EXPECT_FALSE(points.raw().OpenFile(folder.filePath("p.raw")));
        QFile list(folder.filePath("p_automap.csv"));
        EXPECT_TRUE(list.open(QIODevice::WriteOnly));
        list.write("KEY,DESC TEXT\nKERB,Kerb stone,,,,,,,,,,1,ROAD,,3,,1\nCURVE,,,,,,,,,,,1,,,,,0\nTREE,Oak\n");
        list.close();
        EXPECT_FALSE(codes.OnOpenDocument(list.fileName()));
        EXPECT_FALSE(figures.Open(table(), figuresKey));
        points.setListener(&figures);
    }
    QString table() const { return folder.filePath("p_figures.dbf"); }

    Pnt put(const QString &name, double east, double north, double up = undefined, LineJoin line = {})
    {
        Pnt point(east, north, up);
        point.name = name;
        const auto failure = points.AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::correction(), .replace = true, .line = line});
        EXPECT_FALSE(failure) << qPrintable(failure->text);
        return *points.pointRecord(name);
    }
    /// Draws a figure that is given as text. "A-B-C~D" runs straight from A over B to C, then in a curve to D. "A-(M-E"
    /// is an arc through M; "A-<M-E" and "A->M-E" are arcs about M, the short and the long way round. Points that do
    /// not exist yet are created in a row.
    const figure_rec *draw(const QString &chain, const QString &code = "KERB")
    {
        const figure_rec *figure = nullptr;
        int command = DrawLine;
        bool isLongWay = false;
        QString name;
        for (const QChar c : chain + '-') {
            if (c == '(' || c == '<' || c == '>') {
                command = c == '(' ? DrawArcThrough : DrawArcAbout;
                isLongWay = c == '>';
            } else if (c != '-' && c != '~') {
                name += c;
            } else {
                if (!points.PointExists(name))
                    put(name, 10.0 * points.GetCount(), 0);
                figure = figures.AddPointToFigure(
                    *points.pointRecord(name), command, &codes.featureOf(code), figure, isLongWay);
                command = c == '~' ? DrawSpline : DrawLine;
                name.clear();
            }
        }
        return figure;
    }
    static QString written(const figure_rec &figure)
    {
        QString text = figure.code + ':' + QString::number(figure.index) + ' ';
        for (const PathVertex &vertex : figure.vertices) {
            EXPECT_NE(vertex.id, 0u);
            if (&vertex != &figure.vertices.front())
                text += vertex.kind == SplineCurve ? '~' : '-';
            text += vertex.kind == ArcThrough ? "(" : vertex.kind == ShortArc ? "<" : vertex.kind == LongArc ? ">" : "";
            text += vertex.point.name;
        }
        return text;
    }
    QStringList drawn();

    QTemporaryDir folder;
    Answers answers;
    JobState job;
    CSvPnts points{job, answers};
    NDCModel model;
    scene::Key figuresKey = model.scene().segment(model.ModelKey(), "figures");
    CEdFcfDoc codes{model};
    CFigures figures{points, job, codes, model, answers};
};

/// Returns all figures as text, sorted by id, and checks that a second reader of their table finds the same. `table` is
/// the path without its ending.
inline QStringList linesOf(const CFigures &figures, const QString &table, CSvPnts &points, JobState &job,
    CEdFcfDoc &codes, NDCModel &model, JobQuestions &questions)
{
    const auto list = [](const CFigures &figures) {
        std::map<int, QString> texts;
        for (const auto &figure : figures.figures())
            texts[figure->id] = Coding::written(*figure);
        QStringList result;
        for (const auto &[id, text] : texts)
            result << text;
        return result;
    };
    const QStringList here = list(figures);
    // The table is locked while it is open, but the file is complete, so a copy of it is read.
    const QString copy = QFileInfo(table).path() + "/copy.";
    for (const char *ending : {"dbf", "cpg"}) {
        QFile::remove(copy + ending);
        QFile::copy(table + '.' + ending, copy + ending);
    }
    CFigures other(points, job, codes, model, questions);
    const auto failure = other.Open(copy + "dbf", 0);
    EXPECT_FALSE(failure) << qPrintable(failure->text);
    EXPECT_EQ(list(other), here);
    return here;
}

inline QStringList Coding::drawn()
{
    return linesOf(figures, folder.filePath("p_figures"), points, job, codes, model, answers);
}
