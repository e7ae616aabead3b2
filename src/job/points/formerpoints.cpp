#include "job/points/formerpoints.h"

#include "job/footing/consequences.h"
#include "job/notes/replaynote.h"
#include "job/notes/storednote.h"
#include "job/points/pointstore.h"
#include "job/raw/projectfiles.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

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
    const auto failure = readAllFiles(points.raw(), [&](qint64, QByteArrayView record, bool isDamaged) {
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

QStringList findPutBack(CSvPnts &points, QHash<QString, PntXYZ> places, QHash<QString, QString> codes,
    const std::function<bool(const PntXYZ &, const PntXYZ &)> &isSamePlace)
{
    QStringList found;
    if (places.isEmpty() && codes.isEmpty())
        return found;
    const auto isBack = [&isSamePlace](const PntXYZ &before, const PntXYZ &place, const PntXYZ &now) {
        return isSamePlace(before, place) && !isSamePlace(now, place);
    };
    // The file may have the former place with a new elevation, or the other way round.
    const auto goesBack = [&](const RawFields &fields, const PntXYZ &place, const PntXYZ &now) {
        PntXYZ before;
        if (!fields.is("SP") || !fields.number(2, "N ", before.y) || !fields.number(3, "E ", before.x))
            return false;
        return isBack({before.x, before.y, 0}, {place.x, place.y, 0}, {now.x, now.y, 0})
            || (isDefined(place.z) && fields.number(4, "EL", before.z)
                && isBack({0, 0, before.z}, {0, 0, place.z}, {0, 0, now.z}));
    };
    const auto failure = readAllFiles(points.raw(), [&](qint64, QByteArrayView record, bool isDamaged) {
        if (isDamaged || record.startsWith("--"))
            return;
        const RawFields fields(record);
        QString name;
        if (!fields.text(1, "PN", name) && !fields.text(2, "FP", name))
            return;
        name = points.nameInRecords(name.trimmed());
        const auto place = places.constFind(name);
        const auto code = codes.constFind(name);
        const qsizetype text = record.lastIndexOf(",--");
        const bool isPutBack = (place != places.cend() && goesBack(fields, *place, points.FindPoint(name)->NewPnt()))
            || (code != codes.cend() && text > 0 && recordText(record.sliced(text + 3)) == inRecord(*code));
        if (!isPutBack)
            return;
        found << name;
        places.remove(name);
        codes.remove(name);
    });
    return failure ? QStringList() : found;
}
