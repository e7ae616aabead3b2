#include "job/points/codechange.h"

#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_job_ui.h"

namespace {

QString storedCode(const CgPointQM &point) { return point.hasValue_Code() ? point.getCode() : point.getDesc(); }

QString withoutMark(const QString &code) { return CCgPointDBQM::isNoDescription(code) ? QString() : code; }

} // namespace

void setTypedCode(Pnt &point, const QString &typed)
{
    const bool hasNote = typed.contains(u':'), hasCode = !typed.startsWith(u':');
    const DescriptionParts parts = fcode_brkDesc(typed);
    point.code = !hasNote ? typed : hasCode ? parts.code : QString();
    const QString note = !hasNote ? QString() : (hasCode ? parts.rest : typed.mid(1)).trimmed();
    const bool isNoted = note.isEmpty() || (u' ' + point.note + u' ').contains(u' ' + note + u' ');
    if (!isNoted)
        point.note = point.note.isEmpty() ? note : point.note + u' ' + note;
}

std::optional<QString> sharedCode(const CSvPnts &points, const QStringList &names)
{
    std::optional<QString> first;
    for (const QString &name : names) {
        const CgPointQM *point = points.FindPoint(name);
        if (!point)
            continue;
        const QString code = storedCode(*point);
        if (first && *first != code && withoutMark(*first) != withoutMark(code))
            return std::nullopt;
        if (!first)
            first = code;
    }
    return first ? std::optional(withoutMark(*first)) : std::nullopt;
}

std::optional<Failure> checkCode(const QString &code)
{
    const bool isSafe = !code.contains(QLatin1Char(',')) && !code.contains(QLatin1Char('"'));
    return isSafe ? std::nullopt : std::optional(Failure{CLoadStr(text::EntryCodeUnsafe)});
}

std::optional<Failure> changeCodes(CSvPnts &points, const QStringList &names, const QString &code, int zone)
{
    Progress::Part work(points.raw().progress());
    work.expect(std::size_t(names.size()));
    std::vector<PointToStore> changed;
    changed.reserve(std::size_t(names.size()));
    std::optional<Progress::Part> wording(std::in_place, points.raw().progress(), 0.1);
    for (const QString &name : names) {
        wording->step(std::size_t(&name - names.constData()), std::size_t(names.size()));
        const CgPointQM *point = points.FindPoint(name);
        if (!point)
            continue;
        Pnt record = point->NewPnt();
        record.note = point->getNote();
        setTypedCode(record, code);
        if (withoutMark(storedCode(*point)) == record.code && point->getNote() == record.note)
            continue;
        PointToStore again{.record = record, .origin = PointOrigin::correction(), .replace = true};
        if (zone > 0) {
            again.chosen = PointAttributes::of(*point);
            again.chosen->zone = zone;
        }
        changed.push_back(std::move(again));
    }
    wording.reset();
    return changed.empty() ? std::nullopt : points.AddOrReplacePoints(changed);
}
