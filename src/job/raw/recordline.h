#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/undefined.h"

#include <QStringList>

#include <algorithm>

// Functions for lines of the raw data file as text, used by edits that change one field and leave the others as they
// are.

/// Returns whether the line is a record of this kind, such as "SS".
inline bool isRecord(QStringView line, const char *kind)
{
    return line.size() > 2 && line[2] == u',' && line[0] == QLatin1Char(kind[0]) && line[1] == QLatin1Char(kind[1]);
}

template <std::size_t count> bool isRecord(QStringView line, const char *const (&kinds)[count])
{
    return std::ranges::any_of(kinds, [line](const char *kind) { return isRecord(line, kind); });
}

/// Returns whether the line is a comment or a time stamp. These may stand between records that belong together.
inline bool isRemark(const QString &line) { return line.startsWith(u"--") || isRecord(line, "JB"); }

/// Returns whether the line is an AP record with the corrected place of a typed or imported point; the note behind it
/// says so.
inline bool isTypedPlace(const QStringList &lines, qsizetype line)
{
    return isRecord(lines[line], "AP") && lines.value(line + 1).startsWith(u"--QM:Typed");
}

/// Returns the text of a field without its two-letter key; empty if the field is missing. Field 0 is the record code.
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

/// The field with the elevation in records with coordinates, such as SP and GS.
constexpr int elevationField = 4;
/// Fields of LS records.
constexpr int instrumentField = 1, targetField = 2;

/// Returns the number in the field, or undefined if there is none.
inline double numberIn(const QString &line, int field)
{
    bool isNumber = false;
    const double number = fieldIn(line, field).toDouble(&isNumber);
    return isNumber ? fromStored(number) : undefined;
}
