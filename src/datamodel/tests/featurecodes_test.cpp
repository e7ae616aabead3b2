#include "datamodel/tables/featurecodes.h"
#include "datamodel/tables/figuretable.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class FeatureCodesTest : public testing::Test {
protected:
    QString file(const QByteArray &content)
    {
        QFile file(folder.filePath("codes.fcf"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
        return file.fileName();
    }
    QTemporaryDir folder;
    FeatureLibrary library;
};

const QByteArray sixLines
    = "1 FENCE\r\nA fence of more than seventeen letters\r\nA 1.0 1 2 0.0 0.5\r\nB 0.5 3 7 S T\r\n"
      "y WALLS 5 1 L\r\nC 1.0 1 2 E F 1.0 2.0 3.5\r\n";

} // namespace

TEST_F(FeatureCodesTest, ReadsBothVersionsOfTheFile)
{
    const struct {
        const char *name;
        QByteArray content;
        int count; // -1 if the file is refused
    } rows[] = {
        {"version 2", "FCF Version 2.0\r\n" + sixLines + "end text\r\n" + sixLines + "\r\n", 2},
        {"version 2, cut off behind the sixth line", "FCF Version 2.0\n" + sixLines, 1},
        {"version 1", "FCF Version 1.0\r\n" + sixLines + sixLines + "EOF\r\n", 2},
        {"without a version", sixLines + "eof", 1},
        {"version 1 without its end", sixLines, -1},
        {"half a feature", "FCF Version 2.0\r\n" + sixLines.left(80), -1},
        {"a word where a number belongs", "FCF Version 2.0\r\n" + QByteArray(sixLines).replace("0.5 3 7", "x 3 7"), -1},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const int before = library.fcf_numFeats();
        EXPECT_EQ(library.fcf_load(file(row.content)).has_value(), row.count < 0);
        EXPECT_EQ(library.fcf_numFeats(), row.count < 0 ? before : row.count) << "a bad file leaves the old library";
        const FEATURE_CONTROL *feature = library.fcf_getFirstFeat();
        ASSERT_TRUE(feature);
        EXPECT_EQ(feature->code, "FENCE");
        EXPECT_EQ(feature->description, "A fence of more than seventeen letters");
        EXPECT_EQ(feature->symbolNumber, 7);
        EXPECT_EQ(feature->lineLayer, "WALLS");
        EXPECT_EQ(feature->values[2], 3.5f);
        EXPECT_TRUE(feature->isConnected());
        EXPECT_TRUE(feature->showLabels);
    }
}

TEST_F(FeatureCodesTest, WritesWhatItReads)
{
    FEATURE_CONTROL *first = library.fcf_insertFeat(nullptr);
    FEATURE_CONTROL *tree = library.fcf_insertFeat(first);
    tree->code = "Bäume";
    tree->description = "Bäume, grün";
    tree->symbolText = "TREE";
    tree->lineLayer = "TWO WORDS";
    tree->zoneNumber = 4;
    tree->showLabels = false;
    tree->closingText = "the end";
    ASSERT_FALSE(library.fcf_writefcf(folder.filePath("new.fcf")));
    FeatureLibrary again;
    const auto failure = again.fcf_load(folder.filePath("new.fcf"));
    ASSERT_FALSE(failure) << failure->text.toStdString();
    ASSERT_EQ(again.fcf_numFeats(), 2);
    EXPECT_EQ(again.fcf_getFirstFeat()->code, "NEW");
    EXPECT_EQ(again.fcf_getFirstFeat()->firstText, "") << "an empty text keeps its place";
    const FEATURE_CONTROL *read = again.fcf_findFeat("bÄUME");
    EXPECT_EQ(read->description, "Bäume, grün");
    EXPECT_EQ(read->symbolText, "TREE");
    EXPECT_EQ(read->symbolSize, 0.5f);
    EXPECT_EQ(read->lineLayer, "TWO_WORDS");
    EXPECT_EQ(read->zoneNumber, 4);
    EXPECT_FALSE(read->showLabels);
    EXPECT_EQ(read->closingText, "the end");
}

TEST_F(FeatureCodesTest, FindsInsertsAndDeletes)
{
    EXPECT_FALSE(library.fcf_findFeat("x"));
    EXPECT_TRUE(library.fcf_writefcf(folder.filePath("none.fcf")));
    FEATURE_CONTROL *first = library.fcf_insertFeat(nullptr);
    first->code = "DEFAULT";
    first->lineColour = 3;
    FEATURE_CONTROL *second = library.fcf_insertFeat(first);
    EXPECT_EQ(second->lineColour, 3);
    EXPECT_EQ(second->code, "NEW");
    EXPECT_EQ(library.fcf_findFeat("unknown"), first);
    EXPECT_EQ(library.fcf_findFeatNotDefault("unknown"), nullptr);
    EXPECT_EQ(library.fcf_findFeatNotDefault(""), first);
    EXPECT_EQ(library.fcf_delFeat(second), first);
    EXPECT_EQ(library.fcf_delFeat(first), nullptr);
    EXPECT_EQ(library.fcf_numFeats(), 0);
}

TEST_F(FeatureCodesTest, FiguresComeBackInTheirOrder)
{
    const QString path = folder.filePath("job_figures.dbf");
    FEATURE_CONTROL fence;
    fence.code = "FENCE";
    const linear_info ten{.number = 10, .group = 1, .type = 2, .feature = &fence, .name = "North fence", .status = 1};
    linear_info two;
    two.number = 2;
    const auto vertex = [](const linear_info &figure, int number, const char *point, int kind = 0) {
        segment_pnt vertex{.figure = &figure, .point = {}, .kind = kind, .number = number};
        vertex.point.name = point;
        return vertex;
    };
    FigureDB table;
    ASSERT_FALSE(table.DBCreate(path));
    for (const segment_pnt &added : {vertex(ten, 11, "P1"), vertex(ten, 2, "P2", 3), vertex(two, 1, "P1")})
        ASSERT_FALSE(table.AddSegment(added));
    EXPECT_FALSE(table.UpdateSegment(vertex(two, 2, "P3"))) << "appends what is not there yet";
    EXPECT_FALSE(table.UpdateSegment(vertex(two, 1, "P4")));
    EXPECT_FALSE(table.DeleteSegment(vertex(ten, 11, "")));
    EXPECT_TRUE(table.DeleteSegment(vertex(ten, 11, "")));
    EXPECT_TRUE(table.AddSegment(vertex(ten, 3, "a name of more than thirty-two letters"))) << "a failure is reported";

    ASSERT_FALSE(table.DBOpen(path));
    EXPECT_EQ(table.RecCount(), 3);
    QStringList order;
    for (bool isThere = table.RecFirst(); isThere; isThere = table.RecNext()) {
        const SegmentRec read = table.RecGet();
        order << QString("%1.%2 %3").arg(read.figure).arg(read.number).arg(read.point);
    }
    EXPECT_EQ(order, QStringList({"2.1 P4", "2.2 P3", "10.2 P2"}));
    ASSERT_TRUE(table.RecFind(10, 2));
    const SegmentRec read = table.RecGet();
    EXPECT_EQ(read.code, "FENCE");
    EXPECT_EQ(read.name, "North fence");
    EXPECT_EQ(read.kind, 3);
    EXPECT_EQ(read.status, 1);
    EXPECT_FALSE(table.RecFind(10, 3));
}
