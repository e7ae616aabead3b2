#include "exchange/points/coordinatefile.h"

#include "job/tests/pointproject.h"

using enum PointLine;

namespace {

struct CoordinateFiles : testing::Test {
    QTemporaryDir folder;
    CoordinateFile file;

    std::optional<Failure> open(const QByteArray &bytes)
    {
        QFile written(folder.filePath("points.csv"));
        EXPECT_TRUE(written.open(QIODevice::WriteOnly));
        written.write(bytes);
        written.close();
        return file.open(written.fileName());
    }
    std::vector<CoordinateLine> lines(CoordinateLayout layout)
    {
        std::vector<CoordinateLine> all;
        file.begin(layout);
        for (CoordinateLine line; file.next(line);)
            all.push_back(line);
        return all;
    }
    CoordinateLine only(const QByteArray &line, CoordinateLayout layout = {})
    {
        EXPECT_FALSE(open(line));
        const auto read = lines(layout);
        EXPECT_EQ(read.size(), 1u);
        return read.empty() ? CoordinateLine() : read.front();
    }
};

} // namespace

TEST_F(CoordinateFiles, EveryLengthIsConverted)
{
    const CoordinateLine feet
        = only("P1,1000,2000,30,A,,51.5,-115.5,40,0.1,0.2,0.3", {.line = Long, .lengthFactor = 0.3048});
    EXPECT_DOUBLE_EQ(feet.point.y, 304.8);
    EXPECT_DOUBLE_EQ(feet.point.x, 609.6);
    EXPECT_DOUBLE_EQ(feet.point.z, 9.144);
    EXPECT_DOUBLE_EQ(feet.position.height, 12.192);
    EXPECT_DOUBLE_EQ(feet.position.verticalDeviation, 0.09144);
    EXPECT_EQ(feet.position.latitude, 51.5);
    EXPECT_FALSE(isDefined(only("P1,1,2,-99999999.000,A", {.lengthFactor = 0.3048}).point.z));
}

TEST_F(CoordinateFiles, ReadOnePointALine)
{
    const struct {
        const char *what;
        const char *line;
        PointLine format;
        char separator;
        const char *name;
        double north, east, up;
        const char *code, *note;
    } rows[] = {
        {"plain", "P1,5,6,7.25,TREE", Short, ',', "P1", 5, 6, 7.25, "TREE", ""},
        {"no elevation, then a code", "P3,5,6,TREE", Short, ',', "P3", 5, 6, undefined, "TREE", ""},
        {"empty elevation, code of digits", "P3,5,6,,101", Short, ',', "P3", 5, 6, undefined, "101", ""},
        {"a point for a missing elevation", "P3,5,6,.,101", Short, ',', "P3", 5, 6, undefined, "101", ""},
        {"a dash for a missing elevation", "P3,5,6,-,101", Short, ',', "P3", 5, 6, undefined, "101", ""},
        {"the number that files have for a missing one", "P3,5,6,-99999999.000,A", Short, ',', "P3", 5, 6, undefined,
            "A", ""},
        {"code, number and note", "P2,5,6,7,TREE~2:oak, 30cm", Short, ',', "P2", 5, 6, 7, "TREE", "oak, 30cm"},
        {"blanks, with a note of several words", "P2 5 6 7 TREE:oak 30cm", Short, ' ', "P2", 5, 6, 7, "TREE",
            "oak 30cm"},
        {"several blanks and tabs", "P2 \t 5   6\t7", Short, ' ', "P2", 5, 6, 7, "", ""},
        {"two fields", "P4,5,6", Short, ',', "P4", 5, 6, undefined, "", ""},
        {"long", "P1,5,6,7,TREE,oak,,,,,,", Long, ',', "P1", 5, 6, 7, "TREE", "oak"},
        {"long, empty fields are missing", "P1,5,6,,,,,,,,,", Long, ',', "P1", 5, 6, undefined, "", ""},
        {"long, no coordinate", "P1,.,6,7,TREE", Long, ',', "P1", undefined, 6, 7, "TREE", ""},
        {"quotes of a spreadsheet", "\"P,1\",5,6,7,TREE,\"oak, \"\"old\"\"\"", Long, ',', "P,1", 5, 6, 7, "TREE",
            "oak, \"old\""},
        {"quotes around a name with a blank", "\"MON 12\" 5 6 7 A", Short, ' ', "MON 12", 5, 6, 7, "A", ""},
        {"empty columns of a spreadsheet", "P1,5,6,7,TREE, ,", Short, ',', "P1", 5, 6, 7, "TREE", ""},
        {"only empty columns", "P1,5,6,,,,", Short, ',', "P1", 5, 6, undefined, "", ""},
        {"columns after a code in quotes", "P1,5,6,7,\"TREE\",\"big oak\",", Short, ',', "P1", 5, 6, 7, "TREE,big oak",
            ""},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        const CoordinateLine line = only(row.line, {row.format, false, row.separator, true});
        EXPECT_EQ(line.problem, "");
        EXPECT_EQ(line.point.name, row.name);
        EXPECT_TRUE(line.point.IsNearXYZ(row.east, row.north, row.up, 1e-9))
            << line.point.x << ' ' << line.point.y << ' ' << line.point.z;
        EXPECT_EQ(line.point.code, row.code);
        EXPECT_EQ(line.point.note, row.note);
    }
    EXPECT_EQ(only("P1,5,6", {Short, false, ',', false}).point.x, 5);
    const CoordinateLine measured = only("G1,5,6,7,A,n,48.5,-11.25,520.1,0.01,0.02,0.03", {Long, false, ',', true});
    EXPECT_TRUE(measured.hasPosition());
    EXPECT_EQ(measured.position.longitude, -11.25);
    EXPECT_EQ(measured.position.verticalDeviation, 0.03);
}

TEST_F(CoordinateFiles, SayWhyALineIsNoPoint)
{
    for (const char *line :
        {"P1,5", "P1", "P1,five,6,7", "P1,,6,7", "P1,5 000,6,7", "P1,1-2,6", "P1,1e5,6", "P1,5,200000000,7"}) {
        SCOPED_TRACE(line);
        EXPECT_NE(only(line).problem, "");
    }
    // Such as a list whose second column is the code. Empty coordinates are allowed, as the line may have a position.
    for (const char *line : {"P1,none,6,7,TREE", "1,TREE,5000,103000,50", "P1,\"5,010.000\",6,7,TREE"})
        EXPECT_NE(only(line, {.line = Long}).problem, "") << line;
    // Ten million columns are one line that is too long, not many points.
    EXPECT_NE(only(QByteArray("1,").repeated(10000000)).problem, "");
}

TEST_F(CoordinateFiles, UnderstandLineEndsAndLetters)
{
    ASSERT_FALSE(open("Name,N,E\r\n1,5,6,7,A\n\n2,5,6,7,B\r3,5,6,7,C\r\n\r\n4,5,6,7,D"));
    const auto read = lines({Short, true});
    ASSERT_EQ(read.size(), 4u);
    EXPECT_EQ(read[3].point.code, "D");
    EXPECT_EQ(read[0].number, 2);
    EXPECT_EQ(read[1].number, 4);

    const QString word = QString::fromUtf8("Gebäude");
    const QString wide = "1,5,6,7," + word;
    const QByteArray utf16
        = QByteArray("\xFF\xFE") + QByteArray(reinterpret_cast<const char *>(wide.utf16()), wide.size() * 2);
    for (const QByteArray &bytes : {"1,5,6,7," + word.toUtf8(),
             "\xEF\xBB\xBF"
             "1,5,6,7,"
                 + word.toUtf8(),
             "1,5,6,7," + word.toLatin1(), utf16}) {
        const CoordinateLine line = only(bytes);
        EXPECT_EQ(line.point.name, "1");
        EXPECT_EQ(line.point.code, word);
    }
    EXPECT_EQ(only("A\u0308rger,5,6").point.name, "Ärger") << "the accent may be a letter of its own";
}

TEST_F(CoordinateFiles, ShowTheFirstTextThatIsTakenForWestern)
{
    for (const auto &[bytes, text] : {std::pair("1,5,6,7,A\r\n2,5,6,7,s\xB3up wood\r\n3,5,6,7,\xB3\r\n", "s³up"),
             {"1;5,5;6;7;\"s\xB3up\"", "s³up"}, {"s\xB3up 5 6 7 A", "s³up"}, {"1,5,6,7,słup", ""}, {"1,5,6,7,A", ""}}) {
        ASSERT_FALSE(open(bytes));
        EXPECT_EQ(file.firstWesternText(), text);
    }
}

TEST_F(CoordinateFiles, RefuseWhatIsNoListOfPoints)
{
    const struct {
        const char *what;
        QByteArray bytes;
        const char *line; // the number that the message must contain
    } rows[] = {
        {"picture", QByteArray("\xFF\xD8\xFF\xE0\x00\x10JFIF\x00\x01", 12), "1"},
        {"Cyrillic", "1,5,6,7,A\n2,5,6,7,\xC7\xE4\xE0\xED\xE8\xE5\n", "2"},
        {"decimal commas between blanks", "A\n1 5,25 6,5 7\n", "2"},
        {"nothing", "", ""},
        {"only blanks", " \n", ""},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        const auto failure = open(row.bytes);
        ASSERT_TRUE(failure);
        EXPECT_TRUE(failure->text.contains(row.line)) << qPrintable(failure->text);
        EXPECT_FALSE(file.isOpen());
    }
    EXPECT_TRUE(file.open(folder.filePath("missing.csv")));
    EXPECT_TRUE(file.open(folder.path()));
}

TEST_F(CoordinateFiles, KeepTheFieldsBetweenSingleTabs)
{
    ASSERT_FALSE(open("Name\tN\tE\tZ\tCode\nMON 12\t5\t6\t\t101\n2\t5\t6\t7\tKERB low\t\n"));
    const auto read = lines(file.likelyLayout());
    ASSERT_EQ(read.size(), 2u);
    EXPECT_EQ(read[0].point.name, "MON 12");
    EXPECT_TRUE(read[0].point.IsNearXYZ(6, 5, undefined, 1e-9));
    EXPECT_EQ(read[0].point.code, "101");
    EXPECT_EQ(read[1].point.z, 7);
    EXPECT_EQ(read[1].point.code, "KERB low");
}

TEST_F(CoordinateFiles, HaveDecimalCommasBetweenSemicolonsAndTabs)
{
    for (const char separator : {';', '\t'}) {
        SCOPED_TRACE(separator);
        ASSERT_FALSE(open(QByteArray("Nom;X;Y;Z;Code\r\n"
                                     "1;-5,25;6,5;7,125;OAK, old 12\"\r\n"
                                     "\"A;2\";5;6;;FENCE\r\n"
                                     "3;1.234,50;6,5;7,1;OAK")
                              .replace(';', separator)));
        const auto read = lines(file.likelyLayout());
        ASSERT_EQ(read.size(), 3u);
        EXPECT_TRUE(read[0].point.IsNearXYZ(6.5, -5.25, 7.125, 1e-9));
        EXPECT_EQ(read[0].point.code, "OAK, old 12\"");
        EXPECT_EQ(read[1].point.name, QString("A%1").arg(QChar(separator)) + '2');
        EXPECT_TRUE(read[1].point.IsNearXYZ(6, 5, undefined, 1e-9));
        // The thousands are separated by points, and the program does not guess.
        EXPECT_FALSE(read[2].problem.isEmpty());
    }
    ASSERT_FALSE(open("1;5;6;7;A\n3,1;5,25;6,5;7,5;2,5\n"));
    const CoordinateLine named = lines(file.likelyLayout()).at(1);
    EXPECT_EQ(named.point.name + ' ' + named.point.code, "3,1 2,5") << "these are no coordinates";
    ASSERT_FALSE(open("P;E;N\n1;411.723,135;5.656.146,103\n"));
    EXPECT_THAT(lines(file.likelyLayout()).at(0).problem.toStdString(), testing::HasSubstr("\"411.723,135\""));
}

TEST_F(CoordinateFiles, NameTheLastPointWhenNothingEndsItsLine)
{
    for (const auto &[bytes, point] : {std::pair("1,5,6,7\n2,5,6,7\n", ""), {"1,5,6,7\r2,5,6,7\r\n ", ""},
             {"1,5,6,7\n2,5,6,7", "2"}, {"Q1,200.0,120.0\r\nQ2,250.0,20", "Q2"}, {"1 5 6 7\nÖ2 5 6", "Ö2"},
             {"1;5,5;6;7\n2;5,5;6", "2"}, {"1,5,6", "1"}}) {
        ASSERT_FALSE(open(bytes));
        EXPECT_EQ(file.pointWithoutLineEnd(), point) << bytes;
    }
}

TEST_F(CoordinateFiles, GuessTheirLayout)
{
    const struct {
        const char *lines;
        PointLine line;
        bool hasHeadings;
        char separator;
    } rows[] = {
        {"1,5,6,7,A\n2,5,6,7,B\n", Short, false, ','},
        {"Name,Northing,Easting\n1,5,6,7,A\n", Short, true, ','},
        {"1,5,6,7,A,,,,,,,\n2,5,6,7,,,,,,,,\n", Long, false, ','},
        {"a,b,c,d,e,f,g,h,i,j,k,l\n1,5,6,7,A,,,,,,,\n", Long, true, ','},
        {"1 5 6 7 A\n2 5 6 7\n", Short, false, ' '},
        {"1  5.0  6.0\t7\n", Short, false, ' '},
        // The first point must not be taken for a heading, whatever its numbers look like.
        {"\"1\",\"5\",\"6\",\"7\"\n\"2\",\"5\",\"6\",\"7\"\n", Short, false, ','},
        {"1,+5,+6,7\n2,5,6,7\n", Short, false, ','},
        {"1,5.0m,6.0m,7\n2,5,6,7\n", Short, false, ','},
        {"\"MON 12\" 5 6 7\n2 5 6 7\n", Short, false, ' '},
        {"MON 12\t5\t6\t7\n2\t5\t6\t7\n", Short, false, ' '},
        {"1 5 6 7 A \"\" . . . . . .\n2 5 6 . A oak 48.5 11.5 520 0.01 0.01 0.02\n", Long, false, ' '},
        {"Name N E Z Code Note Lat Lon Height sN sE sZ\n1 5 6 7 A oak . . . . . .\n", Long, true, ' '},
        {"1 5 6 7 A:one of the three old oaks at the mill\n", Short, false, ' '},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.lines);
        ASSERT_FALSE(open(row.lines));
        EXPECT_EQ(file.likelyLayout().line, row.line);
        EXPECT_EQ(file.likelyLayout().hasHeadings, row.hasHeadings);
        EXPECT_EQ(file.likelyLayout().separator, row.separator);
    }
}
