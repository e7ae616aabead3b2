// Both formats have one figure after the other: a header, then its elements. Numbers are little-endian; texts have
// fixed widths.
#include "coding/older/olderfigurefile.h"

#include "kit/table/codepage.h"

#include <QtEndian>

#include <algorithm>
#include <optional>

namespace {

struct Layout {
    int headerSize; // its last four bytes are the flags
    int elementSize;
};
constexpr Layout figLayout{61, 138}, qm2Layout{85, 204}, olderQm2Layout{85, 208};

// Positions in a header. The code takes all the space up to the flags.
constexpr int indexAt = 2, nameAt = 4, nameWidth = 36, figureStationAt = 40, codeAt = 48, flagsSize = 4;
// Positions in an element of a .qm2 file
constexpr int elementFlagsAt = 2, stationAt = 8, pointNamesAt = 16, pointNameWidth = 33, pointNumbersAt = 184;
constexpr quint32 longWayBit = 2;

template <class Number> Number numberAt(QByteArrayView bytes, int offset)
{
    return qFromLittleEndian<Number>(bytes.sliced(offset, sizeof(Number)).data());
}

/// Returns a text of fixed width. It ends at its first zero byte, which is missing if the text fills the field.
QString textAt(QByteArrayView bytes, int offset, int width)
{
    const QByteArrayView field = bytes.sliced(offset, width);
    return fromWindows1252(field.first(std::find(field.begin(), field.end(), '\0') - field.begin())).trimmed();
}

void putText(char *field, int width, const QString &text)
{
    const QByteArray bytes = toWindows1252(text).value_or(text.toLatin1()).left(width);
    std::ranges::copy(bytes, field);
}

struct Flags {
    static Flags of(const OlderFigure &figure)
    {
        return {
            quint32(figure.type & 0xFF) << 1 | (figure.isClosed ? 0x200 : 0) | quint32(figure.elements.size()) << 16};
    }

    quint32 word;
    bool isDeleted() const { return word & 1; }
    int type() const { return (word >> 1) & 0xFF; }
    bool hasReservedBits() const { return word & 0xFC00; }
    bool isClosed() const { return (word & 0x200) && !hasReservedBits(); }
    int elementCount() const { return int(word >> 16); }
};

struct Record {
    QByteArrayView header;
    Flags flags;
    std::vector<QByteArrayView> elements;

    OlderFigure withoutElements() const
    {
        return {.id = numberAt<qint16>(header, 0),
            .index = numberAt<qint16>(header, indexAt),
            .type = flags.type(),
            .isClosed = flags.isClosed(),
            .name = textAt(header, nameAt, nameWidth),
            .station = numberAt<double>(header, figureStationAt),
            .code = textAt(header, codeAt, int(header.size()) - flagsSize - codeAt)};
    }
};

/// Finds the records that are complete and not deleted. Returns whether the last one ends with the file.
bool split(QByteArrayView bytes, Layout layout, std::vector<Record> &records)
{
    while (bytes.size() >= layout.headerSize) {
        Record record{bytes.first(layout.headerSize), {numberAt<quint32>(bytes, layout.headerSize - flagsSize)}, {}};
        const qsizetype size = layout.headerSize + qsizetype(record.flags.elementCount()) * layout.elementSize;
        if (size > bytes.size())
            return false;
        for (qsizetype at = layout.headerSize; at < size; at += layout.elementSize)
            record.elements.push_back(bytes.sliced(at, layout.elementSize));
        if (!record.flags.isDeleted())
            records.push_back(std::move(record));
        bytes = bytes.sliced(size);
    }
    return bytes.isEmpty();
}

OlderElement qm2Element(QByteArrayView bytes)
{
    OlderElement element{.type = numberAt<qint16>(bytes, 0),
        .isLongWay = bool(numberAt<quint32>(bytes, elementFlagsAt) & longWayBit),
        .station = numberAt<double>(bytes, stationAt)};
    for (int slot = 0; slot < int(element.names.size()); ++slot) {
        element.names[slot] = textAt(bytes, pointNamesAt + slot * pointNameWidth, pointNameWidth);
        element.numbers[slot] = numberAt<qint32>(bytes, pointNumbersAt + slot * int(sizeof(qint32)));
    }
    return element;
}

/// `number` is the place of the element in the figure, from 1.
QByteArray qm2Bytes(const OlderElement &element, quint32 number)
{
    QByteArray bytes(qm2Layout.elementSize, 0);
    qToLittleEndian(qint16(element.type), bytes.data());
    qToLittleEndian(number << 2 | (element.isLongWay ? longWayBit : 0), bytes.data() + elementFlagsAt);
    qToLittleEndian(element.station, bytes.data() + stationAt);
    for (int slot = 0; slot < int(element.names.size()); ++slot) {
        putText(bytes.data() + pointNamesAt + slot * pointNameWidth, pointNameWidth, element.names[slot]);
        qToLittleEndian(element.numbers[slot], bytes.data() + pointNumbersAt + slot * sizeof(qint32));
    }
    return bytes;
}

bool fits(QByteArrayView bytes, Layout layout)
{
    std::vector<Record> records;
    return split(bytes, layout, records);
}

bool isPlausible(const OlderFigure &figure)
{
    return std::ranges::all_of(figure.elements, [](const OlderElement &element) {
        const bool isKnown = element.type >= OlderElement::Line && element.type <= OlderElement::FivePoints;
        return isKnown && !element.start().isEmpty() && !element.end().isEmpty();
    });
}

OlderFigureFile readQm2(QByteArrayView bytes, Layout layout)
{
    OlderFigureFile file;
    std::vector<Record> records;
    file.isIntact = split(bytes, layout, records);
    for (const Record &record : records) {
        OlderFigure figure = record.withoutElements();
        for (const QByteArrayView element : record.elements)
            figure.elements.push_back(qm2Element(element));
        // With the wrong element size, or behind the damage, other bytes may look like a record.
        if (!file.isIntact && !isPlausible(figure))
            break;
        if (file.isIntact || !figure.elements.empty())
            file.figures.push_back(std::move(figure));
    }
    return file;
}

std::optional<OlderElement> figElement(QByteArrayView bytes)
{
    constexpr int startAt = 10, middleAt = 18, endAt = 26, reservedAt[] = {14, 22}, pointFactor = 1024;
    const auto name = [&](int offset) { return QString::number(numberAt<qint32>(bytes, offset) / pointFactor); };
    const quint16 word = numberAt<quint16>(bytes, 0);
    const int type = word & 0x3FFF;
    const bool hasMiddle = numberAt<qint32>(bytes, middleAt) != 0;
    if (type > OlderElement::ArcThrough || hasMiddle != (type != OlderElement::Line)
        || std::ranges::any_of(reservedAt, [&](int offset) { return numberAt<qint32>(bytes, offset) != 0; }))
        return std::nullopt;
    return OlderElement{.type = type,
        .isLongWay = bool(word & 0x8000),
        .names = {name(startAt), {}, hasMiddle ? name(middleAt) : QString(), {}, name(endAt)}};
}

std::optional<OlderFigure> figFigure(const Record &record)
{
    OlderFigure figure = record.withoutElements();
    if (record.flags.hasReservedBits() || (figure.type != OlderFigure::Plain && figure.type != OlderFigure::Smooth))
        return std::nullopt;
    for (const QByteArrayView bytes : record.elements) {
        const auto element = figElement(bytes);
        if (!element)
            return std::nullopt;
        figure.elements.push_back(*element);
    }
    return figure;
}

OlderFigureFile readFig(QByteArrayView bytes)
{
    OlderFigureFile file;
    std::vector<Record> records;
    file.isIntact = split(bytes, figLayout, records);
    for (const Record &record : records) {
        const auto figure = figFigure(record);
        if (!figure) {
            file.isIntact = false;
            break;
        }
        file.figures.push_back(*figure);
    }
    if (!file.isIntact)
        std::erase_if(file.figures, [](const OlderFigure &figure) { return figure.elements.empty(); });
    return file;
}

OlderFigureFile better(OlderFigureFile first, OlderFigureFile second)
{
    const bool isFirst = first.isIntact || (!second.isIntact && first.figures.size() > second.figures.size());
    return isFirst ? std::move(first) : std::move(second);
}

} // namespace

// Elements of all types are written, because the header states their number.
void binfig_appendFigure(QByteArray &file, const OlderFigure &figure)
{
    if (figure.id < 1)
        return;
    QByteArray header(qm2Layout.headerSize, 0);
    const int flagsAt = qm2Layout.headerSize - flagsSize;
    qToLittleEndian(qint16(figure.id), header.data());
    qToLittleEndian(qint16(figure.index), header.data() + indexAt);
    putText(header.data() + nameAt, nameWidth, figure.name);
    qToLittleEndian(figure.station, header.data() + figureStationAt);
    putText(header.data() + codeAt, flagsAt - codeAt, figure.code);
    qToLittleEndian(Flags::of(figure).word, header.data() + flagsAt);
    file += header;
    quint32 number = 0;
    for (const OlderElement &element : figure.elements)
        file += qm2Bytes(element, ++number);
}

QByteArray binfig_setFile(QByteArrayView bytes)
{
    if (fits(bytes, qm2Layout) || !fits(bytes, olderQm2Layout))
        return bytes.toByteArray();
    QByteArray repaired;
    for (const OlderFigure &figure : readQm2(bytes, olderQm2Layout).figures)
        binfig_appendFigure(repaired, figure);
    return repaired;
}

// A file that fits neither size is damaged. The size that gives more figures is taken as the right one.
OlderFigureFile binfig_read(QByteArrayView bytes)
{
    OlderFigureFile file = readQm2(binfig_setFile(bytes), qm2Layout);
    return file.isIntact ? file : better(std::move(file), readQm2(bytes, olderQm2Layout));
}

OlderFigureFile figfile_read(QByteArrayView bytes) { return better(readFig(bytes), binfig_read(bytes)); }
