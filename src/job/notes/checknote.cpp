#include "job/notes/checknote.h"

#include "foundation/undefined.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"

std::optional<CheckNote> CheckNote::read(QByteArrayView record)
{
    if (!isNote(record))
        return std::nullopt;
    const RawFields fields(record.sliced(2));
    CheckNote note;
    if (!fields.text(1, "PN", note.point) || !fields.number(2, "N ", note.place.y)
        || !fields.number(3, "E ", note.place.x) || !fields.number(4, "EL", note.place.z))
        return std::nullopt;
    note.isShot = fields.has(5, "AR");
    return note;
}

void writeCheckNote(RawWriter &records, const QString &point, const PntXYZ &place, const std::optional<Shot> &shot)
{
    constexpr int decimals = 3; // of seconds
    const auto length = [](double value) { return QString::number(toStored(value), 'f', 4); };
    QString note = QStringLiteral("Checked,PN%1,N %2,E %3,EL%4")
                       .arg(inRecord(point), length(place.y), length(place.x), length(place.z));
    if (shot)
        note += QStringLiteral(",AR%1,ZE%2,SD%3")
                    .arg(records.FormatAngle(shot->horizontal, decimals), records.FormatAngle(shot->zenith, decimals),
                        length(shot->slope));
    records.WriteComment(note);
}
