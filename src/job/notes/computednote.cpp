#include "job/notes/computednote.h"

#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"
#include "job/raw/recordnumbers.h"

/// Of the point before; older notes do not tell it.
static void readPlace(PntXYZ &place, const QString &key, const QString &number)
{
    if (key == u"N ")
        place.y = number.toDouble();
    else if (key == u"E ")
        place.x = number.toDouble();
    else if (key == u"EL")
        place.z = fromStored(number.toDouble());
}

std::optional<ComputedNote> ComputedNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Computed,PN"))
        return std::nullopt;
    QStringList fields = recordText(record).split(u',');
    ComputedNote note{fields[1].sliced(2).trimmed(), {}};
    QString last; // point that was named
    for (const QString &field : fields.sliced(2)) {
        const QString key = field.first(std::min<qsizetype>(field.size(), 2)),
                      name = field.sliced(key.size()).trimmed();
        if (key.endsWith(u'P') || key.endsWith(u'M'))
            last = name;
        else if (key == u"N " || key == u"E " || key == u"EL")
            readPlace(note.places[last], key, name);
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
        note.isOffGround |= field == u"OG1";
    }
    return note;
}

void writeComputedNote(RawWriter &records, const ComputedNote &note)
{
    constexpr qsizetype mostInLine = 12;
    QStringList bases = note.bases;
    bases.removeAll(QString());
    bases.removeDuplicates();
    const auto namedAs = [&note](QChar use, const QString &name) {
        const auto place = note.places.constFind(name);
        return use + (note.movedAlong.contains(name) ? u'M' : u'P') + inRecord(name)
            + (place == note.places.cend() ? QString()
                                           : QStringLiteral(",N %1,E %2,EL%3")
                                                 .arg(fixed(place->y, 4), fixed(place->x, 4), fixed(place->z, 4)));
    };
    QStringList fields;
    for (const QString &base : bases)
        fields << namedAs(u'F', base);
    for (const QString &backsight : note.backsights)
        fields << namedAs(u'B', backsight);
    for (const QString &giver : note.givers)
        fields << "DP" + inRecord(giver);
    if (note.countsLengths && !fields.isEmpty())
        fields << QStringLiteral("GL1");
    if (note.borrowsElevation && !fields.isEmpty())
        fields << QStringLiteral("BE1");
    if (note.isOffGround && !fields.isEmpty())
        fields << QStringLiteral("OG1");
    for (qsizetype first = 0; first < fields.size(); first += mostInLine)
        records.WriteComment("Computed,PN" + inRecord(note.point.trimmed()) + u','
            + fields.sliced(first).first(std::min(mostInLine, fields.size() - first)).join(u','));
}
