#include "job/points/formerpoints.h"

#include "job/notes/replaynote.h"
#include "job/notes/storednote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"

void NamesBefore::rename(const QString &from, const QString &to)
{
    QStringList names = m_names.take(from);
    if (names.isEmpty())
        names << from;
    m_names.insert(to, names << to);
}

bool NamesBefore::areExchanged(const QString &name) const
{
    const QStringList before = m_names.value(name);
    return std::ranges::any_of(
        before, [&](const QString &other) { return other != name && m_names.value(other).contains(name); });
}

QHash<QString, FormerPoint> readFormerPoints(CSvPnts &points, NamesBefore *names)
{
    QHash<QString, FormerPoint> former;
    QHash<QString, FormerPoint> leaving; // the next records delete them
    std::optional<Pnt> takenBack; // by the next record, unless that one stores the point as it was before
    std::optional<ReplayNote> renamed; // in the next records
    const auto add = [&](const QString &recorded, const FormerPoint &point) {
        if (crds_xyDefined(point.place))
            former.insert(points.nameInRecords(recorded), point);
    };
    const auto failure = points.raw().readRecords([&](qint64, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return;
        if (const auto stored = record.startsWith("--Stored,") ? StoredNote::read(record) : std::nullopt)
            leaving.insert(stored->point, {.place = stored->place, .role = stored->role});
        const auto note = ReplayNote::read(record);
        if (note && note->kind == ReplayNote::TakeBack) {
            takenBack = Pnt(leaving.take(note->name).place);
            takenBack->name = note->name;
        }
        if (note && note->kind == ReplayNote::Rename)
            renamed = note;
        if (names && note && note->kind == ReplayNote::Rename)
            names->rename(points.nameInRecords(note->name), points.nameInRecords(note->text));
        if (!record.startsWith("DP,") && !(renamed && record.startsWith("SP,"))) // most of half a million
            return;
        const RawFields fields(record);
        QString name;
        if (fields.is("DP") && fields.text(1, "PN", name) && leaving.contains(name.trimmed())) {
            add(name.trimmed(), leaving.take(name.trimmed()));
            if (names)
                names->remove(points.nameInRecords(name.trimmed()));
        } else if (fields.is("DP") && takenBack && takenBack->name == name.trimmed()) {
            if (!former.contains(points.nameInRecords(takenBack->name)))
                add(takenBack->name, {*takenBack, FormerPoint::TakenBack});
            takenBack.reset();
        } else if (PntXYZ place; renamed && fields.is("SP") && fields.number(2, "N ", place.y)
                   && fields.number(3, "E ", place.x) && fields.number(4, "EL", place.z)) {
            add(renamed->name, {place, FormerPoint::Renamed});
            renamed.reset();
        }
    });
    return failure ? QHash<QString, FormerPoint>() : former;
}
