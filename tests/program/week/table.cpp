// Compares the point table with the truth, and with itself before it was lost.
#include "deliveries.h"
#include "readers.h"

#include <gmock/gmock.h>

namespace week {

namespace {

std::vector<std::string> namesOf(const auto &points)
{
    std::vector<std::string> names;
    for (const auto &[name, point] : points)
        names.push_back(name.toStdString());
    return names;
}

/// Returns the fields that a rebuilt table must have, too. No record has the time at which a point was stored, and an
/// empty field means the default.
Row lastingFields(Row fields)
{
    const QString byCode = "1", typed = "6";
    fields.remove("TIMESTAMP");
    if (fields["DTMATTRIB"] == byCode)
        fields["DTMATTRIB"].clear();
    if (fields["ROLE"] == typed)
        fields["ROLE"].clear();
    return fields;
}

} // namespace

PointTable readPointTable(const Site &site)
{
    PointTable table;
    for (Row &row : readDbf(site.projectFile(".dbf"))) {
        const PntXYZ place{row.take("EAST").toDouble(), row.take("NORTH").toDouble(), row.take("ELEVATION").toDouble()};
        EXPECT_TRUE(table.try_emplace(row["NAME"], TablePoint{place, row}).second) << qPrintable(row["NAME"]);
    }
    return table;
}

void expectTruePoints(const Site &site, const FieldNotes &notes)
{
    const PointTable table = readPointTable(site);
    ASSERT_EQ(namesOf(table), namesOf(notes));
    for (const auto &[name, point] : table) {
        const Spot miss = site.spotOf(point.place) - notes.at(name).spot;
        EXPECT_LE(std::hypot(miss.length(), miss.up), Site::toleranceMetres)
            << qPrintable(name) << " is off by " << miss.east << ' ' << miss.north << ' ' << miss.up;
        EXPECT_EQ(point.fields["CODE"].toStdString(), notes.at(name).code.toStdString()) << qPrintable(name);
    }
}

void expectSameTable(const PointTable &before, const PointTable &after)
{
    ASSERT_EQ(namesOf(before), namesOf(after));
    for (const auto &[name, point] : before) {
        const TablePoint &rebuilt = after.at(name);
        EXPECT_TRUE(Pnt(rebuilt.place).IsNear(point.place, 0.0002)) << qPrintable(name);
        const Row was = lastingFields(point.fields), is = lastingFields(rebuilt.fields);
        for (const QString &field : point.fields.keys())
            EXPECT_EQ(is[field].toStdString(), was[field].toStdString()) << qPrintable(field + " of " + name);
    }
}

} // namespace week
