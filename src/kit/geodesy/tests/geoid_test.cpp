#include "kit/geodesy/geoidgrid.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>

#include <bit>

using namespace geodesy;

namespace {

/// A byte array to which numbers are appended.
struct Bytes {
    QByteArray bytes;
    bool isLittleEndian = true;

    template <typename T> Bytes &raw(T value)
    {
        value = isLittleEndian ? qToLittleEndian(value) : qToBigEndian(value);
        bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
        return *this;
    }
    Bytes &int16(int value) { return raw(qint16(value)); }
    Bytes &int32(int value) { return raw(qint32(value)); }
    Bytes &float32(float value) { return raw(std::bit_cast<quint32>(value)); }
    Bytes &float64(double value) { return raw(std::bit_cast<quint64>(value)); }
    Bytes &fill(int size)
    {
        bytes.resize(size, '\0');
        return *this;
    }
};

// The test grid has three rows and four columns from 50N 10E, half a degree apart. Each height is 10 times the row plus
// the column.
float heightAt(int row, int column) { return float(10 * row + column); }

QByteArray byn(int valueSize, bool isLittleEndian)
{
    Bytes file;
    file.int32(50 * 3600).int32(51 * 3600).int32(10 * 3600).int32(41400).int16(1800).int16(1800).int16(0).int16(0);
    file.float64(100).int16(valueSize).fill(48).int16(isLittleEndian).fill(80);
    file.isLittleEndian = isLittleEndian;
    for (int row = 2; row >= 0; --row)
        for (int column = 0; column < 4; ++column) {
            const bool isGap = row == 2 && column == 3;
            if (valueSize == 2)
                file.int16(isGap ? 32767 : int(heightAt(row, column) * 100));
            else
                file.int32(isGap ? 999900 : int(heightAt(row, column) * 100));
        }
    return file.bytes;
}

QByteArray bin(bool isLittleEndian)
{
    Bytes file{{}, isLittleEndian};
    file.float64(50).float64(10).float64(0.5).float64(0.5).int32(3).int32(4).int32(1);
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 4; ++column)
            file.float32(row == 2 && column == 3 ? -9999 : heightAt(row, column));
    return file.bytes;
}

QByteArray geo()
{
    Bytes file;
    // In this format, the header fills a whole record, so there must be enough columns for it.
    constexpr int columns = 30;
    file.fill(64).int32(columns).int32(3).int32(1).float32(10).float32(0.5).float32(50).float32(0.5).float32(0);
    file.fill(4 * (columns + 1));
    for (int row = 0; row < 3; ++row) {
        file.float32(0);
        for (int column = 0; column < columns; ++column)
            file.float32(row == 2 && column == 3 ? -9999 : heightAt(row, column));
    }
    return file.bytes;
}

} // namespace

TEST(Geoid, ReadsEachLayout)
{
    const struct {
        const char *name;
        std::optional<GeoidGrid> grid;
    } rows[] = {
        {"byn, 2 bytes", readByn(byn(2, true))},
        {"byn, 4 bytes", readByn(byn(4, true))},
        {"byn, big-endian values", readByn(byn(4, false))},
        {"bin", readBin(bin(true))},
        {"bin, big-endian", readBin(bin(false))},
        {"geo", readGeo(geo())},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ASSERT_TRUE(row.grid);
        EXPECT_FLOAT_EQ(*row.grid->separationAt({50, 10}), 0);
        EXPECT_FLOAT_EQ(*row.grid->separationAt({50.5, 371}), 12);
        EXPECT_FLOAT_EQ(*row.grid->separationAt({50.25, 10.25}), 5.5);
        EXPECT_FLOAT_EQ(*row.grid->separationAt({51, 11}), 22) << "beside a gap";
        EXPECT_FALSE(row.grid->separationAt({50.9, 11.4})) << "in a gap";
        EXPECT_FALSE(row.grid->separationAt({49.9, 10}));
        EXPECT_FALSE(row.grid->separationAt({50, 9.9}));
        EXPECT_FALSE(row.grid->separationAt({}));
    }
}

TEST(Geoid, RefusesDamagedFiles)
{
    for (const QByteArray &whole : {byn(4, true), bin(true), geo()}) {
        for (const auto &read : {readByn, readBin, readGeo, readGtx}) {
            for (qsizetype size = 0; size < whole.size(); size += 3)
                read(whole.left(size));
            // Each byte of the header may be wrong.
            for (int at = 0; at < 84; ++at)
                for (const char lie : {'\x00', '\x7f', '\x80', '\xff'}) {
                    QByteArray damaged = whole;
                    damaged[at] = lie;
                    if (const auto grid = read(damaged))
                        grid->separationAt({50.2, 10.2});
                }
        }
    }
    EXPECT_FALSE(readByn(byn(4, true).chopped(1)));
    EXPECT_FALSE(readBin(bin(true).chopped(1)));
    EXPECT_FALSE(readGeo(geo().chopped(1)));
}

TEST(Geoid, KnowsTheWorldModelThatComesWithProj)
{
    QTemporaryDir folder;
    // In the texts of PROJ operations, blanks and commas are separators.
    const QString path = folder.filePath("my geoid, 1996.gtx");
    ASSERT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", path));
    const auto geoid = openGeoid(path);
    ASSERT_TRUE(geoid);
    // The expected value is from cct +proj=vgridshift +grids=egm96_15.gtx +multiplier=1.
    EXPECT_NEAR(*geoid->separationAt({49.25, -116.5}), -15.519, 0.001);
    EXPECT_TRUE(geoid->separationAt({-17, 179.95})) << "between the last and the first column";
    EXPECT_TRUE(geoid->separationAt({90, 0}));

    EXPECT_FALSE(openGeoid(folder.filePath("missing.gtx")));
    EXPECT_FALSE(openGeoid(folder.path()));
    QFile text(folder.filePath("text.tif"));
    ASSERT_TRUE(text.open(QIODevice::WriteOnly) && text.write("not a picture") > 0);
    text.close();
    EXPECT_FALSE(openGeoid(text.fileName()));
}
