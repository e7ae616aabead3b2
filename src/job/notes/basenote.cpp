#include "job/notes/basenote.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"

#include <algorithm>

namespace {

// In the order of BaseNote::How.
constexpr QByteArrayView howNames[] = {"Anew", "SameBase", "SameMark", "OtherMark"};
constexpr QByteArrayView average = "Average", known = "Known", onGrid = "OnGrid";
constexpr int decimals = 11; // of latitudes and longitudes, as in BP records

} // namespace

std::optional<BaseNote> BaseNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Base,"))
        return std::nullopt;
    const QByteArrayList fields = record.toByteArray().trimmed().split(',');
    const auto word = std::ranges::find(howNames, QByteArrayView(fields[1]));
    if (word == std::end(howNames) || fields.size() < 3 || (fields[2] != average && fields[2] != known))
        return std::nullopt;
    BaseNote note{.how = How(word - std::begin(howNames)),
        .isAverage = fields[2] == average,
        .isOnGrid = fields.last() == onGrid};
    const RawFields numbers(record.sliced(2));
    if (note.how != NewSetup
        && !(numbers.number(3, "NR", note.of.number) && numbers.number(4, "LA", note.of.latitude)
            && numbers.number(5, "LN", note.of.longitude)))
        return std::nullopt;
    return note;
}

void writeBaseNote(RawWriter &records, const BaseNote &note)
{
    QString line = QStringLiteral("Base,") + QLatin1StringView(howNames[note.how]) + u','
        + QLatin1StringView(note.isAverage ? average : known);
    if (note.how != BaseNote::NewSetup)
        line += QStringLiteral(",NR%1,LA%2,LN%3")
                    .arg(note.of.number)
                    .arg(note.of.latitude, 0, 'f', decimals)
                    .arg(note.of.longitude, 0, 'f', decimals);
    if (note.isOnGrid)
        line += u',' + QLatin1StringView(onGrid);
    records.WriteComment(line);
}

std::optional<PositionBase> readPositionBase(QByteArrayView record)
{
    PositionBase base;
    const RawFields fields(record);
    if (!record.startsWith("--Heard,") || !fields.number(1, "NR", base.baseRecord))
        return std::nullopt;
    base.isMark = fields.has(2, "--");
    return base;
}

void writePositionBase(RawWriter &records, const PositionBase &base)
{
    if (base.baseRecord >= 0)
        records.WriteComment(QStringLiteral("Heard,NR%1").arg(base.baseRecord) + (base.isMark ? ",--Mark" : ""));
}
