#include "job/notes/replaynote.h"

#include "datamodel/xml/enumerations.h"
#include "job/notes/reprocessednote.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

#include <QStringBuilder>
#include <QStringList>

#include <algorithm>
#include <limits>

namespace {

const QString prefix = QStringLiteral("--QM:");
// In the order of ReplayNote::Kind.
const QStringList kindNames{"Replace", "Move", "Keep", "Rename", "Code", "EndSetup", "BacksightZero", "Traits",
    "Measured", "Calculated", "Step", "TakeBack", "DatumShift", "SameSetup", "Typed", "Assistance", "Elevation",
    "Benchmark", "InPlan"};

constexpr std::pair<ReplayNote::Kind, int> statedRoles[] = {{ReplayNote::Measured, EnumSurveyRoleType::measured},
    {ReplayNote::Calculated, EnumSurveyRoleType::calculated}, {ReplayNote::Typed, EnumSurveyRoleType::userEnteredPoint},
    {ReplayNote::Assistance, EnumSurveyRoleType::assistancePoint}};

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

/// Returns the text before the next separator, and removes both from `fields`.
QStringView takeField(QStringView &fields, QChar separator = u',')
{
    const qsizetype comma = fields.indexOf(separator);
    const QStringView field = comma < 0 ? fields : fields.first(comma);
    fields = comma < 0 ? QStringView() : fields.sliced(comma + 1);
    return field;
}

} // namespace

// Role, surface attribute and note, as in "3,0,note". The few points with a survey kind or a zone have these behind the
// role: "3:1:7,0,note".
QString PointTraits::text() const
{
    const QString more = surveyKind || zone ? QStringLiteral(":%1:%2").arg(surveyKind).arg(zone) : QString();
    return QString::number(role) % more % u',' % QString::number(dtmAttribute) % u',' % note;
}

PointTraits PointTraits::fromText(const QString &text)
{
    QStringView rest = text, numbers = takeField(rest);
    const auto choice = [](QStringView number, int last) {
        const int value = number.toInt();
        return value > 0 && value <= last ? value : 0;
    };
    PointTraits traits;
    traits.role = choice(takeField(numbers, u':'), EnumSurveyRoleType::storedDuringStakeOut);
    traits.surveyKind = choice(takeField(numbers, u':'), EnumSurvPntType::sideShot);
    traits.zone = choice(takeField(numbers, u':'), std::numeric_limits<int>::max());
    traits.dtmAttribute = choice(takeField(rest), EnumDTMAttributeType::user);
    traits.note = rest.toString();
    return traits;
}

std::optional<ReplayNote::Kind> ReplayNote::ofRole(int role)
{
    const auto found = std::ranges::find(statedRoles, role, &std::pair<Kind, int>::second);
    return found == std::end(statedRoles) ? std::nullopt : std::optional(found->first);
}

int ReplayNote::role() const
{
    const auto found = std::ranges::find(statedRoles, kind, &std::pair<Kind, int>::first);
    return found == std::end(statedRoles) ? 0 : found->second;
}

QString ReplayNote::line() const
{
    const QString named = namesPoint(kind) ? prefix % kindNames[kind] % QStringView(u",PN") % asRecordText(name)
                                           : prefix + kindNames[kind];
    return hasText(kind) ? QString(named % QStringView(u",--") % text) : named;
}

bool isOwnComment(QByteArrayView record)
{
    constexpr QByteArrayView beginnings[] = {"--QM:", "--Computed,PN", "--Control,PN", "--SI,PN", "--KeptElevation,PN",
        "--Listed,PN", "--Checked,PN", "--Line:", "--LP,N ", "--SZ,N ", "--DR,--", "--Base,", "--Heard,NR", "--Next,PN",
        "--Stored,PN", "--Staked,PN", "--Staked:", "--Adjusted,PN", "--Former,", "--Joined,", "--Prism,", "--Mark,AR",
        "--InAllFiles", "--SiteOfProject", reprocessedNote};
    return std::ranges::any_of(beginnings, [&](QByteArrayView beginning) { return record.startsWith(beginning); });
}

bool ReplayNote::isNote(QByteArrayView record)
{
    constexpr QByteArrayView former[] = {"--QM:Traverse", "--QM:Sight", "--QM:SameTarget", "--QM:OtherMark",
        "--QM:InHeight", "--QM:Remember", "--QM:Restore"};
    return record.startsWith("--QM:")
        && std::ranges::none_of(former, [&](QByteArrayView beginning) { return record.startsWith(beginning); });
}

std::optional<ReplayNote> ReplayNote::read(QByteArrayView record)
{
    if (!isNote(record))
        return std::nullopt;
    const QString line = recordText(record);
    QStringView text = QStringView(line).sliced(prefix.size());
    const qsizetype word = kindNames.indexOf(takeField(text));
    if (word < 0)
        return std::nullopt;
    const auto kind = static_cast<Kind>(word);
    const QStringView name = namesPoint(kind) ? takeField(text) : QStringView();
    if ((namesPoint(kind) && !name.startsWith(u"PN")) || (hasText(kind) && !text.startsWith(u"--")))
        return std::nullopt;
    return ReplayNote{kind, name.mid(2).trimmed().toString(), text.mid(2).toString()};
}
