#include "exchange/contents.h"

#include "exchange/figurespans.h"
#include "exchange/fileunit.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/jobstate.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "text_exchange.h"

namespace {

int linesWithArcs(const CFigures &figures)
{
    const auto hasArc = [](const auto &figure) {
        return std::ranges::any_of(figure->vertices, [](const PathVertex &vertex) { return isArcKind(vertex.kind); });
    };
    return int(std::ranges::count_if(figures.figures(), hasArc));
}

int pointsWithAttributes(const CFeatureDB &attributes)
{
    int count = 0;
    for (const FeatureTable *table : attributes.tables())
        count += int(table->records().size());
    return count;
}

int count(const CgPointsQM &points, bool (*isCounted)(const CgPoint *))
{
    int counted = 0;
    for (const CgPoint *point : points.points())
        counted += isCounted(point);
    return counted;
}

bool hasNote(const CgPoint *point) { return point->hasValue_Note(); }
bool isMeasured(const CgPoint *point) { return point->getRole() == EnumSurveyRoleType::measured; }

/// Returns the number of surfaces that have a segment on the map.
int surfacesInUse(CQuillmarkDoc &project)
{
    const LXDocQM &design = project.design();
    return design.scene() ? int(design.scene()->children(design.surfaces().segmentKey()).size()) : 0;
}

/// Returns a list such as "lines (3), roads (2)".
QString listed(const Counts &counts)
{
    QStringList named;
    for (const auto &[text, count] : counts)
        if (count > 0)
            named << CLoadStr(text).arg(withThousands(count));
    return named.join(QStringLiteral(", "));
}

} // namespace

QString contentsText(const JobState &job, const Counts &counts)
{
    const QString present = listed(counts);
    return CLoadStr(text::ExchangeInFile).arg(present.isEmpty() ? CLoadStr(text::ExchangeNothing) : present) + u' '
        + CLoadStr(text::ExchangeCoordinates)
              .arg(unitAndSystem(job, CSurveyUtility::GetUnitCode(job.units.GetDistanceUnits())));
}

QString leftOutText(CQuillmarkDoc &project, ProjectCoding &coding, const FormatCapabilities &room)
{
    const CgPointsQM &points = *project.points().collection();
    const QString lost = listed({{text::ExchangeNotes, room.notes ? 0 : count(points, hasNote)},
        {text::ExchangeMeasurements, room.measurements ? 0 : count(points, isMeasured)},
        {text::ExchangeLines, room.lines ? 0 : coding.figures().GetFigureCount()},
        {text::ExchangeArcs, room.lines && !room.arcs ? linesWithArcs(coding.figures()) : 0},
        {text::ExchangeAttributes, room.attributes ? 0 : pointsWithAttributes(coding.attributes())},
        {text::ExchangeRoads, int(project.design().alignments().CountAlignments())},
        {text::ExchangeSurfaces, room.contours ? 0 : surfacesInUse(project)}});
    return lost.isEmpty() ? QString() : CLoadStr(text::ExchangeNotInFile).arg(lost);
}
