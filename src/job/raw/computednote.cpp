#include "job/raw/computednote.h"

#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

std::optional<ComputedNote> ComputedNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Computed,PN"))
        return std::nullopt;
    QStringList fields = recordText(record).split(u',');
    ComputedNote note{fields[1].sliced(2).trimmed(), {}};
    for (const QString &field : fields.sliced(2)) {
        if (field.startsWith(u"FP"))
            note.bases << field.sliced(2).trimmed();
    }
    return note;
}

void writeComputedNote(RawWriter &records, const QString &point, QStringList bases)
{
    constexpr qsizetype mostInLine = 12;
    bases.removeAll(QString());
    bases.removeDuplicates();
    for (qsizetype first = 0; first < bases.size(); first += mostInLine) {
        QString line = QStringLiteral("Computed,PN") + inRecord(point.trimmed());
        for (const QString &base : bases.sliced(first, std::min(mostInLine, bases.size() - first)))
            line += QStringLiteral(",FP") + inRecord(base);
        records.WriteComment(line);
    }
}
