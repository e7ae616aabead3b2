#include "job/notes/computednote.h"

#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

#include <algorithm>

std::optional<ComputedNote> ComputedNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Computed,PN"))
        return std::nullopt;
    const QStringList fields = recordText(record).split(u',');
    ComputedNote note{fields[1].sliced(2).trimmed(), {}};
    for (const QString &field : fields.sliced(2)) {
        // Earlier versions also wrote other keys, which end in P or M and told how the point depends on each base.
        if (const QString key = field.left(2); key.endsWith(u'P') || key.endsWith(u'M'))
            note.bases << field.sliced(2).trimmed();
    }
    return note;
}

void writeComputedNote(RawWriter &records, const ComputedNote &note)
{
    constexpr qsizetype maxFields = 12;
    QStringList fields;
    for (const QString &base : note.bases) {
        if (!base.isEmpty())
            fields << "FP" + asRecordText(base);
    }
    fields.removeDuplicates();
    for (qsizetype first = 0; first < fields.size(); first += maxFields)
        records.WriteComment("Computed,PN" + asRecordText(note.point.trimmed()) + u','
            + fields.sliced(first).first(std::min(maxFields, fields.size() - first)).join(u','));
}
