#include "job/raw/storedtime.h"

#include "job/raw/rawlines.h"

static constexpr QByteArrayView beginning = "--Stored,PN", beforeTime = ",--";

QByteArray StoredTime::line() const
{
    return beginning.toByteArray() + point.toUtf8() + beforeTime.toByteArray() + timeStamp.toUtf8();
}

std::optional<StoredTime> StoredTime::read(QByteArrayView record)
{
    if (!record.startsWith(beginning))
        return std::nullopt;
    const QString text = recordText(record.sliced(beginning.size()));
    const qsizetype end = text.indexOf(QLatin1StringView(beforeTime));
    return end < 0 ? std::nullopt : std::optional(StoredTime{text.first(end), text.sliced(end + beforeTime.size())});
}
