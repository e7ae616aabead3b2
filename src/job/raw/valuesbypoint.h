#pragma once

#include "job/notes/undonesteps.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"
#include "job/renamedpoint.h"

/// Returns the name of the point that the record gives or deletes, as spelled in records; empty for other records.
QString pointOfRecord(const RawFields &fields);
/// Returns how a record gives its point: Replace if the point begins here, or Move, Elevation or Keep if the record
/// repeats it. `note` is the note above the record. Returns nullopt if the record gives no point of the project.
std::optional<ReplayNote::Kind> howGiven(const RawFields &fields, const std::optional<ReplayNote> &note);

/// Values of points while the records are read, by the points' present names as spelled in records. A value follows its
/// point to another name, and ends with the point: a name may pass to another one.
template <typename Value> class ValuesByPoint : public QHash<QString, Value> {
public:
    QString name; ///< of the point in the last record
    Value former = {}; ///< of the point that the last record has replaced or deleted

    /// Reads the next record, and returns how it gives the point `name`; see howGiven().
    std::optional<ReplayNote::Kind> read(QByteArrayView record)
    {
        if (record.startsWith("--"))
            readNote(record);
        if (record.startsWith("--") || record.startsWith("JB,"))
            return std::nullopt;
        const RawFields fields(record);
        name = pointOfRecord(fields);
        const auto given = howGiven(fields, m_note);
        if (given == ReplayNote::Replace || fields.is("DP"))
            former = this->take(name);
        if (!fields.is("DP")) // a new name is given by the record after it
            m_note.reset();
        return given;
    }
    /// Reads what a comment says of the names of points.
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
    }

private:
    std::optional<ReplayNote> m_note; // about the next record
    UndoneSteps<QHash<QString, Value>> m_former;
};
