#include "job/notes/listednote.h"

#include "job/raw/rawfields.h"

QByteArray ListedNote::line() const
{
    const auto number
        = [](double value) { return isDefined(value) ? QByteArray::number(value, 'f', 4) : QByteArray(); };
    return "--Listed,PN" + point.toUtf8() + ",N " + number(place.y) + ",E " + number(place.x) + ",EL" + number(place.z);
}

std::optional<ListedNote> ListedNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Listed,PN"))
        return std::nullopt;
    const RawFields fields(record.sliced(2));
    ListedNote note;
    const bool isWhole = fields.text(1, "PN", note.point) && fields.number(2, "N ", note.place.y)
        && fields.number(3, "E ", note.place.x) && fields.number(4, "EL", note.place.z);
    note.point = note.point.trimmed();
    return isWhole ? std::optional(note) : std::nullopt;
}
