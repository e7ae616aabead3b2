#pragma once

#include "job/notes/undonesteps.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"
#include "job/renamedpoint.h"

/// Returns the name of the point that the record gives or deletes, as spelled in records; empty for other records.
QString pointOfRecord(const RawFields &fields);
/// Returns how a record gives its point: Replace if it is the point's first record, otherwise Move, Elevation or Keep.
/// `noted` is the kind of the note above the record. Returns nullopt for a stake that is no point of the project.
std::optional<ReplayNote::Kind> howGiven(const RawFields &fields, std::optional<ReplayNote::Kind> noted);

/// A hash of values by point, for reading the records. The keys are the points' current names, as spelled in records. A
/// value keeps its point when that is renamed, and is removed when the point is deleted or replaced: its name may then
/// belong to another point.
template <typename Value> class ValuesByPoint : public QHash<QString, Value> {
public:
    /// Names of interest to the reader; former names of these points are added when they are found
    QSet<QString> names = {};
    QString name; ///< of the point in the last record
    Value former = {}; ///< of the point that the last record has replaced or deleted

    /// Reads the next record. Returns how it gives the point `name`; see howGiven(). Returns nullopt if it gives none.
    std::optional<ReplayNote::Kind> read(QByteArrayView record)
    {
        if (record.startsWith("--"))
            readNote(record);
        if (record.startsWith("--") || record.startsWith("JB,"))
            return std::nullopt;
        const RawFields fields(record);
        name = pointOfRecord(fields);
        if (fields.is("DP")) { // keeps the note: the next record may give the point under its new name
            former = this->take(name);
            return std::nullopt;
        }
        const auto note = std::exchange(m_note, std::nullopt);
        const auto noted = note && note->name == name ? std::optional(note->kind) : std::nullopt;
        const auto given = name.isEmpty() ? std::nullopt : howGiven(fields, noted);
        if (given == ReplayNote::Replace)
            former = this->take(name);
        return given;
    }
    /// Reads the note in a comment, which may rename a point.
    void readNote(QByteArrayView comment)
    {
        const auto note = ReplayNote::read(comment);
        if (!note)
            return;
        m_note = note;
        if (m_former.follow(*note, *this))
            m_note->kind = ReplayNote::Keep;
        else if (note->kind == ReplayNote::TakeBack)
            this->remove(note->name);
        if (note->kind != ReplayNote::Rename)
            return;
        m_note = ReplayNote{ReplayNote::Keep, asRecordText(note->text).trimmed()};
        renameKey(*this, note->name, m_note->name);
        if (names.contains(m_note->name))
            names.insert(note->name);
    }

private:
    std::optional<ReplayNote> m_note; // about the next record
    UndoneSteps<QHash<QString, Value>> m_former;
};
