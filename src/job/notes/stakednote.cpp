#include "job/notes/stakednote.h"

#include "job/notes/computednote.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"

static constexpr QByteArrayView earlier = "--Staked:";

void StakedNote::write(RawRecords &file) const
{
    writeComputedNote(file, {{}, linePoints});
    for (const QByteArray &record : records.split('\n'))
        if (!record.isEmpty())
            file.putLine(earlier.toByteArray() + record);
    file.putLine("--Staked,PN" + inRecord(stake).toUtf8() + ",FP" + inRecord(design).toUtf8()
        + (moved ? ",--" + moved->text().toUtf8() : QByteArray()));
}

std::optional<StakedNote> StakedNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Staked,PN"))
        return std::nullopt;
    StakedNote note;
    const RawFields fields(record.sliced(2));
    const bool isRead = fields.text(1, "PN", note.stake) && fields.text(2, "FP", note.design);
    if (fields.has(3, "--"))
        note.moved = SiteMove::fromText(recordText(record).section(u',', 3).sliced(2));
    return isRead ? std::optional(note) : std::nullopt;
}

QByteArrayView recordOfEarlierStake(QByteArrayView record)
{
    return record.startsWith(earlier) ? record.sliced(earlier.size()) : QByteArrayView();
}
