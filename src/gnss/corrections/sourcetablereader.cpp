#include "gnss/corrections/sourcetablereader.h"

#include <cmath>

namespace {

constexpr qsizetype longestLine = 4096;
constexpr qsizetype longestTable = 8 << 20;

} // namespace

std::optional<G2DataNTRIPMountpoint> ParseSourceTableLine(QByteArrayView line)
{
    const QStringList fields
        = QString::fromLatin1(line).replace(QLatin1String("\";\""), QLatin1String(",")).split(u';');
    const auto integer = [&fields](int field, int missing) {
        bool isNumber = false;
        const int value = fields.value(field).toInt(&isNumber);
        return isNumber ? value : missing;
    };
    const auto degrees = [&fields](int field) {
        const double value = fields.value(field).toDouble();
        return std::abs(value) <= 360 ? value : 0;
    };
    G2DataNTRIPMountpoint entry;
    entry.Mountpoint = fields.value(1);
    entry.Identifier = fields.value(2);
    entry.Format = fields.value(3);
    entry.FormatDetails = fields.value(4);
    entry.Carrier = integer(5, 0);
    entry.NavSystem = fields.value(6);
    entry.Network = fields.value(7);
    entry.Country = fields.value(8);
    entry.Latitude = degrees(9);
    entry.Longitude = degrees(10);
    entry.Solution = integer(12, G2DataNTRIPMountpoint::NetworkOfBases);
    entry.Nmea = entry.Solution == G2DataNTRIPMountpoint::NetworkOfBases ? 1 : integer(11, 1);
    entry.Generator = fields.value(13);
    if (!fields.value(14).isEmpty())
        entry.Compression = fields[14];
    entry.Authentication = fields.value(15);
    entry.Fee = fields.value(16);
    entry.Bitrate = fields.value(17);
    entry.Misc = fields.value(18);
    if (entry.Mountpoint.isEmpty() || entry.Format.isEmpty())
        return std::nullopt;
    return entry;
}

bool readSourceTableLine(QByteArrayView line, G2DataNTRIPSourcetable &table)
{
    constexpr int maxMountpoints = 20000;
    const qsizetype start = line.indexOf("STR;");
    if (start < 0) {
        const bool isEnd = line.contains("ENDSOURCETABLE");
        if (!isEnd && line.contains("SOURCETABLE"))
            table.RemoveAll();
        return isEnd;
    }
    if (auto entry = ParseSourceTableLine(line.sliced(start).trimmed()); entry && table.GetCount() < maxMountpoints)
        table.AddMountpoint(std::move(*entry));
    return false;
}

void SourceTableReader::feed(QByteArrayView bytes)
{
    m_bytes += bytes.size();
    for (const char byte : bytes) {
        if (byte == '\r' || byte == '\n')
            endLine();
        else if (byte >= ' ' && byte <= '~' && m_line.size() < longestLine)
            m_line += byte;
    }
    m_isComplete |= m_line.endsWith("ENDSOURCETABLE"); // the line end after it may never come
}

bool SourceTableReader::isEndless() const { return m_bytes > longestTable; }

void SourceTableReader::endLine()
{
    if (m_line.size() < longestLine)
        m_isComplete |= readSourceTableLine(m_line, m_table);
    m_line.resize(0);
}
