#include "exchange/shapefile/shapereader.h"

#include "exchange/shapefile/memoryfiles.h"
#include "exchange/textcodepage.h"
#include "foundation/text.h"
#include "text_exchange.h"

#include <QtEndian>

namespace {

constexpr qsizetype headerSize = 100, recordHeaderSize = 8;
constexpr int lengthAt = 24, versionAt = 28, typeAt = 32; // byte offsets in the header
constexpr qint32 fileCode = 9994, version = 1000;
constexpr qsizetype wordSize = 2; // bytes; the format counts lengths and offsets in words

struct ShapeType {
    int number;
    const char *name;
    ShapeReader::Kind kind; // Nothing: not imported
    bool hasElevations;
};

constexpr ShapeType shapeTypes[] = {
    {SHPT_POINT, "POINT", ShapeReader::Points, false},
    {SHPT_ARC, "POLYLINE", ShapeReader::Lines, false},
    {SHPT_POLYGON, "POLYGON", ShapeReader::Rings, false},
    {SHPT_MULTIPOINT, "MULTIPOINT", ShapeReader::Points, false},
    {SHPT_POINTZ, "POINTZ", ShapeReader::Points, true},
    {SHPT_ARCZ, "POLYLINEZ", ShapeReader::Lines, true},
    {SHPT_POLYGONZ, "POLYGONZ", ShapeReader::Rings, true},
    {SHPT_MULTIPOINTZ, "MULTIPOINTZ", ShapeReader::Points, true},
    {SHPT_POINTM, "POINTM", ShapeReader::Nothing, false},
    {SHPT_ARCM, "POLYLINEM", ShapeReader::Nothing, false},
    {SHPT_POLYGONM, "POLYGONM", ShapeReader::Nothing, false},
    {SHPT_MULTIPOINTM, "MULTIPOINTM", ShapeReader::Nothing, false},
    {SHPT_MULTIPATCH, "MULTIPATCH", ShapeReader::Nothing, false},
};

const ShapeType *typeOf(int number)
{
    const auto found = std::ranges::find(shapeTypes, number, &ShapeType::number);
    return found == std::end(shapeTypes) ? nullptr : found;
}

qsizetype sizeAt(const QByteArray &bytes, qsizetype at)
{
    return wordSize * qsizetype(qFromBigEndian<quint32>(bytes.constData() + at));
}

QByteArray asWords(qsizetype size)
{
    const quint32 words = qToBigEndian(quint32(size / wordSize));
    return {reinterpret_cast<const char *>(&words), sizeof words};
}

/// Returns the content of the .shx file for these shapes. Returns nullopt if `shapes` is shorter than its header or a
/// record states.
std::optional<QByteArray> indexOf(const QByteArray &shapes)
{
    QByteArray index = shapes.left(headerSize);
    qsizetype at = headerSize;
    while (at + recordHeaderSize <= shapes.size()) {
        const qsizetype size = sizeAt(shapes, at + recordHeaderSize / 2);
        index += asWords(at) + asWords(size);
        at += recordHeaderSize + size;
    }
    if (at > shapes.size() || sizeAt(shapes, lengthAt) > at)
        return std::nullopt;
    return index.replace(lengthAt, sizeof(quint32), asWords(index.size()));
}

/// Returns whether a .dbf file is shorter than its header states.
bool isCutShort(const QByteArray &table)
{
    constexpr qsizetype smallestHeader = 32, countAt = 4, headerSizeAt = 8, recordSizeAt = 10;
    if (table.size() < smallestHeader)
        return !table.isEmpty();
    const char *header = table.constData();
    const qint64 records = qFromLittleEndian<quint32>(header + countAt);
    return table.size() < qFromLittleEndian<quint16>(header + headerSizeAt)
        + records * qFromLittleEndian<quint16>(header + recordSizeAt);
}

} // namespace

struct ShapeReader::Handles {
    std::map<QByteArray, QByteArray> files;
    std::unique_ptr<SHPInfo, decltype(&SHPClose)> shapes{nullptr, SHPClose};
    std::unique_ptr<DBFInfo, decltype(&DBFClose)> table{nullptr, DBFClose};
};

ShapeReader::ShapeReader() : m_handles(std::make_unique<Handles>()) { }
ShapeReader::~ShapeReader() = default;

std::optional<Failure> ShapeReader::open(const QByteArray &shapes, const QByteArray &table, const QByteArray &codePage)
{
    m_handles = std::make_unique<Handles>();
    m_codePage = codePage;
    m_isTableCutShort = isCutShort(table);
    const char *header = shapes.constData();
    const bool isShapefile = shapes.size() >= headerSize && qFromBigEndian<qint32>(header) == fileCode
        && qFromLittleEndian<qint32>(header + versionAt) == version;
    m_type = isShapefile ? qFromLittleEndian<qint32>(header + typeAt) : SHPT_NULL;
    if (!typeOf(m_type))
        return Failure{CLoadStr(text::ShapeNoShapefile)};
    if (typeOf(m_type)->kind == Nothing)
        return Failure{CLoadStr(text::ShapeTypeNotImported).arg(typeName())};
    const auto index = indexOf(shapes);
    if (!index)
        return Failure{CLoadStr(text::ShapeCutShort)};

    MemoryFiles files;
    files.byExtension = {{"shp", shapes}, {"shx", *index}, {"dbf", table}};
    m_handles->shapes.reset(SHPOpenLL(MemoryFiles::name, "rb", files.hooks()));
    m_handles->table.reset(DBFOpenLL(MemoryFiles::name, "rb", files.hooks()));
    // shapelib keeps pointers to the files' bytes, and swap() does not move these
    m_handles->files.swap(files.byExtension);
    return m_handles->shapes ? std::nullopt : std::optional(Failure{CLoadStr(text::ShapeNoShapefile)});
}

QString ShapeReader::typeName() const { return QLatin1String(typeOf(m_type) ? typeOf(m_type)->name : "NULL SHAPE"); }

int ShapeReader::count() const { return m_handles->shapes ? m_handles->shapes->nRecords : 0; }

std::optional<ShapeReader::Shape> ShapeReader::shape(int record) const
{
    if (m_handles->shapes->panRecSize[record] == 0)
        return Shape();
    const std::unique_ptr<SHPObject, decltype(&SHPDestroyObject)> read(
        SHPReadObject(m_handles->shapes.get(), record), SHPDestroyObject);
    if (read && read->nSHPType == SHPT_NULL)
        return Shape();
    const ShapeType *type = read ? typeOf(read->nSHPType) : nullptr;
    if (!type || type->kind == Nothing)
        return std::nullopt;
    Shape shape{type->kind};
    // A shape always has an elevation; 0 means that it is missing, as in our own exports.
    const auto elevationOf
        = [&](int i) { return type->hasElevations && read->padfZ[i] != 0 ? fromStored(read->padfZ[i]) : undefined; };
    for (int i = 0, nextPart = 0; i < read->nVertices; ++i) {
        const bool startsPart = nextPart < read->nParts && read->panPartStart[nextPart] == i;
        nextPart += startsPart;
        if (startsPart || i == 0)
            shape.parts.emplace_back();
        const PntXYZ place{fromStored(read->padfX[i]), fromStored(read->padfY[i]), elevationOf(i)};
        if (!crds_xyDefined(place))
            return std::nullopt;
        shape.parts.back().push_back(place);
    }
    return shape;
}

QStringList ShapeReader::fieldNames() const
{
    QStringList names;
    DBFHandle table = m_handles->table.get();
    for (int field = 0; table && field < DBFGetFieldCount(table); ++field) {
        char name[XBASE_FLDNAME_LEN_READ + 1] = {};
        DBFGetFieldInfo(table, field, name, nullptr, nullptr);
        names << textInCodePage(QByteArray(name), m_codePage);
    }
    return names;
}

QString ShapeReader::value(int record, int field) const
{
    DBFHandle table = m_handles->table.get();
    const char *bytes = table ? DBFReadStringAttribute(table, record, field) : nullptr;
    const bool isMissing = !bytes || DBFIsAttributeNULL(table, record, field);
    return isMissing ? QString()
                     : textInCodePage(QByteArray(DBFReadStringAttribute(table, record, field)), m_codePage).trimmed();
}
