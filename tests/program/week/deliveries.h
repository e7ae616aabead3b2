#pragma once

// Checks of what the office finds in the project's folder. No code of the program reads the files here.

#include "field.h"

namespace week {

struct TablePoint {
    PntXYZ place;
    QMap<QString, QString> fields;
};
using PointTable = std::map<QString, TablePoint>;

PointTable readPointTable(const Site &site);

void expectTruePoints(const Site &site, const FieldNotes &notes);
void expectSameTable(const PointTable &before, const PointTable &after);
void expectExportsAgree(const Site &site);
void expectPointsGoOut(const Site &site);
void removeExports(const Site &site);

} // namespace week
