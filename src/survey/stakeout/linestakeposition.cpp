#include "survey/stakeout/linestakeposition.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawlines.h"

// before the line's name, which ends the record and may contain commas
static constexpr QByteArrayView beforeLine = ",--";

QString LineStakePosition::comment() const
{
    const auto fixed = [](double value, int decimals) { return QString::number(toStored(value), 'f', decimals); };
    return QStringLiteral("LP,N %1,E %2,AZ%3,CV%4,SC%5")
               .arg(fixed(place.y, 4), fixed(place.x, 4), fixed(forward, 8), fixed(curvature, 10), fixed(scale, 10))
        + (isDefined(offset) ? QStringLiteral(",OL%1").arg(fixed(offset, 3)) : QString())
        + (line.isEmpty() ? QString() : QLatin1StringView(beforeLine) + line);
}

std::optional<LineStakePosition> LineStakePosition::read(const RawFields &record)
{
    if (!record.isComment())
        return std::nullopt;
    const QByteArrayView comment = record.comment();
    const qsizetype end = comment.indexOf(beforeLine);
    const RawFields fields(end < 0 ? comment : comment.first(end));
    LineStakePosition read{.line = end < 0 ? QString() : recordText(comment.sliced(end + beforeLine.size()))};
    const bool isPlace = fields.is("LP") && fields.number(1, "N ", read.place.y) && fields.number(2, "E ", read.place.x)
        && fields.number(3, "AZ", read.forward) && fields.number(4, "CV", read.curvature)
        && fields.number(5, "SC", read.scale);
    fields.number(6, "OL", read.offset);
    return isPlace && read.scale > 0 ? std::optional(read) : std::nullopt;
}

QByteArrayView recordOfLineStake(QByteArrayView record)
{
    return record.startsWith("--Line:") ? record.sliced(2 + lineStakeMark.size()) : QByteArrayView();
}
