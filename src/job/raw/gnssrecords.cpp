#include "job/raw/gnssrecords.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"

#include <algorithm>

namespace {

const QByteArray statistics = QByteArrayLiteral("GNSS Statistics RT: ");

/// 2.1 from "2.1 m": files of several programs write units behind their numbers.
double digitsOf(QByteArray text)
{
    text.removeIf(
        [](char letter) { return (letter < '0' || letter > '9') && letter != '.' && letter != '-' && letter != '+'; });
    return text.toDouble();
}

GnssStatistics readStatistics(QByteArrayView comment)
{
    GnssStatistics record;
    for (const QByteArray &pair : comment.sliced(statistics.size()).toByteArray().split(',')) {
        const qsizetype equals = pair.indexOf('=');
        const QByteArray key = pair.left(equals), value = pair.mid(equals + 1);
        if (key == "Solution")
            record.solution = QString::fromUtf8(value);
        else if (key == "PDOPMax")
            record.pdop = digitsOf(value);
        else if (key == "SVMin")
            record.satellites = int(std::clamp(digitsOf(value), 0.0, 999.0));
    }
    return record;
}

bool isStatistics(QByteArrayView comment)
{
    return comment.size() > statistics.size()
        && comment.first(statistics.size()).toByteArray().compare(statistics, Qt::CaseInsensitive) == 0;
}

void readDeviations(const RawFields &fields, GnssStatistics &record)
{
    if (fields.number(5, "RH", record.northDeviation)) {
        record.eastDeviation = record.northDeviation;
        fields.number(6, "RV", record.verticalDeviation);
        return;
    }
    fields.number(5, "RN", record.northDeviation);
    fields.number(6, "RE", record.eastDeviation);
    fields.number(7, "RV", record.verticalDeviation);
}

} // namespace

std::optional<Failure> readGnssStatistics(const CTDSRaw &raw, QHash<QString, GnssStatistics> &points)
{
    std::optional<GnssStatistics> current;
    return raw.readRecords([&](qint64, QByteArrayView line, bool isDamaged) {
        if (isDamaged || !(line.startsWith("--") || line.startsWith("EP") || line.startsWith("GS")))
            return;
        const RawFields fields(line);
        QString name;
        if (fields.isComment()) {
            if (isStatistics(fields.comment()))
                current = readStatistics(fields.comment());
        } else if (fields.is("EP") && current) {
            readDeviations(fields, *current);
        } else if (fields.is("GS") && fields.text(1, "PN", name)) {
            if (current)
                points.insert(name.trimmed(), *current);
            current.reset(); // the next point has measurements of its own
        }
    });
}
