#include "job/notes/sightnote.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"

std::optional<SightNote> SightNote::read(QByteArrayView record)
{
    if (!record.startsWith("--SI,PN"))
        return std::nullopt;
    const RawFields fields(record.sliced(2));
    SightNote note;
    const bool isComplete = fields.text(1, "PN", note.point) && fields.number(2, "AR", note.shot.horizontal)
        && fields.number(3, "ZE", note.shot.zenith) && fields.number(4, "SD", note.shot.slope);
    return isComplete ? std::optional(note) : std::nullopt;
}

void writeSightNote(RawWriter &records, const QString &point, const Shot &shot)
{
    constexpr int decimals = 3; // of seconds
    records.WriteComment(QStringLiteral("SI,PN%1,AR%2,ZE%3,SD%4")
                             .arg(asRecordText(point), records.FormatAngle(shot.horizontal, decimals),
                                 records.FormatAngle(shot.zenith, decimals), QString::number(shot.slope, 'f', 4)));
}
