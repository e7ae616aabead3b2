#include "readers.h"

#include <QFile>
#include <QtMath>
#include <expat.h>
#include <gtest/gtest.h>

namespace week {

namespace {

QByteArray bytesOf(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(path);
    return file.readAll();
}

QStringList linesOf(const QString &path) { return QString::fromLatin1(bytesOf(path)).remove('\r').split('\n'); }

PntXYZ northEastUp(const QStringList &words)
{
    return {words.value(1).toDouble(), words.value(0).toDouble(), words.value(2).toDouble()};
}

Line lineThrough(const QStringList &names, Delivery &delivery)
{
    Line line;
    for (const QString &name : names)
        line.push_back(delivery.points[name].place);
    return line;
}

struct LandXmlReader {
    void begin(const char **attributes)
    {
        text.clear();
        for (open.clear(); *attributes; attributes += 2)
            open[attributes[0]] = attributes[1];
    }
    void end(const QString &element)
    {
        const QStringList words = text.simplified().split(' ');
        if (element == "CgPoint")
            delivery.points[open["name"]] = {northEastUp(words), open["code"]};
        else if (element == "Metric" || element == "Imperial")
            delivery.unit = open["linearUnit"];
        else if (element == "Chain")
            delivery.lines.push_back(lineThrough(words, delivery));
    }

    Delivery delivery;
    Row open;
    QString text;
};

/// A record of an SDR33 file. Its fields have 16 columns each, after four columns for the type.
struct SdrRecord {
    QString text(int field) const { return line.mid(4 + 16 * field, 16).trimmed(); }
    double number(int field) const { return text(field).toDouble(); }
    PntXYZ place() const { return {number(2), number(1), number(3)}; }
    bool is(const char *type) const { return line.startsWith(type); }

    QString line;
};

double azimuth(const PntXYZ &from, const PntXYZ &to)
{
    return qRadiansToDegrees(std::atan2(to.x - from.x, to.y - from.y));
}

/// Reads the records in their order, because each depends on those before it. If a point has several records, the last
/// one counts.
struct SdrReader {
    void read(const SdrRecord &record)
    {
        if (record.is("08") || record.is("18")) {
            readPosition(record);
        } else if (record.is("02")) {
            delivery.points[record.text(0)] = {record.place(), record.text(5)};
            instrumentHeight = record.number(4);
        } else if (record.is("03")) {
            targetHeight = record.number(0);
        } else if (record.is("06")) {
            scale = record.number(0);
        } else if (record.is("07")) {
            const double known = azimuth(place(record.text(0)), place(record.text(1)));
            EXPECT_NEAR(std::remainder(record.number(2) - known, 360), 0, 0.001) << qPrintable(record.line);
            circleZero = record.number(2) - record.number(3);
        } else if (record.is("09")) {
            delivery.points[record.text(1)] = {reduced(record), record.text(5)};
            stake = record.is("09SO") ? record.text(1) : QString();
        }
    }
    /// Reads a position. A stake has both a shot and coordinates, which must agree.
    void readPosition(const SdrRecord &record)
    {
        if (record.text(0) == std::exchange(stake, {}))
            EXPECT_TRUE(Pnt(record.place()).IsNear(place(record.text(0)), 0.0005)) << qPrintable(record.line);
        delivery.points[record.text(0)] = {record.place(), record.text(4)};
    }
    PntXYZ reduced(const SdrRecord &shot)
    {
        const PntXYZ from = place(shot.text(0));
        const double slope = shot.number(2), zenith = qDegreesToRadians(shot.number(3));
        const double level = slope * std::sin(zenith) * scale, towards = qDegreesToRadians(circleZero + shot.number(4));
        return {from.x + level * std::sin(towards), from.y + level * std::cos(towards),
            from.z + instrumentHeight + slope * std::cos(zenith) - targetHeight};
    }
    PntXYZ place(const QString &name) { return delivery.points[name].place; }

    Delivery delivery;
    QString stake;
    double scale = 1, instrumentHeight = 0, targetHeight = 0, circleZero = 0;
};

} // namespace

Delivery readLandXml(const QString &path)
{
    static constexpr auto of = [](void *reader) -> LandXmlReader & { return *static_cast<LandXmlReader *>(reader); };
    LandXmlReader reader;
    const XML_Parser parser = XML_ParserCreate(nullptr);
    XML_SetUserData(parser, &reader);
    XML_SetElementHandler(
        parser, [](void *data, const char *, const char **attributes) { of(data).begin(attributes); },
        [](void *data, const char *element) { of(data).end(element); });
    XML_SetCharacterDataHandler(
        parser, [](void *data, const char *text, int size) { of(data).text += QString::fromUtf8(text, size); });
    const QByteArray bytes = bytesOf(path);
    EXPECT_EQ(XML_Parse(parser, bytes.data(), int(bytes.size()), true), XML_STATUS_OK);
    XML_ParserFree(parser);
    return reader.delivery;
}

Delivery readDxf(const QString &path)
{
    const QStringList lines = linesOf(path);
    std::vector<QMap<int, QString>> entities;
    for (int i = 0; i + 1 < lines.size(); i += 2) {
        if (lines[i].toInt() == 0)
            entities.emplace_back();
        entities.back()[lines[i].toInt()] = lines[i + 1];
    }
    Delivery delivery;
    for (auto &groups : entities) {
        const PntXYZ place{groups[10].toDouble(), groups[20].toDouble(), groups[30].toDouble()};
        if (groups[0] == "POINT")
            delivery.points[QString::number(delivery.points.size())] = {place, {}};
        else if (groups[0] == "POLYLINE")
            delivery.lines.emplace_back();
        else if (groups[0] == "VERTEX")
            delivery.lines.back().push_back(place);
    }
    return delivery;
}

Delivery readFieldBook(const QString &path)
{
    Delivery delivery;
    QStringList figure;
    for (const QString &line : linesOf(path)) {
        const QStringList words = line.split(' ');
        if (line.startsWith("NE SS ")) // the description is the code, followed by the note
            delivery.points[words[2]] = {northEastUp(words.mid(3)), words.value(6).remove('"')};
        else if (words[0] == "UNIT")
            delivery.unit = words.value(1);
        else if (words[0] == "PT" && !figure.endsWith(words[1]))
            figure << words[1];
        else if (words[0] == "END")
            delivery.lines.push_back(lineThrough(std::exchange(figure, {}), delivery));
    }
    return delivery;
}

Delivery readSdr33(const QString &path)
{
    const QStringList lines = linesOf(path);
    SdrReader reader;
    constexpr int angleUnitColumn = 40;
    EXPECT_EQ(lines[0].mid(angleUnitColumn, 1), "1") << "degrees";
    reader.delivery.unit = lines[0].mid(angleUnitColumn + 1, 1);
    for (const QString &line : lines)
        reader.read({line});
    return reader.delivery;
}

std::vector<Row> readCsv(const QString &path)
{
    QStringList lines = linesOf(path);
    lines.removeAll(QString());
    const QStringList heads = lines.value(0).split(',');
    std::vector<Row> rows;
    for (const QString &line : lines.mid(1)) {
        const QStringList cells = line.split(',');
        EXPECT_EQ(cells.size(), heads.size()) << qPrintable(line);
        Row &row = rows.emplace_back();
        for (int i = 0; i < heads.size(); ++i)
            row[heads[i]] = cells.value(i);
    }
    return rows;
}

} // namespace week
