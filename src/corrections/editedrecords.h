#pragma once

#include "foundation/failure.h"
#include "job/footing/consequences.h"
#include "job/notes/replaynote.h"

#include <QHash>
#include <QStringList>

#include <map>

class CTDSRaw;

[[nodiscard]] std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines);

/// What stays of a record that is taken out or replaced.
QString editedComment(const QString &record);

/// The records as they are to be written. Above each one that was changed stands what it was, and the remark above
/// those that were inserted. `shown` follows the line that it has.
QStringList withOldRecords(const RecordChange &change, const QString &remark, qsizetype *shown = nullptr);

/// Where heights for this record go: above the notes that tell a replay of it. Other comments may be about what was
/// before.
qsizetype aboveNotes(const QStringList &lines, qsizetype line);

/// Of the point in the next records. Nothing for another record.
std::optional<ReplayNote> renameIn(const QString &record);
/// The name by now of the point that a record in this line names.
QString nameSince(const QStringList &lines, qsizetype line, const QString &name);

/// The same for many points, without reading the records again for each.
class RenamedPoints {
public:
    explicit RenamedPoints(const QStringList &lines, qsizetype first = 0);
    QString nameSince(qsizetype line, const QString &name) const;

private:
    QHash<QString, std::map<qsizetype, QString>> m_newNames; // by the old one and the line of the note
};
