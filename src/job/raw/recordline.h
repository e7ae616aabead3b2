#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/undefined.h"

#include <QStringList>

#include <algorithm>

// What a line of the raw data file tells an edit, which changes one field and leaves the others as they stand.

/// Whether the line is a record of this kind, such as "SS".
inline bool isRecord(QStringView line, const char *kind)
{
    return line.size() > 2 && line[2] == u',' && line[0] == QLatin1Char(kind[0]) && line[1] == QLatin1Char(kind[1]);
}

template <std::size_t count> bool isRecord(QStringView line, const char *const (&kinds)[count])
{
    return std::ranges::any_of(kinds, [line](const char *kind) { return isRecord(line, kind); });
}

/// Comments, notes to the replay and time stamps may stand between records that belong together.
inline bool isRemark(const QString &line) { return line.startsWith(u"--") || isRecord(line, "JB"); }

/// An adjusted place that was typed or listed, as the next note tells.
inline bool isTypedPlace(const QStringList &lines, qsizetype line)
{
    return isRecord(lines[line], "AP") && lines.value(line + 1).startsWith(u"--QM:Typed");
}

/// What the field holds behind its two letters.
inline QStringView fieldIn(QStringView line, int field)
{
    for (; field > 0; --field) {
        const qsizetype comma = line.indexOf(u',');
        line = comma < 0 ? QStringView() : line.sliced(comma + 1);
    }
    const qsizetype end = line.indexOf(u',');
    return line.first(end < 0 ? line.size() : end).mid(2);
}
inline QString fieldOf(const QString &line, int field) { return fieldIn(line, field).toString(); }

/// Of coordinates. A position has its latitude and longitude there.
constexpr int elevationField = 4;
/// Of LS.
constexpr int instrumentField = 1, targetField = 2;

/// Undefined where there is none.
inline double numberIn(const QString &line, int field)
{
    bool isNumber = false;
    const double number = fieldIn(line, field).toDouble(&isNumber);
    return isNumber ? fromStored(number) : undefined;
}
