#include "exchange/dxf/dxfreader.h"

#include <QBuffer>

#include <gmock/gmock.h>

using scene::Type;
using testing::HasSubstr;

namespace {

/// Returns the text as groups of a DXF file. In `text`, they are written as "0 LINE|10 5.0".
QByteArray groups(const QByteArray &text)
{
    QByteArray file;
    for (QByteArray group : text.split('|'))
        file += group.replace(group.indexOf(' '), 1, "\r\n") + "\r\n";
    return file;
}

QByteArray entities(const QByteArray &text) { return groups("0 SECTION|2 ENTITIES|" + text + "|0 ENDSEC|0 EOF"); }

struct Read {
    explicit Read(QByteArray bytes, const PercentCallback &progress = {})
    {
        QBuffer file(&bytes);
        file.open(QIODevice::ReadOnly);
        DxfReader reader(file, progress);
        outcome = reader.read("plan.dxf");
        drawing = reader.drawing();
    }
    /// Returns a text such as "A 0,0 1,1 2,0; P ...": arcs, circles, markers, polylines and texts with their points.
    std::string shapes() const
    {
        QStringList all;
        const scene::Point *point = drawing.points.data();
        const auto number = [](double value) { return QString::number(std::round(value * 1000) / 1000 + 0.0); };
        const QMap<Type, QString> letters{
            {Type::Arc, "A"}, {Type::Circle, "C"}, {Type::Marker, "M"}, {Type::Polyline, "P"}, {Type::Text, "T"}};
        for (const DxfDrawing::Shape &shape : drawing.shapes) {
            QString text = letters[shape.type];
            for (quint32 i = 0; i < shape.pointCount; ++i, ++point)
                text += ' ' + number(point->x) + ',' + number(point->y)
                    + (isDefined(point->z) ? ',' + number(point->z) : QString());
            all << text;
        }
        return all.join("; ").toStdString();
    }

    ExchangeOutcome outcome;
    DxfDrawing drawing;
};

} // namespace

TEST(DxfReader, DrawsEntitiesWhereCadHasThem)
{
    const std::pair<const char *, const char *> rows[] = {
        {"0 LINE|10 1|20 2|30 3|11 +4|21 5e0|31 6", "P 1,2,3 4,5,6"},
        {"0 POINT|10 1|20 2|0 POINT|10 3|20 4|30 -999999.0|0 POINT|10 5|20 6|30 -99999999", "M 1,2; M 3,4; M 5,6"},
        {"0 LINE|30 0.0|11 4|31 0.0", "P 0,0 4,0"},
        {"0 LINE|30 0.0|11 4|31 2.0", "P 0,0 4,0,2"},
        {"0 ARC|40 10|50 315|51 45", "A 7.071,-7.071 10,0 7.071,7.071"},
        {"0 ARC|40 10|50 0|51 360", "C 10,0 0,10 -10,0"},
        {"0 ARC|10 100|30 5|40 10|50 0|51 180|230 -1", "A -110,0,-5 -100,10,-5 -90,0,-5"}, // mirrored
        {"0 TEXT|10 7|20 8|1 a|230 -1", "T -7,8"},
        {"0 POLYLINE|70 1|30 9|0 VERTEX|30 0|0 VERTEX|10 10|42 1|0 VERTEX|10 10|20 10|0 SEQEND",
            "P 0,0,9 10,0,9; A 10,0,9 15,5,9 10,10,9; P 10,10,9 0,0,9"},
        {"0 POLYLINE|0 VERTEX|42 -2|0 VERTEX|10 10|0 SEQEND", "A 0,0 5,10 10,0"},
        {"0 POLYLINE|70 1|0 VERTEX|42 1|0 VERTEX|10 2|42 1|0 SEQEND", "A 0,0 1,-1 2,0; A 2,0 1,1 0,0"},
        {"0 POLYLINE|70 4|0 VERTEX|10 50|70 16|0 VERTEX|70 8|0 VERTEX|10 1|70 8|0 SEQEND", "P 0,0 1,0"},
        {"0 POLYLINE|70 8|230 -1|0 VERTEX|10 1|30 4|0 VERTEX|10 2|30 5|0 SEQEND", "P 1,0,4 2,0,5"},
    };
    for (const auto &[text, shapes] : rows)
        EXPECT_EQ(Read(entities(text)).shapes(), shapes) << text;
}

TEST(DxfReader, TellsInSurveyorsWordsWhatIsMissing)
{
    const std::pair<const char *, const char *> rows[] = {
        {"0 INSERT|0 ATTRIB|0 SEQEND|0 INSERT|0 DIMENSION|0 LINE|11 1",
            "Not shown on the map: symbols such as trees (2), dimensions (1)."},
        {"0 LWPOLYLINE|0 MTEXT|0 LINE|11 1",
            "Not shown on the map: outlines and other lines (1), multi-line texts (1)."},
        {"0 SPLINE|0 INSERT|0 LINE|11 1", "Not shown on the map: symbols such as trees (1), smooth curves (1)."},
        {"0 3DFACE|0 POLYLINE|70 17|0 VERTEX|0 VERTEX|10 1|0 SEQEND|0 HATCH|0 TABLE|0 LINE|11 1",
            "Not shown on the map: filled areas (1), faces and solids (2), others (1)."},
        // Objects too small to be seen are not reported, nor are the frame and title of a printed sheet.
        {"0 LINE|11 0.005|0 ARC|40 1|50 10|51 10.03|0 INSERT|67 1|0 VIEWPORT|0 LINE|67 1|11 5|0 LINE|11 1", ""},
        {"0 LINE|67 1|11 5", "Not shown on the map: on layout sheets (1)."},
    };
    for (const auto &[text, told] : rows)
        EXPECT_EQ(Read(entities(text)).outcome.text().toStdString(), told) << text;
}

TEST(DxfReader, LayersKeepTheirColourAndStateAndAPolylineItsOwn)
{
    const Read read(groups("0 SECTION|2 TABLES|0 TABLE|2 LAYER|0 LAYER|2 On|62 3|70 64|0 LAYER|2 Off|62 -5|70 0|"
                           "0 LAYER|2 Frozen|62 1|70 1|0 ENDTAB|0 ENDSEC")
        + entities("0 POLYLINE|8 Off|62 2|0 VERTEX|0 VERTEX|10 1|0 SEQEND|8 New|0 POINT|8 OFF"));
    QStringList layers;
    for (const DxfDrawing::Layer &layer : read.drawing.layers)
        layers << QString("%1 %2 %3").arg(layer.name).arg(layer.colour).arg(layer.isShown);
    EXPECT_EQ(layers.join(", ").toStdString(), "On 3 1, Off 5 0, Frozen 1 0, New 7 1");
    EXPECT_EQ(read.drawing.shapes.at(0).layer, 1u);
    EXPECT_EQ(read.drawing.shapes.at(0).colour, 2);
    EXPECT_EQ(read.drawing.shapes.at(1).layer, 1u) << "capital letters make no other layer";
}

TEST(DxfReader, TextsOfAnyLengthAndCodePage)
{
    const Read read(groups("0 SECTION|2 HEADER|9 $DWGCODEPAGE|3 ANSI_1250|0 ENDSEC")
        + entities("0 TEXT|1 \xE8\\U+017D|0 TEXT|1 Böschung 45%%D|0 TEXT|1 " + QByteArray(3000, 'x') + "|0 TEXT|1 "));
    EXPECT_EQ(read.drawing.texts, QStringList({"čŽ", "Böschung 45°", QString(3000, 'x'), "?"}));
    EXPECT_EQ(Read(entities("0 TEXT|1 %%uSlope%%U 45%%d %%p2 %%c5")).drawing.texts, QStringList("Slope 45° ±2 Ø5"));
}

// The letter 魔 of the Chinese code page has the bytes of ħ in UTF-8.
TEST(DxfReader, ReadsOldFilesInTheCodePageThatTheyState)
{
    for (const auto &[version, text] : {std::pair("AC1015", "魔"), {"AC1021", "ħ"}}) {
        const Read read(
            groups("0 SECTION|2 HEADER|9 $ACADVER|1 " + QByteArray(version) + "|9 $DWGCODEPAGE|3 ANSI_936|0 ENDSEC")
            + entities("0 TEXT|1 \xC4\xA7"));
        EXPECT_EQ(read.drawing.texts, QStringList(text));
    }
}

TEST(DxfReader, RefusesDamageWithItsLine)
{
    QByteArray layers = "0 SECTION|2 TABLES|0 TABLE|2 LAYER";
    for (int i = 0; i < 500; ++i)
        layers += "|0 LAYER|2 L" + QByteArray::number(i);
    const std::pair<QByteArray, const char *> rows[] = {
        {"", "Line 1: the file ends"},
        {groups("0 SECTION|2 ENTITIES|0 POINT|0 ENDSEC"), "Line 9: the file ends"},
        {entities("0 POINT|10 1,5"), "Line 8: a number"},
        {entities("0 POINT|10 nan"), "Line 8: a number"},
        {entities("0 POINT|10 1e300"), "Line 8: a number"},
        {entities("0 TEXT|1 two\r\nlines"), "Line 9: a group code"},
        {entities("0 POLYLINE|0 VERTEX|0 LINE"), "Line 10: this group"},
        {QByteArray(1 << 20, '7'), "Line 1: a group code"},
        {"AutoCAD Binary DXF\r\n\x1A", "binary"},
        {groups(layers + "|0 ENDTAB|0 ENDSEC|0 EOF"), "499 layers"},
    };
    for (const auto &[file, cause] : rows) {
        const Read read(file);
        EXPECT_EQ(read.outcome.state, ExchangeOutcome::Failed) << cause;
        EXPECT_THAT(read.outcome.text().toStdString(), HasSubstr(cause));
    }
}

TEST(DxfReader, ReadsAcrossItsBufferAndCanBeCancelled)
{
    const QByteArray file = entities(QByteArray("0 POINT|10 1234.5|20 6|").repeated(30000) + "0 POINT");
    const Read whole(file);
    EXPECT_EQ(std::ranges::count(whole.drawing.points, 1234.5, &scene::Point::x), 30000);
    EXPECT_EQ(Read(file, [](int percent) { return percent < 50; }).outcome.state, ExchangeOutcome::Cancelled);
}
