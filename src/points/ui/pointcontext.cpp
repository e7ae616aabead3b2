#include "points/ui/pointcontext.h"

#include "coding/ui/automaplistdlg.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/raw/measuredheight.h"
#include "job/replay/projectpositionconverter.h"
#include "project/baserecords.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"

PointContext::PointContext(CQuillmarkDoc &project, ProjectCoding &coding, ProjectCoordSys &coordSys)
    : StoreContext(project, coding, coordSys)
{
}

void PointContext::run(int caption, const QStringList &names) const
{
    const auto command = std::ranges::find(commands, caption, &PointCommand::caption);
    if (command != commands.end())
        command->run(names);
}

std::optional<MeasuredHeight> PointContext::heightOf(const QString &point) const
{
    const auto heights = findMeasuredHeights(points.raw(), {point});
    if (heights.isEmpty())
        return std::nullopt;
    MeasuredHeight found = *heights.cbegin();
    std::optional<RecordedBase> base;
    if (found.of == MeasuredHeight::Base && !BaseRecords(project).findOn(point, base) && base)
        found.height = job.units.fromMetres(base->measuredHeight);
    return found;
}

std::unique_ptr<PositionConverter> PointContext::positions() const
{
    return coordSys.converter() ? std::make_unique<ProjectPositionConverter>(coordSys.positions()) : nullptr;
}

std::optional<QString> PointContext::ShowAutomapListDlg(const QString &present, QWidget *parent)
{
    CDlgAutomapList list(coding.codes(), points, project.settings().automapSource, parent);
    list.asksForNewCodes = asksForNewCodes;
    list.showsUsedOnly = listsUsedCodesOnly;
    list.ignoredCodes = ignoredCodes;
    const bool isChosen = list.DoModalWithCode(present) == CXGDialog::Ok;
    ignoredCodes = list.ignoredCodes;
    listsUsedCodesOnly = list.showsUsedOnly;
    return isChosen ? std::optional(list.code()) : std::nullopt;
}
