#include "job/raw/replaynote.h"

#include "datamodel/xml/enumerations.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

#include <QStringList>

namespace {

const QString prefix = QStringLiteral("--QM:");
// In the order of ReplayNote::Kind.
const QStringList words{"Replace", "Move", "Keep", "Rename", "Code", "EndSetup", "BacksightZero", "Remember", "Restore",
    "Traits", "Measured", "Calculated"};

bool namesPoint(ReplayNote::Kind kind) { return kind != ReplayNote::EndSetup && kind != ReplayNote::BacksightZero; }
bool hasText(ReplayNote::Kind kind)
{
    return kind == ReplayNote::Rename || kind == ReplayNote::Code || kind == ReplayNote::Traits;
}

} // namespace

QString PointTraits::text() const { return QStringLiteral("%1,%2,").arg(role).arg(dtmAttribute) + note; }

PointTraits PointTraits::fromText(const QString &text)
{
    const auto choice = [&text](int field, int last) {
        const int value = text.section(u',', field, field).toInt();
        return value > 0 && value <= last ? value : 0;
    };
    return {choice(0, EnumSurveyRoleType::storedDuringStakeOut), choice(1, EnumDTMAttributeType::user),
        text.section(u',', 2)};
}

QString ReplayNote::line() const
{
    QString line = prefix + words[kind];
    if (namesPoint(kind))
        line += QStringLiteral(",PN") + inRecord(name);
    if (hasText(kind))
        line += QStringLiteral(",--") + text;
    return line;
}

std::optional<ReplayNote> ReplayNote::read(QByteArrayView record)
{
    if (!isNote(record))
        return std::nullopt;
    const QString fields = recordText(record).sliced(prefix.size());
    const qsizetype word = words.indexOf(fields.section(QLatin1Char(','), 0, 0));
    if (word < 0)
        return std::nullopt;
    const auto kind = static_cast<Kind>(word);
    const QString name = fields.section(QLatin1Char(','), 1, 1), text = fields.section(QLatin1Char(','), 2);
    if ((namesPoint(kind) && !name.startsWith(u"PN")) || (hasText(kind) && !text.startsWith(u"--")))
        return std::nullopt;
    return ReplayNote{kind, name.mid(2).trimmed(), text.mid(2)};
}
