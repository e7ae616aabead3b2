#include "survey/control/heights.h"

#include "corrections/editedrecords.h"
#include "corrections/giver.h"
#include "corrections/recordline.h"
#include "survey/control/rawedit.h"

#include <QSet>

#include <set>

namespace {

constexpr int measuredField = 2, trueField = 4; // of AH
constexpr QLatin1String stationHeights("LS,"), roverAntenna("AH,DC2");

QString withNumber(const QString &record, int field, double value)
{
    QStringList fields = record.split(u',');
    fields[field] = fields[field].left(2) + QString::number(value, 'f', 4);
    return fields.join(u',');
}

QString withTarget(const QString &record, double height) { return withNumber(record, targetField, height); }

/// The antenna's true height follows the measured one.
QString withAntenna(const QString &record, double height)
{
    const double by = height - numberIn(record, measuredField);
    const QString right = withNumber(record, measuredField, height);
    return record.count(u',') < trueField ? right : withNumber(right, trueField, numberIn(record, trueField) + by);
}

/// Whether the record was measured with a height that stands above it.
bool isMeasured(const QStringList &lines, qsizetype line, bool isRover)
{
    return isRover ? isRecord(lines[line], "EP")
                   : isRecord(lines[line], {"BK", "BR", "SS", "TR", "SK", "RS", "RE"}) || finderOf(lines, line) >= 0;
}

/// Each record of heights is in force until the next one.
Correction ofSome(const QStringList &lines, const std::set<qsizetype> &some, double height, bool isRover)
{
    Correction correction;
    QString before, now;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (lines[line].startsWith(isRover ? roverAntenna : stationHeights)) {
            before = now = lines[line];
            correction.given.emplace(line, before);
        } else if (!before.isEmpty() && isMeasured(lines, line, isRover)) {
            const QString wanted = !some.contains(line) ? before
                : isRover                               ? withAntenna(before, height)
                                                        : withTarget(before, height);
            if (wanted != now)
                correction.inserted.emplace_back(aboveNotes(lines, line), now = wanted);
        }
    }
    if (now != before)
        correction.inserted.emplace_back(lines.size(), before);
    return correction;
}

/// The sight to a backsight by which a free station was found, too, is in the file twice.
void addToldAgain(const QStringList &lines, std::set<qsizetype> &some)
{
    const auto readings = [&lines](qsizetype line) {
        const QString &record = lines[line];
        const bool isBacksight = isRecord(record, "BR");
        return isBacksight || isRecord(record, "RS") ? fieldOf(record, isBacksight ? 2 : 1) + record.section(u',', -2)
                                                     : QString();
    };
    QSet<QString> told;
    for (const qsizetype line : some)
        told << readings(line);
    for (qsizetype line = 0; line < lines.size(); ++line)
        if (const QString sight = readings(line); !sight.isEmpty() && told.contains(sight))
            some.insert({line, isRecord(lines[line], "BR") ? line - 1 : line}); // a set-up has two records
}

/// 0 where there are none.
qsizetype heightsAbove(const QStringList &lines, qsizetype line)
{
    while (line > 0 && !isRecord(lines[line], "LS"))
        --line;
    return line;
}

} // namespace

double instrumentHeightAt(const QStringList &lines, qsizetype line)
{
    return numberIn(lines[heightsAbove(lines, line)], instrumentField);
}

Correction correctionOf(
    const CTDSRaw &raw, const QStringList &lines, const HeightChange &change, PositionConverter *positions)
{
    std::set<qsizetype> some(change.lines.begin(), change.lines.end());
    if (change.of == MeasuredHeight::Instrument) {
        const qsizetype heights = heightsAbove(lines, *some.begin());
        return correctionOf(raw, lines, heights, withNumber(lines[heights], instrumentField, change.height), positions);
    }
    addToldAgain(lines, some);
    return ofSome(lines, some, change.height, change.of == MeasuredHeight::Antenna);
}

Correction correctionOfDistances(const QStringList &lines, const std::vector<qsizetype> &shots, double by)
{
    constexpr int distanceField = 5;
    Correction correction;
    for (const qsizetype line : shots) {
        const bool isShot = isRecord(lines[line], {"SS", "TR", "SK", "BR"});
        const double distance = isShot ? numberIn(lines[line], distanceField) : 0;
        if (distance > 0)
            correction.given.emplace(line, withNumber(lines[line], distanceField, distance + by));
    }
    return correction;
}

QString withTrueHeight(const QString &before, const QString &edited)
{
    const bool isMeasuredOnly = isRecord(edited, "AH") && edited.count(u',') >= trueField
        && numberIn(edited, trueField) == numberIn(before, trueField);
    return isMeasuredOnly ? withNumber(edited, trueField,
               numberIn(before, trueField) + numberIn(edited, measuredField) - numberIn(before, measuredField))
                          : edited;
}
