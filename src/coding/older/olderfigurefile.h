#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <vector>

/// One segment of a figure in the binary files of earlier versions.
struct OlderElement {
    enum Type { Line = 0, ArcAbout = 1, ArcThrough = 2, FivePoints = 3 };
    int type = Line;
    bool isLongWay = false;
    double station = 0; // station of the start
    std::array<QString, 5> names = {}; // of points; the second and fourth belong to FivePoints only
    std::array<qint32, 5> numbers = {};

    const QString &start() const { return names[0]; }
    const QString &middle() const { return names[2]; }
    const QString &end() const { return names[4]; }
};

struct OlderFigure {
    enum Type { Plain = 0, AlsoPlain = 3, Smooth = 5 }; // figures of other types are no line work
    int id = 0;
    int index = 0;
    int type = Plain;
    bool isClosed = false;
    QString name = {};
    double station = 0; // station of the start
    QString code = {};
    std::vector<OlderElement> elements = {};
};

struct OlderFigureFile {
    std::vector<OlderFigure> figures; // all but the deleted ones
    bool isIntact = false; // false if the file is damaged; `figures` then has those before the damage
};

/// Appends a figure to the bytes of a .qm2 file, with elements of the present size. Ignores a figure whose id is below
/// 1.
void binfig_appendFigure(QByteArray &file, const OlderFigure &figure);
/// Returns the bytes of a .qm2 file in the present format. A file that only fits the older element size is converted,
/// which drops its deleted figures. The file itself is never rewritten.
QByteArray binfig_setFile(QByteArrayView bytes);
/// Reads a .qm2 file with elements of either size.
OlderFigureFile binfig_read(QByteArrayView bytes);
/// Reads a .fig file. Some files of that name are really .qm2 files, and are read as such.
OlderFigureFile figfile_read(QByteArrayView bytes);
