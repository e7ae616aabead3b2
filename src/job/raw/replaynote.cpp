#include "job/raw/replaynote.h"

#include "datamodel/xml/enumerations.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

#include <QStringBuilder>
#include <QStringList>

namespace {

const QString prefix = QStringLiteral("--QM:");
// In the order of ReplayNote::Kind.
const QStringList words{"Replace", "Move", "Keep", "Rename", "Code", "EndSetup", "BacksightZero", "Remember", "Restore",
    "Traits", "Measured", "Calculated", "Step", "TakeBack", "DatumShift", "SameSetup"};

bool namesPoint(ReplayNote::Kind kind)
{
    return kind != ReplayNote::EndSetup && kind != ReplayNote::BacksightZero && kind != ReplayNote::DatumShift
        && kind != ReplayNote::SameSetup;
}
bool hasText(ReplayNote::Kind kind)
{
    return kind == ReplayNote::Rename || kind == ReplayNote::Code || kind == ReplayNote::Traits
        || kind == ReplayNote::DatumShift;
}

/// What stands before the first comma; the rest stays.
QStringView takeField(QStringView &fields)
{
    const qsizetype comma = fields.indexOf(u',');
    const QStringView field = comma < 0 ? fields : fields.first(comma);
    fields = comma < 0 ? QStringView() : fields.sliced(comma + 1);
    return field;
}

} // namespace

QString PointTraits::text() const { return QString::number(role) % u',' % QString::number(dtmAttribute) % u',' % note; }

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
    const QString named
        = namesPoint(kind) ? prefix % words[kind] % QStringView(u",PN") % inRecord(name) : prefix + words[kind];
    return hasText(kind) ? QString(named % QStringView(u",--") % text) : named;
}

std::optional<ReplayNote> ReplayNote::read(QByteArrayView record)
{
    if (!isNote(record))
        return std::nullopt;
    const QString line = recordText(record);
    QStringView text = QStringView(line).sliced(prefix.size());
    const qsizetype word = words.indexOf(takeField(text));
    if (word < 0)
        return std::nullopt;
    const auto kind = static_cast<Kind>(word);
    const QStringView name = namesPoint(kind) ? takeField(text) : QStringView();
    if ((namesPoint(kind) && !name.startsWith(u"PN")) || (hasText(kind) && !text.startsWith(u"--")))
        return std::nullopt;
    return ReplayNote{kind, name.mid(2).trimmed().toString(), text.mid(2).toString()};
}
