#include "project/ui/recomputednotice.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "project/projectsession.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QTimer>

bool showRecomputed(
    CQuillmarkDoc &project, const QString &title, const std::optional<Failure> &failure, int whereNoneMoved)
{
    const Recomputed &points = project.recomputed();
    if (failure)
        CPrompt(title).ShowMessage(failure->text);
    else if (const auto &damaged = project.report().damagedRecords; !damaged.empty())
        CPrompt(title).ShowMessage(CLoadStr(text::RecordsPassedOver).arg(damaged.size()).arg(damaged.front().line));
    else if (!points.stayed.isEmpty() || points.isTransformationOutdated)
        CPrompt(title).ShowNotice(points.text());
    else
        PassingNotice::showText(points.text().isEmpty() ? CLoadStr(whereNoneMoved) : points.text());
    return !failure;
}

void showUnmovedPoints(CSvPnts &points, const std::vector<PointEvent> &events)
{
    QHash<QString, Moved> moved;
    for (const PointEvent &point : events) {
        if (!point.isMovedByStep || point.isUndo)
            continue;
        const auto now = points.pointRecord(point.name);
        const bool isRaised = now && isAtPlace({now->x, now->y, point.before->z}, *point.before);
        moved.insert(point.name, isRaised ? Moved::InElevation : Moved::InPlan);
    }
    if (moved.isEmpty())
        return;
    // The message that the point was stored comes first.
    QTimer::singleShot(0, &points, [&points, moved, to = points.lastStep()] {
        if (const QStringList left = pointsRestingOn(moved, points, to); !left.isEmpty())
            PassingNotice::showText(CLoadStr(text::MeasuredFromStays).arg(shortList(left)), PassingNotice::Caution);
    });
}
