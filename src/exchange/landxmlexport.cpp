#include "exchange/landxmlexport.h"
#include "exchange/fileunit.h"

#include "exchange/exportedpoints.h"
#include "exchange/formatroom.h"
#include "foundation/text.h"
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

} // namespace

ExchangeOutcome ExportLandXML(CQuillmarkDoc &project, ProjectCoding &coding, const QString &path)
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
    return outcome;
}

ExchangeOutcome ExportRoads(CQuillmarkDoc &project, const QString &path)
{
    if (const auto failure = project.design().SaveAsLandXML(path, LXDocQM::Parts::design()))
        return ExchangeOutcome::failed(*failure);
    return {.remarks = {CLoadStr(text::ExchangeWritten).arg(path)}};
}
