#include "job/notes/depthnote.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"

std::optional<DepthNote> DepthNote::read(QByteArrayView record)
{
    if (!record.startsWith("--OS,OP"))
        return std::nullopt;
    const RawFields fields(record.sliced(2));
    DepthNote note;
    const bool isComplete
        = fields.text(1, "OP", note.above) && fields.text(2, "FP", note.point) && fields.number(5, "LD", note.depth);
    return isComplete ? std::optional(note) : std::nullopt;
}

QString DepthNote::comment() const
{
    return QStringLiteral("OS,OP%1,FP%2,ND0.000,ED0.000,LD%3")
        .arg(asRecordText(above), asRecordText(point), QString::number(depth, 'f', 3));
}
