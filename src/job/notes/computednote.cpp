#include "job/notes/computednote.h"

#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

std::optional<ComputedNote> ComputedNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Computed,PN"))
        return std::nullopt;
    QStringList fields = recordText(record).split(u',');
    ComputedNote note{fields[1].sliced(2).trimmed(), {}};
    for (const QString &field : fields.sliced(2)) {
        const QString key = field.first(std::min<qsizetype>(field.size(), 2)),
                      name = field.sliced(key.size()).trimmed();
        if (key == u"FP" || key == u"FM")
            note.bases << name;
        else if (key == u"BP" || key == u"BM")
            note.backsights << name;
        else if (key == u"DP")
            note.givers << name;
        if (key == u"FM" || key == u"BM")
            note.movedAlong << name;
        note.countsLengths |= field == u"GL1";
        note.borrowsElevation |= field == u"BE1";
    }
    return note;
}

void writeComputedNote(RawWriter &records, const ComputedNote &note)
{
    constexpr qsizetype mostInLine = 12;
    QStringList bases = note.bases;
    bases.removeAll(QString());
    bases.removeDuplicates();
    const auto movedOr = [&note](const QString &name) { return note.movedAlong.contains(name) ? u'M' : u'P'; };
    QStringList fields;
    for (const QString &base : bases)
        fields << u'F' + (movedOr(base) + inRecord(base));
    for (const QString &backsight : note.backsights)
        fields << u'B' + (movedOr(backsight) + inRecord(backsight));
    for (const QString &giver : note.givers)
        fields << "DP" + inRecord(giver);
    if (note.countsLengths && !fields.isEmpty())
        fields << QStringLiteral("GL1");
    if (note.borrowsElevation && !fields.isEmpty())
        fields << QStringLiteral("BE1");
    for (qsizetype first = 0; first < fields.size(); first += mostInLine)
        records.WriteComment("Computed,PN" + inRecord(note.point.trimmed()) + u','
            + fields.sliced(first).first(std::min(mostInLine, fields.size() - first)).join(u','));
}
