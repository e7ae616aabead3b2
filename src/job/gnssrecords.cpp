#include "gnssrecords.h"

#include "portabletext.h"
#include "rawfields.h"
#include "rawfile.h"

#include <algorithm>

namespace {

const QByteArray statistics = QByteArrayLiteral("GNSS Statistics RT: ");

/// 2.1 from "2.1 m": files of several programs write units behind their numbers.
double digitsOf(QByteArray text)
{
    text.removeIf([](char letter) { return (letter < '0' || letter > '9') && letter != '.' && letter != '-' && letter != '+'; });
    return text.toDouble();
}

void readStatistics(QByteArrayView comment, GnssRecord &record)
{
    record.solution.clear();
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
}

bool isStatistics(QByteArrayView comment)
{
    return comment.size() > statistics.size() && comment.first(statistics.size()).toByteArray().compare(statistics, Qt::CaseInsensitive) == 0;
}

void readPosition(const RawFields &fields, const CSurveyUtility &units, GnssPosition &position)
{
    GnssPosition read;
    QByteArrayView latitude;
    if (!fields.text(2, "LA", latitude) || !fields.number(2, "LA", read.latitude) || !fields.number(3, "LN", read.longitude)
        || !fields.number(4, "HT", read.height))
        return;
    if (fields.number(5, "RH", read.northDeviation)) {
        read.eastDeviation = read.northDeviation;
        fields.number(6, "RV", read.verticalDeviation);
    } else {
        fields.number(5, "RN", read.northDeviation);
        fields.number(6, "RE", read.eastDeviation);
        fields.number(7, "RV", read.verticalDeviation);
    }
    // Files of older programs have packed angles here; only decimal degrees have eleven decimals.
    if (latitude.size() - latitude.indexOf('.') - 1 != 11) {
        read.latitude = recordedAngle(read.latitude, units);
        read.longitude = recordedAngle(read.longitude, units);
    }
    position = read;
}

} // namespace

std::optional<Failure> readGnssRecords(const CTDSRaw &raw, const CSurveyUtility &units, QHash<QString, GnssRecord> &records)
{
    GnssRecord current;
    return raw.readRecords([&](qint64, QByteArrayView line, bool isDamaged) {
        if (isDamaged || line.size() < 2)
            return;
        const bool isOfInterest = line.startsWith("--") || line.startsWith("EP") || line.startsWith("GO") || line.startsWith("GS");
        if (!isOfInterest)
            return;
        const RawFields fields(line);
        QString name;
        if (fields.isComment()) {
            if (isStatistics(fields.comment()))
                readStatistics(fields.comment(), current);
        } else if (fields.is("EP")) {
            readPosition(fields, units, current.position);
        } else if (fields.is("GO")) {
            current.position.latitude = current.position.longitude = current.position.height = undefined; // of another place
        } else if (fields.is("GS") && fields.text(1, "PN", name)) {
            records.insert(name.trimmed(), current);
            current = {}; // the next point has measurements of its own
        }
    });
}
