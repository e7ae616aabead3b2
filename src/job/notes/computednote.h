#pragma once

#include <QByteArrayView>
#include <QStringList>

#include <optional>

class RawWriter;

/// A comment record that lists the points from which the point of the next record was computed:
/// "--Computed,PN57,FP20,FP21". Recomputing the job does not move such a point (except a station raised by a
/// benchmark), so a notice names it when one of the others is corrected. Names are spelled as in records, with ';' for
/// ','.
struct ComputedNote {
    QString point;
    QStringList bases;

    /// Returns nullopt for any other record.
    static std::optional<ComputedNote> read(QByteArrayView record);
};

/// Writes the note, in several records if there are many points, and nothing if there are none. Call it before writing
/// the record of the point.
void writeComputedNote(RawWriter &records, const ComputedNote &note);
