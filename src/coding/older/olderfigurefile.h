#pragma once

#include <QByteArrayView>
#include <QString>

#include <vector>

/// One segment of a figure in the binary files of earlier versions.
struct OlderElement {
    enum Type { Line = 0, ArcAbout = 1, ArcThrough = 2, FivePoints = 3 };
    int type = Line;
    bool isLongWay = false;
    QString start = {}; // names of points
    QString middle = {};
    QString end = {};
};

struct OlderFigure {
    enum Type { Plain = 0, AlsoPlain = 3, Smooth = 5 }; // the others are no line work
    int id = 0;
    int index = 0;
    int type = Plain;
    bool isClosed = false;
    QString name = {};
    QString code = {};
    std::vector<OlderElement> elements = {};
};

struct OlderFigureFile {
    std::vector<OlderFigure> figures; // without the deleted ones
    bool isSound = false; // else the figures are those before the damage
};

/// A .qm2 file, with elements of either size.
OlderFigureFile binfig_read(QByteArrayView bytes);
/// A .fig file. Some files of that name are .qm2 files, and are read as such.
OlderFigureFile figfile_read(QByteArrayView bytes);
