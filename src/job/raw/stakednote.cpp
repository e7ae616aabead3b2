#include "job/raw/stakednote.h"

#include "job/raw/rawfields.h"

static constexpr QByteArrayView beginning = "--Staked,PN";

QByteArray StakedNote::line() const
{
    const auto field = [](const char *key, double value) {
        return ',' + QByteArray(key) + (isDefined(value) ? QByteArray::number(value, 'f', 4) : QByteArray());
    };
    return beginning.toByteArray() + stake.toUtf8() + ",FP" + design.toUtf8() + field("N ", place.y)
        + field("E ", place.x) + field("EL", place.z) + field("ND", difference.y) + field("ED", difference.x)
        + field("LD", difference.z);
}

std::optional<StakedNote> StakedNote::read(QByteArrayView record)
{
    if (!record.startsWith(beginning))
        return std::nullopt;
    StakedNote note;
    const RawFields fields(record.sliced(2));
    const bool isRead = fields.text(1, "PN", note.stake) && fields.text(2, "FP", note.design)
        && fields.number(3, "N ", note.place.y) && fields.number(4, "E ", note.place.x)
        && fields.number(6, "ND", note.difference.y) && fields.number(7, "ED", note.difference.x);
    fields.number(5, "EL", note.place.z);
    fields.number(8, "LD", note.difference.z);
    return isRead ? std::optional(note) : std::nullopt;
}
