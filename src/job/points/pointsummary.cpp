#include "job/points/pointsummary.h"

#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_job_ui.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <charconv>

namespace {

/// Returns the number that a name consists of, if it is written like one: 7, but not 007 or 7A.
std::optional<int> numberOf(QByteArrayView name)
{
    int number = 0;
    const auto [end, error] = std::from_chars(name.begin(), name.end(), number);
    const bool isPlain = !name.isEmpty() && name.front() != '-' && (name.front() != '0' || name.size() == 1);
    return error == std::errc() && end == name.end() && isPlain ? std::optional(number) : std::nullopt;
}

QString run(int first, int last)
{
    return first == last ? QStringLiteral("  %1").arg(first) : QStringLiteral("  %1-%2").arg(first).arg(last);
}

struct Extent {
    PntXYZ smallest, largest;
    void add(double PntXYZ::*coordinate, double value)
    {
        if (!isDefined(value))
            return;
        if (!(smallest.*coordinate <= value))
            smallest.*coordinate = value;
        if (!(largest.*coordinate >= value))
            largest.*coordinate = value;
    }
    void add(const CgPoint &point)
    {
        add(&PntXYZ::x, point.getEasting());
        add(&PntXYZ::y, point.getNorthing());
        add(&PntXYZ::z, point.getElevation());
    }
};

QString coordinates(int text, const PntXYZ &place, const CSurveyUtility &units)
{
    QString lines = CLoadStr(text);
    for (int which = 0; which < 3; ++which)
        lines = lines.arg(units.GetCoordinateLabel(which, CSurveyUtility::ShortLabel, true, 10),
            units.FormatCoordinate(place, which));
    return lines;
}

} // namespace

NumberRuns describeNumbers(const std::vector<int> &numbers)
{
    NumberRuns runs;
    QStringList used, free;
    int previous = 0, first = 0;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        const int number = numbers[i];
        if (number > previous + 1)
            free << run(previous + 1, number - 1);
        if (i == 0 || number > previous + 1)
            first = number;
        if (i + 1 == numbers.size() || numbers[i + 1] > number + 1)
            used << run(first, number);
        previous = number;
    }
    free << QStringLiteral("  %1-").arg(previous + 1);
    const QString next = QStringLiteral(",\r\n");
    return {used.join(next), free.join(next)};
}

QString DescribePointSet(const CSvPnts &points, const CSurveyUtility &units)
{
    const QString heading = CLoadStr(text::SummaryHeading);
    if (points.GetCount() == 0)
        return heading;
    Extent extent;
    std::vector<int> numbers;
    for (const CgPoint *point : points.collection()->points()) {
        extent.add(*point);
        if (const auto number = numberOf(point->rawName()))
            numbers.push_back(*number);
    }
    std::sort(numbers.begin(), numbers.end());
    const NumberRuns runs = describeNumbers(numbers);
    return heading + CLoadStr(text::SummaryCount).arg(points.GetCount())
        + coordinates(text::SummarySmallest, extent.smallest, units)
        + coordinates(text::SummaryLargest, extent.largest, units) + CLoadStr(text::SummaryUsed).arg(runs.used)
        + CLoadStr(text::SummaryFree).arg(runs.free);
}
