#include "foundation/pointnames.h"
#include "foundation/portabletext.h"

#include <gtest/gtest.h>

TEST(PortableText, Numbers)
{
    EXPECT_EQ(tatoi(u" -12abc"), -12);
    EXPECT_EQ(tatoi(u"x"), 0);
    EXPECT_EQ(tatof(u" +1.5e2 m"), 150);
    EXPECT_EQ(tatof(u"nan"), 0);
    const struct {
        const char *text;
        bool isInteger;
    } rows[]
        = {{" -12 ", true}, {"12.", true}, {"-", true}, {"1e3", false}, {"1.5", false}, {".", false}, {" ", false}};
    for (const auto &row : rows)
        EXPECT_EQ(str_isIntStr(row.text), row.isInteger) << row.text;
}

TEST(PortableText, Paths)
{
    const struct {
        const char *path, *folder, *name, *extension;
    } rows[] = {
        {"\\My Documents\\job.raw", "\\My Documents\\", "job", ".raw"},
        {"a.b\\c", "a.b\\", "c", ""},
        {"/home/me/job.v2.dbf", "/home/me/", "job.v2", ".dbf"},
        {"job", "", "job", ""},
        {".ini", "", "", ".ini"},
    };
    for (const auto &row : rows) {
        const PathParts parts = wce_splitPath(row.path);
        EXPECT_EQ(parts.folder, row.folder) << row.path;
        EXPECT_EQ(parts.name, row.name) << row.path;
        EXPECT_EQ(parts.extension, row.extension) << row.path;
        EXPECT_EQ(wce_makePath(parts.folder, parts.name, parts.extension), row.path);
    }
    EXPECT_EQ(wce_makePath("/tmp", "job", "raw"), "/tmp/job.raw");
}

TEST(PortableText, Descriptions)
{
    const struct {
        const char *text, *code;
        int number;
        const char *rest;
    } rows[] = {
        {"FENCE~2:north side", "FENCE", 2, "north side"},
        {"TREE", "", 0, "TREE"},
        {":x", "", 0, ":x"},
        {"ABC~:x", "ABC", 0, "x"},
        {"~3:x:y", "", 3, "x:y"},
    };
    for (const auto &row : rows) {
        const DescriptionParts parts = fcode_brkDesc(row.text);
        EXPECT_EQ(parts.code, row.code) << row.text;
        EXPECT_EQ(parts.number, row.number) << row.text;
        EXPECT_EQ(parts.rest, row.rest) << row.text;
    }
}

TEST(PointNames, NextName)
{
    const CPntNames names;
    const struct {
        const char *name, *next;
    } rows[] = {
        {"PT", "PT1"},
        {"PT14", "PT15"},
        {"PT007", "PT8"},
        {"PT009", "PT10"},
        {"99", "100"},
        {"", "1"},
        {"1234500009", "1234500010"},
        {"A9999999999", "A10000000000"},
    };
    for (const auto &row : rows) {
        QString name = row.name;
        EXPECT_TRUE(names.IncrementName(name)) << row.name;
        EXPECT_EQ(name, row.next);
    }
    // The next name has 33 characters. Cut to 32, it would be a name that exists.
    QString longest = QString(31, 'A') + '9';
    EXPECT_FALSE(names.IncrementName(longest));
    EXPECT_EQ(longest, QString(31, 'A') + '9');
}

TEST(PointNames, OrderAndRange)
{
    const CPntNames names;
    EXPECT_EQ(names.CompareNames("9", "10"), -1);
    EXPECT_EQ(names.CompareNames("B", "A"), 1);
    EXPECT_EQ(names.CompareNames("A1", "A1"), 0);
    EXPECT_TRUE(names.IsNameInRange("15", "20", "10"));
    EXPECT_TRUE(names.IsNameInRange("10", "10", "10"));
    EXPECT_FALSE(names.IsNameInRange("11", "10", "10"));
    const struct {
        const char *first, *last;
        QStringList inside, outside;
    } rows[]
        = {{"1", "1000", {"2", "999", "12A"}, {"C1", "TOP", "A"}}, {"P1", "P200", {"P2", "P10"}, {"101", "N5", "PA"}},
            {"PT", "PT9", {"PT1"}, {"12", "PTA"}}, {"A", "D", {"B"}, {"1", "E"}}, {"12A", "14A", {"13A"}, {"15A"}},
            {"A01", "J08", {"A02", "B01", "J07"}, {"J09", "E5"}}, {"100", "200", {"150"}, {"10A", "19Z", "1A"}},
            {"P100", "P200", {"P150"}, {"P10A", "P19Z"}}};
    for (const auto &row : rows) {
        for (const QString &name : row.inside)
            EXPECT_TRUE(names.IsNameInRange(name, row.first, row.last)) << row.first << ' ' << qPrintable(name);
        for (const QString &name : row.outside)
            EXPECT_FALSE(names.IsNameInRange(name, row.first, row.last)) << row.first << ' ' << qPrintable(name);
    }
}
