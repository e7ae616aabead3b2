#include "surface/records/nvbfile.h"

#include "foundation/files/filetext.h"
#include "surface/records/surfacewords.h"

#include <QFile>
#include <QtEndian>

#include <bit>

namespace {

constexpr quint32 newestVersion = 0x0A000B05;
constexpr quint32 fillerBit = 0x00800000;
constexpr quint32 fillerBytes = 64;
constexpr quint32 nameBytes = 40;
constexpr int maxLayerLength = 30;
constexpr int maxChildDepth = 4;
constexpr float nullElevation = std::bit_cast<float>(0xFF000000u);
/// Marks a triangle that must be kept as it is. Triangles without this mark come from other programs and are not read.
constexpr quint32 storedFaceMark = 0x00010000;
constexpr int wordsInTriangle = 3;
constexpr int wordsInDerivative = 4;
constexpr int wordsInStatistics = 12;

enum Field {
    Name,
    Description,
    LayerName,
    Flags,
    Extents,
    PointCapacity,
    PointCount,
    TriangleCount,
    CellSizes,
    CellsX,
    CellsY,
    Points,
    IndexMap,
    TinEnds,
    TinNeighbours,
    VertexMarks,
    BreakVertexCount,
    BreakVertices,
    BreakLineCount,
    BreakLineStarts,
    Derivatives,
    Grid,
    Statistics,
    OptionData,
    Triangles,
    OwnerData,
    Tgrid,
    SecondChild,
    FieldCount
};

/// The header of one file version: its size and the offset of each field, which is `no` if the version lacks the field.
struct Layout {
    quint32 version;
    quint32 size;
    std::array<int, FieldCount> offsets;
};
constexpr int no = -1;
// clang-format off
constexpr Layout layouts[] = {
    {newestVersion, 220, {0, 4, 8,  12, 16, 112, 116, 120, 124, 140, 144, 148, 152, 156, 160, 164, 168, 172, 176, 180,
                          184, 188, 192, 196, 200, 204, 208, 212}},
    {0x0A000B14,    196, {0, 4, 8, 188, 16, 112, 116,  no, 120, 136, 140, 144, 148, 152, 156, 160, 164, 168, 172, 176,
                          180, 184,  no,  no,  no,  no,  no,  no}},
    {0x0A000B04,    172, {0, 4, 8, 164, 12, 108, 112,  no, 116, 132, 136, 140, 144, 148, 152,  no,  no,  no,  no,  no,
                          156, 160,  no,  no,  no,  no,  no,  no}},
};
// clang-format on
constexpr quint32 gridOriginInExtents = 6 * sizeof(double);
/// The last bytes of a file that has a trailer. The position of the trailer stands in front of them.
constexpr QByteArrayView endMark("QMNAMES1");

/// Adjusts the names so that surface files can hold them and all differ. Surfaces without a name stay so.
void makeNamesDistinct(std::vector<nv_surface> &surfaces)
{
    QSet<QString> taken;
    int number = 1;
    for (nv_surface &surface : surfaces) {
        if (surface.name.isEmpty())
            continue;
        const QString plain = acceptableSurfaceName(surface.name);
        for (surface.name = plain; taken.contains(surface.name);) {
            const QString ending = u'_' + QString::number(++number);
            surface.name = plain.left(maxSurfaceNameLength - ending.size()) + ending;
        }
        taken.insert(surface.name);
    }
}

class Writer {
public:
    QByteArray write(std::vector<nv_surface> &surfaces)
    {
        QByteArray trailer;
        const bool hasDays = std::ranges::any_of(surfaces, &QDateTime::isValid, &nv_surface::saved_on);
        for (const nv_surface &surface : surfaces)
            trailer += surface.saved_on.toString(Qt::ISODate).toUtf8() + '\n';
        if (!surfaces.empty() && surfaces.front().length_unit > 0)
            trailer += QByteArray::number(surfaces.front().length_unit) + '\n';
        std::vector<quint32> start{newestVersion, quint32(surfaces.size())};
        start.resize(start.size() + surfaces.size());
        append(start);
        for (std::size_t i = 0; i < surfaces.size(); ++i)
            set(quint32((2 + i) * sizeof(quint32)), nv_nvb_write_surface(std::move(surfaces[i])));
        if (!hasDays)
            return m_bytes;
        const auto end = quint32(m_bytes.size());
        m_bytes += trailer;
        append(std::vector{end});
        return m_bytes += endMark;
    }

private:
    template <typename Number> void set(quint32 position, Number value)
    {
        qToLittleEndian(value, m_bytes.data() + position);
    }
    static quint32 at(quint32 header, Field field) { return header + quint32(layouts[0].offsets[field]); }
    void set(quint32 header, Field field, std::size_t value) { set(at(header, field), quint32(value)); }

    /// Returns the block's position, 0 for an empty one.
    template <typename Number> quint32 append(const std::vector<Number> &numbers)
    {
        const auto position = quint32(m_bytes.size());
        m_bytes.resize(position + qsizetype(numbers.size() * sizeof(Number)));
        for (std::size_t i = 0; i < numbers.size(); ++i)
            set(quint32(position + i * sizeof(Number)), numbers[i]);
        return numbers.empty() ? 0 : position;
    }

    quint32 append(const QString &text)
    {
        const auto position = quint32(m_bytes.size());
        if (!text.isEmpty())
            m_bytes += textForFile(text) + '\0';
        return text.isEmpty() ? 0 : position;
    }

    quint32 nv_nvb_write_surface(nv_surface surface)
    {
        nv_surface_update_extents(surface);
        const quint32 header = append(std::vector<quint8>(layouts[0].size));
        writeNumbers(header, surface);
        set(header, Name, append(surface.shownName()));
        set(header, Description, append(surface.description));
        set(header, LayerName, append(surface.layer));
        std::vector<double> coordinates;
        for (const PntXYZ &point : surface.usedPoints())
            coordinates.insert(coordinates.end(), {point.x, point.y, isDefined(point.z) ? point.z : nullElevation});
        set(header, Points, append(coordinates));
        const NeighbourLists lists = surface.tin() ? neighbourLists(*surface.tin()) : NeighbourLists();
        set(header, TinEnds, append(lists.ends));
        set(header, TinNeighbours, append(lists.neighbours));
        writeBreakLines(header, surface);
        writeModel(header, surface);
        if (surface.tin())
            writeTriangles(header, *surface.tin(), lists);
        if (surface.tgrid)
            set(header, Tgrid, nv_nvb_write_surface(*surface.tgrid));
        if (surface.second_child)
            set(header, SecondChild, nv_nvb_write_surface(*surface.second_child));
        return header;
    }

    void writeNumbers(quint32 header, const nv_surface &surface)
    {
        set(header, Flags, surface.flags & ~(nv_surface::Modified | nv_surface::ChangedMarks));
        quint32 position = at(header, Extents);
        for (const PntXYZ &corner : {surface.point_min, surface.point_max, surface.grid_min, surface.grid_max}) {
            for (const double value : {corner.x, corner.y, corner.z}) {
                set(position, isDefined(value) ? value : 0.0);
                position += sizeof(double);
            }
        }
        set(header, PointCapacity, surface.usedPoints().size());
        set(header, PointCount, surface.usedPoints().size());
        if (const auto &grid = surface.grid) {
            set(at(header, CellSizes), grid->cellSizeX);
            set(at(header, CellSizes) + sizeof(double), grid->cellSizeY);
            set(header, CellsX, grid->cellsX);
            set(header, CellsY, grid->cellsY);
        }
    }

    void writeBreakLines(quint32 header, const nv_surface &surface)
    {
        constexpr std::size_t marksInByte = 4;
        std::vector<quint8> marks(surface.usedPoints().size() / marksInByte + 1);
        std::vector<TinIndex> starts, vertices;
        bool startsLine = true;
        for (TinIndex i = 0; i < surface.break_vertices.size(); ++i) {
            const TinIndex point = surface.break_vertices[i];
            const TinIndex vertex = surface.triangulation ? surface.triangulation->vertexOfPoint[point] : point;
            if (vertex != noTinIndex) {
                if (startsLine || std::ranges::binary_search(surface.break_line_starts, i))
                    starts.push_back(TinIndex(vertices.size()));
                vertices.push_back(vertex);
                marks[vertex / marksInByte] |= quint8(1 << 2 * (vertex % marksInByte));
            }
            startsLine = vertex == noTinIndex;
        }
        if (vertices.empty())
            return;
        set(header, VertexMarks, append(marks));
        set(header, BreakLineCount, starts.size());
        set(header, BreakLineStarts, append(starts));
        set(header, BreakVertexCount, vertices.size());
        set(header, BreakVertices, append(vertices));
    }

    void writeModel(quint32 header, const nv_surface &surface)
    {
        std::vector<float> derivatives, elevations, statistics;
        for (const Gradient &gradient : surface.derivatives)
            derivatives.insert(derivatives.end(), {float(gradient.x), float(gradient.y), 0, 0});
        set(header, Derivatives, append(derivatives));
        for (const double elevation : surface.grid ? surface.grid->elevations : std::vector<double>())
            elevations.push_back(isDefined(elevation) ? float(elevation) : nullElevation);
        set(header, Grid, append(elevations));
        if (const auto &known = surface.statistics) {
            statistics = {float(known->leastSlopeDegrees), float(known->greatestSlopeDegrees), float(known->planArea),
                float(known->slopeArea), float(known->volumeBelowZero), float(known->volumeAboveZero)};
            statistics.resize(wordsInStatistics);
        }
        set(header, Statistics, append(statistics));
    }

    /// Writes each shown triangle as an index into the neighbour lists. Its corners are the vertex that owns the list,
    /// the neighbour at this index, and the next neighbour in the list.
    void writeTriangles(quint32 header, const Tin &tin, const NeighbourLists &lists)
    {
        std::vector<std::uint8_t> isDone = tin.hidden;
        std::vector<quint32> entries;
        for (quint32 place = 0; place < lists.triangles.size(); ++place) {
            const TinIndex triangle = lists.triangles[place];
            if (triangle != noTinIndex && !std::exchange(isDone[triangle], true))
                entries.insert(entries.end(), {place, storedFaceMark, 0});
        }
        set(header, TriangleCount, entries.size() / wordsInTriangle);
        set(header, Triangles, append(entries));
    }

    QByteArray m_bytes;
};

/// Number of bytes at the end of a file for the position of the trailer and the end mark.
constexpr qsizetype endSize = sizeof(quint32) + endMark.size();

/// Returns the lines of the trailer: the date of each surface, then the length unit. Returns an empty list for files
/// without a trailer, from older versions and other programs.
QList<QByteArray> trailerLines(const QByteArray &bytes)
{
    const qsizetype end = bytes.size() - endSize;
    if (end < 0 || !bytes.endsWith(endMark))
        return {};
    const auto start = qFromLittleEndian<quint32>(bytes.constData() + end);
    return start <= end ? bytes.mid(start, end - start).split('\n') : QList<QByteArray>();
}

/// Parses a file. After the first error all further blocks read as empty, and read() returns nullopt.
class Reader {
public:
    explicit Reader(const QByteArray &bytes) : m_bytes(bytes), m_bytesLeft(quint64(bytes.size())) { }

    std::optional<NvbContents> read()
    {
        m_isBigEndian = m_bytes.size() > 2 && m_bytes[0] == 0x0A && m_bytes[2] == 0x0B;
        const auto version = number<quint32>(0);
        m_layout = std::ranges::find(layouts, version & ~fillerBit, &Layout::version);
        if (m_layout == std::end(layouts))
            return std::nullopt;
        const quint32 countAt = sizeof version + (version & fillerBit ? fillerBytes : 0);
        for (const quint32 position : block<quint32>(countAt + sizeof(quint32), number<quint32>(countAt))) {
            if (m_isIntact)
                m_contents.surfaces.push_back(nv_nvb_read_surface(position, 0));
        }
        readDays();
        makeNamesDistinct(m_contents.surfaces);
        return m_isIntact ? std::optional(std::move(m_contents)) : std::nullopt;
    }

private:
    struct Header {
        quint64 position;
        quint64 size;
        std::array<quint32, FieldCount> words = {};
        quint32 operator[](Field field) const { return words[field]; }
    };

    bool require(bool condition) { return m_isIntact = m_isIntact && condition; }
    bool holds(quint64 position, quint64 size) { return require(position + size <= quint64(m_bytes.size())); }
    /// Counts `size` bytes as read. Blocks of a valid file don't overlap, so a block that refers to itself uses up all
    /// bytes and the file is refused.
    bool consume(quint64 size)
    {
        if (require(size <= m_bytesLeft))
            m_bytesLeft -= size;
        return m_isIntact;
    }

    template <typename Number> Number number(quint64 position)
    {
        if (!holds(position, sizeof(Number)))
            return 0;
        const char *source = m_bytes.constData() + position;
        return m_isBigEndian ? qFromBigEndian<Number>(source) : qFromLittleEndian<Number>(source);
    }

    template <typename Number> std::vector<Number> block(quint64 position, quint64 count)
    {
        if (position == 0 || count == 0 || !require(count <= m_bytesLeft) || !holds(position, count * sizeof(Number))
            || !consume(count * sizeof(Number)))
            return {};
        std::vector<Number> numbers(count);
        for (quint64 i = 0; i < count; ++i)
            numbers[i] = number<Number>(position + i * sizeof(Number));
        return numbers;
    }

    QString text(quint32 position, quint64 maxBytes)
    {
        if (position == 0 || !holds(position, 1))
            return {};
        const char *start = m_bytes.constData() + position;
        const std::size_t length = qstrnlen(start, std::min(maxBytes, quint64(m_bytes.size()) - position));
        return consume(length) ? textFromFile(QByteArray(start, qsizetype(length))) : QString();
    }

    template <typename Number> Number field(const Header &header, Field which, quint64 within = 0)
    {
        const int offset = m_layout->offsets[which];
        const bool isThere = offset != no && quint64(offset) + within + sizeof(Number) <= header.size;
        return isThere ? number<Number>(header.position + quint64(offset) + within) : 0;
    }

    Header readHeader(quint32 position)
    {
        Header header{position, m_layout->size};
        // In the newest version the name follows the header, so its position gives the size of the header, which may
        // lack the last fields.
        if (const auto name = number<quint32>(position); name != 0 && m_layout->version == newestVersion)
            header.size = quint64(name) - position;
        require(position != 0 && header.size >= sizeof(quint32) && header.size <= m_layout->size);
        consume(header.size);
        holds(position, header.size);
        for (int which = 0; which < FieldCount; ++which)
            header.words[which] = field<quint32>(header, Field(which));
        return header;
    }

    nv_surface nv_nvb_read_surface(quint32 position, int depth)
    {
        const Header header = readHeader(position);
        nv_surface surface;
        if (!require(depth <= maxChildDepth))
            return surface;
        surface.flags = header[Flags];
        if (const QString name = text(header[Name], nameBytes); name != u".")
            surface.name = name;
        surface.description = text(header[Description], m_bytesLeft);
        surface.layer = text(header[LayerName], m_bytesLeft).left(maxLayerLength);
        if (header[PointCapacity] > 0 && header[PointCount] > 0) {
            readPoints(header, surface);
            readTriangles(header, surface);
            readBreakLines(header, surface);
        }
        readGrid(header, surface);
        readUnused(header, surface.points.size());
        if (header[Tgrid] != 0)
            surface.tgrid = std::make_shared<nv_surface>(nv_nvb_read_surface(header[Tgrid], depth + 1));
        if (header[SecondChild] != 0)
            surface.second_child = std::make_shared<nv_surface>(nv_nvb_read_surface(header[SecondChild], depth + 1));
        nv_surface_update_extents(surface);
        return surface;
    }

    void readPoints(const Header &header, nv_surface &surface)
    {
        const auto coordinates = block<double>(header[Points], 3 * quint64(header[PointCapacity]));
        if (!require(3 * quint64(header[PointCount]) <= coordinates.size()))
            return;
        for (std::size_t i = 0; i < 3 * std::size_t(header[PointCount]); i += 3) {
            const double elevation = coordinates[i + 2];
            surface.points.push_back({coordinates[i], coordinates[i + 1], fromStored(elevation)});
        }
    }

    bool areBelow(const std::vector<TinIndex> &numbers, std::size_t limit)
    {
        return require(std::ranges::all_of(numbers, [&](TinIndex number) { return number < limit; }));
    }

    void readTriangles(const Header &header, nv_surface &surface)
    {
        const auto ends = block<TinIndex>(header[TinEnds], surface.points.size());
        const auto neighbours = block<TinIndex>(header[TinNeighbours], ends.empty() ? 0 : ends.back());
        const auto entries = block<quint32>(header[Triangles], wordsInTriangle * quint64(header[TriangleCount]));
        if (!require(std::ranges::is_sorted(ends)) || !areBelow(neighbours, surface.points.size()))
            return;
        for (std::size_t i = 0; i < entries.size() && require(entries[i] < neighbours.size()); i += wordsInTriangle) {
            const quint32 place = entries[i];
            const auto vertex = TinIndex(std::ranges::upper_bound(ends, place) - ends.begin());
            const quint32 after = place + 1 < ends[vertex] ? place + 1 : vertex > 0 ? ends[vertex - 1] : 0;
            if (entries[i + 1] & storedFaceMark)
                surface.stored_faces.push_back({vertex, neighbours[place], neighbours[after]});
        }
    }

    void readBreakLines(const Header &header, nv_surface &surface)
    {
        if (header[BreakVertexCount] == 0 || header[BreakLineCount] == 0)
            return;
        surface.break_vertices = block<TinIndex>(header[BreakVertices], header[BreakVertexCount]);
        surface.break_line_starts = block<TinIndex>(header[BreakLineStarts], header[BreakLineCount]);
        areBelow(surface.break_vertices, surface.points.size());
        areBelow(surface.break_line_starts, surface.break_vertices.size() + 1);
        require(std::ranges::is_sorted(surface.break_line_starts));
    }

    void readGrid(const Header &header, nv_surface &surface)
    {
        if (header[Grid] == 0 || !require(header[CellsX] < noTinIndex && header[CellsY] < noTinIndex))
            return;
        ElevationGrid grid{field<double>(header, Extents, gridOriginInExtents),
            field<double>(header, Extents, gridOriginInExtents + sizeof(double)), field<double>(header, CellSizes),
            field<double>(header, CellSizes, sizeof(double)), header[CellsX], header[CellsY]};
        for (const float elevation : block<float>(header[Grid], quint64(grid.cellsX + 1) * (grid.cellsY + 1)))
            grid.elevations.push_back(fromStored(elevation));
        if (require(grid.cellSizeX > 0 && grid.cellSizeY > 0))
            surface.grid = std::move(grid);
    }

    void readDays()
    {
        const QList<QByteArray> lines = trailerLines(m_bytes);
        for (std::size_t i = 0; i < m_contents.surfaces.size() && qsizetype(i) < lines.size(); ++i) {
            // some files have names of points after a tab
            const QByteArray day = lines[qsizetype(i)].split('\t').first();
            m_contents.surfaces[i].saved_on = QDateTime::fromString(QString::fromLatin1(day), Qt::ISODate);
        }
    }

    /// Refuses a file in which one of these blocks is truncated. Their content is not used, because the program
    /// computes it when needed.
    void readUnused(const Header &header, quint64 points)
    {
        block<quint32>(header[IndexMap], points);
        block<quint8>(header[VertexMarks], points / 4 + 1);
        block<quint32>(header[Derivatives], wordsInDerivative * points);
        block<quint32>(header[Statistics], wordsInStatistics);
        if (header[OptionData] != 0)
            m_contents.warnings << QStringLiteral("WARNING: Option Data not supported\n");
        if (header[OwnerData] != 0)
            m_contents.warnings << QStringLiteral("WARNING: Owner Data not supported\n");
    }

    const QByteArray &m_bytes;
    quint64 m_bytesLeft;
    const Layout *m_layout = nullptr;
    bool m_isBigEndian = false;
    bool m_isIntact = true;
    NvbContents m_contents;
};

} // namespace

QByteArray nvbBytes(std::vector<nv_surface> surfaces)
{
    makeNamesDistinct(surfaces);
    return Writer().write(surfaces);
}

std::optional<NvbContents> readNvb(const QByteArray &bytes) { return Reader(bytes).read(); }

/// Returns the same lines as trailerLines(), but reads only the end of the file.
static QList<QByteArray> readTrailerLines(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.size() < endSize || !file.seek(file.size() - endSize))
        return {};
    const QByteArray last = file.read(endSize);
    const auto start = qFromLittleEndian<quint32>(last.constData());
    if (!last.endsWith(endMark) || !file.seek(start))
        return {};
    return file.read(file.size() - endSize - start).split('\n');
}

int lengthUnitInNvb(const QString &path)
{
    const QList<QByteArray> lines = readTrailerLines(path);
    // the last element is empty; without a unit, the line before it is a date and gives 0
    return lines.size() > 1 ? lines[lines.size() - 2].toInt() : 0;
}
