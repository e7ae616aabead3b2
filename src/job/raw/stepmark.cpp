#include "job/raw/stepmark.h"

#include "job/raw/rawfilestate.h"
#include "job/raw/rawlines.h"

#include <QStringList>

namespace {

constexpr char beginning[] = "--InDoubt,";

// The fields of the mark in their order. The last one holds the name and, directly behind it, the code, which may
// contain commas.
enum Field { Begin, End, Existed, East, North, Elevation, NameLength, NameAndCode };

QString number(double value) { return QString::number(value, 'g', 17); }

} // namespace

bool StepInDoubt::isUnchanged(const std::optional<Pnt> &present) const
{
    if (!before || !present)
        return !before && !present;
    return before->IsNear(*present, tablePrecision) && before->code == present->code;
}

QString StepInDoubt::mark() const
{
    const Pnt former = before.value_or(Pnt());
    const QStringList fields{QString::number(begin), QString::number(end), QString::number(before.has_value()),
        number(former.x), number(former.y), number(former.z), QString::number(witness.size()), witness + former.code};
    return QLatin1String(beginning) + fields.join(u',');
}

std::optional<StepInDoubt> StepInDoubt::fromMark(QByteArrayView record)
{
    if (!record.startsWith(beginning))
        return std::nullopt;
    const QString text = recordText(record.sliced(qstrlen(beginning)));
    const QStringList fields = text.split(u',');
    if (fields.size() <= NameAndCode)
        return std::nullopt;
    const QString names = text.section(u',', NameAndCode);
    const auto length = fields[NameLength].toLongLong();
    StepInDoubt step{
        .begin = fields[Begin].toLongLong(), .end = fields[End].toLongLong(), .witness = names.left(length)};
    if (fields[Existed] == u"1") {
        step.before.emplace(fields[East].toDouble(), fields[North].toDouble(), fields[Elevation].toDouble());
        step.before->code = names.mid(length);
    }
    return step.begin >= 0 && step.begin <= step.end ? std::optional(step) : std::nullopt;
}
