#include "exchange/landxmlexport.h"
#include "exchange/fileunit.h"

#include "exchange/exportedpoints.h"
#include "exchange/formatroom.h"
#include "foundation/text.h"
#include "project/formerlines.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "text_exchange.h"

namespace {

/// Empty when the file carries all names.
QString remarkOnNames(CgPointsQM &points)
{
    QStringList changes;
    for (const int record : exportedRecords(points)) {
        const CgPointQM *point = points.pointOfRecord(record);
        const QString name = point ? point->getName() : QString();
        if (const QString written = name.contains(u' ') ? point->nameInFile() : name; written != name)
            changes << CLoadStr(text::ExchangeNameChange).arg(name, written);
    }
    return changes.isEmpty() ? QString() : CLoadStr(text::ExchangeNamesChanged).arg(shortList(changes));
}

/// An office program makes its ground without them.
QStringList measuredButNoGround(CgPointsQM &points)
{
    QStringList names;
    for (const int record : exportedRecords(points)) {
        const CgPointQM *point = points.pointOfRecord(record);
        if (point && point->getRole() == EnumSurveyRoleType::measured
            && point->dtmAttributeInFile() == EnumDTMAttributeType::donotinclude)
            names << point->getName();
    }
    return names;
}

/// The file goes by the codes alone: what is planned is ground there, also while it is on the staking list.
QStringList groundBesideSurface(CQuillmarkDoc &project)
{
    const auto &leftOutPoints = project.design().surfaces().leftOutPoints;
    QStringList names = leftOutPoints ? leftOutPoints() : QStringList();
    names.removeIf([&project](const QString &name) {
        const CgPointQM *point = project.points().FindPoint(name);
        return !point || point->dtmAttributeInFile() != EnumDTMAttributeType::ground;
    });
    return names;
}

/// A chain is on the ground as a whole or not at all.
QString remarkOnFormerLines(CQuillmarkDoc &project, const CFigures &figures)
{
    const FormerLines former(project.settings().surfaces.formerLines, project.points());
    QStringList lines;
    for (const auto &figure : figures.figures())
        if (former.areIn(*figure))
            lines << figures.GetFigureLabel(figure.get());
    return lines.isEmpty() ? QString() : CLoadStr(text::ExchangeFormerLines).arg(shortList(lines));
}

ExchangeOutcome writeLandXml(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const QStringList &besideSurface)
{
    Progress::Part work(project.rawFile().progress());
    work.expect(std::size_t(project.points().GetCount()));
    if (const auto failure = project.ExportLandXML(path))
        return ExchangeOutcome::failed(*failure);
    work.reach(0.8);
    ExchangeOutcome outcome{.remarks = {CLoadStr(text::ExchangeWritten).arg(path)}};
    outcome.remark(remarkOnContents(project.points().GetCount(), coding.figures().GetFigureCount()));
    outcome.remark(remarkOnSystem(project.job()));
    outcome.remark(remarkOnRoom(project, coding, {.arcsAsPoints = true, .smoothCurves = false, .roadsFollow = true}));
    outcome.remark(remarkOnNames(*project.points().collection()));
    outcome.remark(remarkOnPoints(text::ExchangeNoGround, measuredButNoGround(*project.points().collection())));
    outcome.remark(remarkOnPoints(text::ExchangeGroundWaits, besideSurface));
    outcome.remark(remarkOnFormerLines(project, coding.figures()));
    return outcome;
}

} // namespace

ExchangeOutcome ExportLandXML(CQuillmarkDoc &project, ProjectCoding &coding, const QString &path)
{
    const QStringList besideSurface = groundBesideSurface(project); // first: the surveyor may leave out more of it
    ExchangeOutcome outcome = writeLandXml(project, coding, path, besideSurface);
    if (!outcome.isDone())
        return outcome;
    if (const auto &groundInDoubt = project.design().surfaces().groundInDoubt)
        outcome.remark(groundInDoubt());
    return outcome;
}

ExchangeOutcome ExportRoads(CQuillmarkDoc &project, const QString &path)
{
    if (const auto failure = project.design().SaveAsLandXML(path, LXDocQM::Parts::design()))
        return ExchangeOutcome::failed(*failure);
    return {.remarks = {CLoadStr(text::ExchangeWritten).arg(path)}};
}
