#include "exchange/landxmlexport.h"

#include "exchange/contents.h"
#include "exchange/exportedpoints.h"
#include "foundation/text.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "text_exchange.h"

namespace {

/// Returns a remark that lists the names which LandXML changes; empty if there are none.
QString remarkOnNames(CgPointsQM &points)
{
    QStringList changes;
    for (const int record : exportedRecords(points)) {
        const CgPointQM *point = points.pointOfRecord(record);
        if (const QString written = point ? point->nameInFile() : QString();
            point && written != point->fullNameInFile())
            changes << CLoadStr(text::ExchangeNameChange).arg(point->getName(), written);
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
    ExchangeOutcome outcome{.remarks = {CLoadStr(text::ExchangeWritten).arg(path) + u' '
                                + contentsText(project.job(),
                                    {{text::ExchangePoints, project.points().GetCount()},
                                        {text::ExchangeLines, coding.figures().GetFigureCount()}})}};
    outcome.addToFirstRemark(leftOutText(project, coding, {.arcs = false}));
    outcome.remark(remarkOnElevations(text::ExchangeWithoutElevation, *project.points().collection()));
    outcome.remark(remarkOnNames(*project.points().collection()));
    return outcome;
}
