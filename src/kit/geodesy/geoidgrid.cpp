#include "kit/geodesy/geoidgrid.h"

#include <QtEndian>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace geodesy {

namespace {

constexpr float gap = std::numeric_limits<float>::quiet_NaN();

/// Reads numbers at byte offsets of a file, in the file's byte order. The caller must have checked the length of the
/// file.
class Numbers {
public:
    Numbers(const QByteArray &file, bool isLittleEndian)
        : m_data(file.constData()),
          m_isLittleEndian(isLittleEndian) { }

    int int16At(qsizetype at) const { return read<qint16>(at); }
    int int32At(qsizetype at) const { return read<qint32>(at); }
    float floatAt(qsizetype at) const { return std::bit_cast<float>(read<quint32>(at)); }
    double doubleAt(qsizetype at) const { return std::bit_cast<double>(read<quint64>(at)); }

private:
    template <typename T> T read(qsizetype at) const
    {
        return m_isLittleEndian ? qFromLittleEndian<T>(m_data + at) : qFromBigEndian<T>(m_data + at);
    }

    const char *m_data;
    bool m_isLittleEndian;
};

/// Returns whether this many rows and columns are plausible and fit into the available bytes.
bool fits(qint64 rows, qint64 columns, qint64 valueSize, qint64 available)
{
    return rows >= 2 && columns >= 2 && rows <= 1000000 && columns <= 1000000
        && rows * columns * valueSize <= available;
}

std::optional<GeoidGrid> intactGrid(GeoidGrid grid)
{
    return grid.isIntact() ? std::optional(std::move(grid)) : std::nullopt;
}

/// Returns NaN for numbers that mark a gap. Real geoid heights are within about 110 m.
float heightOrGap(double height) { return std::abs(height) < 1000 ? float(height) : gap; }

/// Reads a file that has the corner, the steps and the numbers of rows and columns in its first 40 bytes. The heights
/// follow after the header, beginning in the south.
template <typename HeightOf>
std::optional<GeoidGrid> readPlain(const QByteArray &file, const Numbers &numbers, int header, HeightOf heightOf)
{
    GeoidGrid grid;
    grid.south = numbers.doubleAt(0);
    grid.west = numbers.doubleAt(8);
    grid.latitudeStep = numbers.doubleAt(16);
    grid.longitudeStep = numbers.doubleAt(24);
    grid.rows = numbers.int32At(32);
    grid.columns = numbers.int32At(36);
    if (!fits(grid.rows, grid.columns, 4, file.size() - header))
        return std::nullopt;
    grid.heights.resize(std::size_t(grid.rows) * std::size_t(grid.columns));
    for (std::size_t i = 0; i < grid.heights.size(); ++i)
        grid.heights[i] = heightOf(numbers.floatAt(header + qsizetype(i) * 4));
    return intactGrid(std::move(grid));
}

} // namespace

bool GeoidGrid::isIntact() const
{
    return latitudeStep > 0 && longitudeStep > 0 && south >= -90.5 && south + (rows - 1) * latitudeStep <= 90.5
        && std::abs(west) <= 360 && (columns - 1) * longitudeStep <= 360.5
        && heights.size() == std::size_t(rows) * std::size_t(columns);
}

std::optional<double> GeoidGrid::separationAt(LatLon position) const
{
    const double row = (position.latitude - south) / latitudeStep;
    double fromWest = std::fmod(position.longitude - west, 360);
    if (fromWest < 0)
        fromWest += 360;
    double column = fromWest / longitudeStep;
    // Rounding can put a position on the west edge slightly to the west of it.
    const double wholeTurn = 360 / longitudeStep;
    if (column > wholeTurn - 1e-6 && !wrapsAroundEarth())
        column = 0;
    constexpr double edge = 1e-6;
    if (!(row >= -edge && row <= rows - 1 + edge) || !(column <= columns - 1 + edge || wrapsAroundEarth()))
        return std::nullopt;

    const int lowRow = std::clamp(int(std::floor(row)), 0, rows - 2);
    const int lowColumn = std::clamp(int(std::floor(column)), 0, wrapsAroundEarth() ? columns - 1 : columns - 2);
    const double north = std::clamp(row - lowRow, 0.0, 1.0);
    const double east = std::clamp(column - lowColumn, 0.0, 1.0);
    double sum = 0;
    for (const int up : {0, 1}) {
        for (const int right : {0, 1}) {
            const double weight = (up ? north : 1 - north) * (right ? east : 1 - east);
            if (weight > 0) // a gap beside a node must not affect a position exactly on the node
                sum += weight
                    * heights[std::size_t(lowRow + up) * std::size_t(columns)
                        + std::size_t((lowColumn + right) % columns)];
        }
    }
    return std::isfinite(sum) ? std::optional(sum) : std::nullopt;
}

std::optional<GeoidGrid> readByn(const QByteArray &file)
{
    constexpr int header = 80;
    if (file.size() < header)
        return std::nullopt;
    const Numbers numbers(file, true);
    const double unit = (numbers.int16At(50) == 1 ? 0.001 : 1) / 3600;
    const double factor = numbers.doubleAt(24);
    const int valueSize = numbers.int16At(32);
    GeoidGrid grid;
    grid.south = numbers.int32At(0) * unit;
    grid.west = numbers.int32At(8) * unit;
    grid.latitudeStep = numbers.int16At(16) * unit;
    grid.longitudeStep = numbers.int16At(18) * unit;
    if (!(grid.latitudeStep > 0 && grid.longitudeStep > 0 && factor > 0) || (valueSize != 2 && valueSize != 4))
        return std::nullopt;
    const double rows = std::round((numbers.int32At(4) * unit - grid.south) / grid.latitudeStep) + 1;
    const double columns = std::round((numbers.int32At(12) * unit - grid.west) / grid.longitudeStep) + 1;
    if (!(rows < 1e6 && columns < 1e6) || !fits(qint64(rows), qint64(columns), valueSize, file.size() - header))
        return std::nullopt;
    grid.rows = int(rows);
    grid.columns = int(columns);

    const Numbers values(file, numbers.int16At(48) == 1);
    grid.heights.reserve(std::size_t(grid.rows) * std::size_t(grid.columns));
    for (int row = grid.rows - 1; row >= 0; --row) { // the file begins in the north
        for (int column = 0; column < grid.columns; ++column) {
            const qsizetype at = header + (qsizetype(row) * grid.columns + column) * valueSize;
            const int value = valueSize == 2 ? values.int16At(at) : values.int32At(at);
            const bool isGap = (valueSize == 2 && value == 32767) || value >= 9999 * factor;
            grid.heights.push_back(isGap ? gap : heightOrGap(value / factor));
        }
    }
    return intactGrid(std::move(grid));
}

std::optional<GeoidGrid> readBin(const QByteArray &file)
{
    constexpr int header = 44;
    if (file.size() < header)
        return std::nullopt;
    const bool isLittleEndian = Numbers(file, true).int32At(40) == 1;
    const Numbers numbers(file, isLittleEndian);
    return numbers.int32At(40) == 1 ? readPlain(file, numbers, header, heightOrGap) : std::nullopt;
}

std::optional<GeoidGrid> readGeo(const QByteArray &file)
{
    constexpr int text = 64;
    constexpr int header = text + 3 * 4 + 5 * 4;
    if (file.size() < header)
        return std::nullopt;
    const Numbers numbers(file, true);
    const qint64 columns = numbers.int32At(text);
    const qint64 rows = numbers.int32At(text + 4);
    if (numbers.int32At(text + 8) != 1 || !fits(rows, columns, 4, file.size()))
        return std::nullopt;
    const qint64 record = 4 * (columns + 1);
    if ((rows + 1) * record > file.size())
        return std::nullopt;
    GeoidGrid grid;
    grid.west = numbers.floatAt(text + 12);
    grid.longitudeStep = numbers.floatAt(text + 16);
    grid.south = numbers.floatAt(text + 20);
    grid.latitudeStep = numbers.floatAt(text + 24);
    grid.rows = int(rows);
    grid.columns = int(columns);
    grid.heights.reserve(std::size_t(rows * columns));
    for (qint64 row = 1; row <= rows; ++row) // the first record is the header
        for (qint64 column = 1; column <= columns; ++column)
            grid.heights.push_back(heightOrGap(numbers.floatAt(row * record + 4 * column)));
    return intactGrid(std::move(grid));
}

std::optional<GeoidGrid> readGtx(const QByteArray &file)
{
    constexpr int header = 40;
    if (file.size() < header)
        return std::nullopt;
    return readPlain(file, Numbers(file, false), header,
        [](float height) { return std::abs(height + 88.8888f) < 1e-3f ? gap : heightOrGap(height); });
}

} // namespace geodesy
