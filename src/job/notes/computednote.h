#pragma once

#include <QByteArrayView>
#include <QStringList>

#include <optional>

class RawWriter;

/// A comment record that tells from which points the next record of a point was computed: "--Computed,PN57,FP20,FP21".
/// Recomputing leaves such a point where it is, so whoever corrects one of the others is told of it. Names are as
/// records have them.
struct ComputedNote {
    QString point;
    QStringList bases;

    /// Nothing for another record.
    static std::optional<ComputedNote> read(QByteArrayView record);
};

/// To be written before the record of the point.
void writeComputedNote(RawWriter &records, const ComputedNote &note);
