#include "exchange/formatroom.h"

#include "exchange/figurespans.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "job/raw/rawfile.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "text_exchange.h"

#include <QFileInfo>

namespace {

int curvedLines(const CFigures &figures, const FormatRoom &room)
{
    const auto isBent = [&](const FigureSpan &span) {
        return (isArcKind(span.kind) && !room.arcs) || (span.kind == SplineCurve && !room.smoothCurves);
    };
    return int(std::ranges::count_if(
        figures.figures(), [&](const auto &figure) { return std::ranges::any_of(spansOf(*figure), isBent); }));
}

int pointsWithAttributes(const CFeatureDB &attributes)
{
    int count = 0;
    for (const FeatureTable *table : attributes.tables())
        count += int(table->records().size());
    return count;
}

int pointsWithNotes(const CgPointsQM &points)
{
    int count = 0;
    for (const CgPoint *point : points.points())
        count += point->hasValue_Note();
    return count;
}

int measuredPoints(const CgPointsQM &points)
{
    int count = 0;
    for (const CgPoint *point : points.points())
        count += point->getRole() == EnumSurveyRoleType::measured;
    return count;
}

/// The office takes them for elevations.
QStringList remarksOnHeights(CQuillmarkDoc &project, const std::vector<const CgPointQM *> *written)
{
    std::vector<const CgPointQM *> all;
    for (const CgPoint *point : project.points().collection()->points())
        all.push_back(static_cast<const CgPointQM *>(point));
    const HeightKinds kinds = project.points().ellipsoidal().kindsOf(written ? *written : all);
    return kinds.ellipsoidal > 0 && !kinds.areMixed() ? QStringList(CLoadStr(text::ExchangeEllipsoidal))
                                                      : kinds.remarks(project.job());
}

} // namespace

int surfacesInUse(CQuillmarkDoc &project)
{
    const LXDocQM &design = project.design();
    return design.scene() ? int(design.scene()->children(design.surfaces().segmentKey()).size()) : 0;
}

QString remarkOnContents(int points, int lines, int contourLines)
{
    const QString counted = CLoadStr(text::ExchangeInFile).arg(withThousands(points), withThousands(lines));
    return contourLines ? counted + u' ' + CLoadStr(text::ExchangeContoursInFile).arg(withThousands(contourLines))
                        : counted;
}

QString remarkOnRoom(CQuillmarkDoc &project, ProjectCoding &coding, const FormatRoom &room,
    const std::vector<const CgPointQM *> *written)
{
    const int unmeasured = room.measurements ? 0 : measuredPoints(*project.points().collection());
    const int surfaces = room.contours ? 0 : surfacesInUse(project);
    const std::pair<int, int> lost[]
        = {{text::ExchangeNotes, room.notes ? 0 : pointsWithNotes(*project.points().collection())},
            {text::ExchangeMeasurements, unmeasured},
            {text::ExchangeLines, room.lines ? 0 : coding.figures().GetFigureCount()},
            {text::ExchangeAttributes, room.attributes ? 0 : pointsWithAttributes(coding.attributes())},
            {text::ExchangeRoads, int(project.design().alignments().CountAlignments())},
            {text::ExchangeSurfaces, surfaces}};
    QStringList named;
    for (const auto &[text, count] : lost)
        if (count)
            named << CLoadStr(text).arg(count);
    QStringList remarks = remarksOnHeights(project, written);
    if (!named.isEmpty())
        remarks << CLoadStr(text::ExchangeNotInFile).arg(named.join(u", "));
    if (unmeasured)
        remarks << CLoadStr(text::ExchangeMeasurementsAreIn);
    if (project.design().alignments().CountAlignments() > 0 && !room.roadsFollow)
        remarks << CLoadStr(text::ExchangeRoadsAreIn);
    if (surfaces)
        remarks << CLoadStr(text::ExchangeSurfacesAreIn);
    if (const int bent = room.lines ? curvedLines(coding.figures(), room) : 0)
        remarks << CLoadStr(text::ExchangeCurvesStraight).arg(bent);
    if (const int arcs = room.arcsAsPoints ? curvedLines(coding.figures(), {.arcs = false}) : 0)
        remarks << CLoadStr(text::ExchangeArcsAsPoints).arg(arcs);
    return remarks.join(QStringLiteral("\n\n"));
}
