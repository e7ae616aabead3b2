#include "job/notes/storednote.h"

#include "document/points/cgpointqm.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

static constexpr QByteArrayView storedBeginning = "--Stored,PN", beforeTime = ",--";

StoredNote StoredNote::of(const CgPointQM &point)
{
    return {
        asRecordText(point.getName()), point.NewPnt(), point.getTimeStamp(), point.GetStakeOrder(), point.getRole()};
}

QByteArray StoredNote::line() const
{
    const auto number = [](double value) { // with the decimals of the point table
        return isDefined(value) ? QByteArray::number(value, 'f', 6) : QByteArray();
    };
    return storedBeginning.toByteArray() + point.toUtf8() + ",N " + number(place.y) + ",E " + number(place.x) + ",EL"
        + number(place.z)
        + (stakeOrder > 0 ? ",SL" + QByteArray::number(stakeOrder) + ",RO" + QByteArray::number(role) : QByteArray())
        + beforeTime.toByteArray() + timeStamp.toUtf8();
}

std::optional<StoredNote> StoredNote::read(QByteArrayView record)
{
    if (!record.startsWith(storedBeginning))
        return std::nullopt;
    const QString text = recordText(record.sliced(storedBeginning.size()));
    const qsizetype time = text.indexOf(QLatin1StringView(beforeTime));
    if (time < 0)
        return std::nullopt;
    StoredNote note{text.first(text.indexOf(u',')), {}, text.sliced(time + beforeTime.size())};
    const RawFields fields(record.sliced(2));
    fields.number(2, "N ", note.place.y);
    fields.number(3, "E ", note.place.x);
    fields.number(4, "EL", note.place.z);
    if (double order = 0, role = 0; fields.number(5, "SL", order) && fields.number(6, "RO", role))
        std::tie(note.stakeOrder, note.role) = std::pair(std::lround(order), int(role));
    return note;
}
