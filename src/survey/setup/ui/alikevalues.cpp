#include "survey/setup/ui/alikevalues.h"

#include "corrections/benchmarksights.h"
#include "corrections/editedrecords.h"
#include "corrections/presentsite.h"
#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "datamodel/points/pointorigin.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "shell/ui/workbench.h"
#include "text_control.h"
#include "text_setup.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

/// On which the records tell the value that may be right there.
static QStringList daysOfAlike(const RecordChange &change)
{
    QStringList days;
    QDate day;
    qsizetype above = 0;
    for (const auto &[line, record] : change.alike) {
        for (; above < line; ++above) {
            if (isRecord(change.before[above], "JB"))
                day = QDate::fromString(fieldOf(change.before[above], 2), QStringLiteral("MM-dd-yyyy"));
        }
        if (const QString shown = CSurveyUtility::FormatDate(day.startOfDay()); !shown.isEmpty())
            days << shown;
    }
    days.removeDuplicates();
    return days;
}

/// By how much the site was raised since the sight that is corrected in the records. The surveyor has its elevation
/// before him, else those of now.
static double riseSinceCorrected(const RecordChange &change, const PresentSite &site)
{
    if (change.before.contains(QString())) // a new sight
        return 0;
    qsizetype line = 0;
    while (line < change.before.size() && (change.before[line] == change.after[line] || isRemark(change.before[line])))
        ++line;
    return site.riseSince(line);
}

/// Empty where another value than a benchmark's may be right.
static QString questionOnBenchmarks(const CSurveyUtility &units, const RecordChange &change, const QString &points)
{
    constexpr int elevation = 2;
    if (!std::ranges::all_of(change.alike, [](const auto &alike) { return isRecord(alike.second, "RE"); }))
        return {};
    const PresentSite site(change.after);
    const double rise = riseSinceCorrected(change, site);
    QStringList then, now;
    for (const auto &[line, corrected] : change.alike) {
        const double raised = site.riseSince(line) - rise;
        then << units.FormatDistance(numberIn(change.after[line], elevation) + raised);
        now << units.FormatDistance(numberIn(corrected, elevation) + raised);
    }
    then.removeDuplicates();
    now.removeDuplicates();
    return CLoadStr(text::BenchmarkAskOther).arg(shortList(then), points, shortList(now));
}

/// Typed points that keep the elevation in doubt. What was levelled follows its station, and so do those that `move`.
static QStringList benchmarksThatStay(const CSvPnts &points, const RecordChange &change, const QStringList &move)
{
    constexpr int elevation = 2;
    constexpr double rounding = 0.0006;
    const RenamedPoints renamed(change.before);
    const RecordsAhead ahead(change.before);
    const PresentSite site(change.after);
    QStringList found;
    for (const auto &[line, corrected] : change.alike) {
        const CgPointQM *point = points.FindPoint(renamed.nameSince(line, ahead.benchmarkBehind(line)));
        if (point && !PointOrigin::isOfTheField(point->getRole()) && !move.contains(point->getName())
            && std::abs(point->getElevation() - numberIn(site.lines()[line], elevation)) < rounding)
            found << point->getName();
    }
    found.removeDuplicates();
    return found;
}

bool wereWrongToo(Workbench &bench, const QString &title, const Consequences &found, const RecordChange &change)
{
    QStringList points = found.alike;
    points.removeIf(
        [&bench](const QString &name) { return !bench.points.PointExists(bench.points.nameInRecords(name)); });
    if (points.isEmpty())
        return false;
    QString ofBenchmarks = questionOnBenchmarks(bench.units, change, shortList(points));
    if (!ofBenchmarks.isEmpty()) {
        if (const QStringList staying = benchmarksThatStay(bench.points, change, points); !staying.isEmpty())
            ofBenchmarks += QStringLiteral("\n\n") + CLoadStr(text::BenchmarkStays).arg(shortList(staying));
        return CPrompt(title).AskYesNo(
                   ofBenchmarks, 0, {}, CLoadStr(text::BenchmarkOtherWrong), CLoadStr(text::RawAlikeRight))
            == 1;
    }
    const QStringList days = daysOfAlike(change);
    const QString question = days.isEmpty() ? CLoadStr(text::RawAskAlike).arg(shortList(points))
                                            : CLoadStr(text::RawAskAlikeOn).arg(shortList(points), shortList(days));
    return CPrompt(title).AskYesNo(question, 0, {}, CLoadStr(text::RawAlikeWrong), CLoadStr(text::RawAlikeRight)) == 1;
}

bool wereMarksWrongToo(
    const QString &title, const RecordChange &change, bool werePointsWrong, const std::vector<qsizetype> &more)
{
    const QStringList &lines = change.before;
    const auto isBacksight = [&lines](qsizetype sight) { return isRecord(lines[sight], {"BK", "BR"}); };
    const bool areBacksights = std::ranges::all_of(change.alikeMarks, isBacksight);
    if (areBacksights && !werePointsWrong) // no place rests on them
        return false;
    const RenamedPoints renamed(lines);
    const RecordsAhead ahead(lines);
    QStringList marks;
    bool isAnyTyped = false;
    std::vector<qsizetype> sights = more;
    sights.insert(sights.end(), change.alikeMarks.begin(), change.alikeMarks.end());
    for (const qsizetype sight : sights) {
        const QString name = isRecord(lines[sight], "RE") ? ahead.benchmarkBehind(sight)
                                                          : fieldOf(lines[sight], isBacksight(sight) ? 2 : 1).trimmed();
        isAnyTyped = isAnyTyped || name.isEmpty();
        if (!name.isEmpty())
            marks << renamed.nameSince(sight, name);
    }
    marks.removeDuplicates();
    if (isAnyTyped)
        marks.prepend(CLoadStr(text::HeightOfBenchmark));
    return !marks.isEmpty()
        && CPrompt(title).AskYesNo(
               CLoadStr(areBacksights ? text::RawAskBacksights : text::RawAskMarks).arg(shortList(marks)), 0, {},
               CLoadStr(text::RawAlikeWrong), CLoadStr(text::RawAlikeRight))
        == 1;
}

QString remarkOnStationsBehind(const CSurveyUtility &units, const RecordChange &change)
{
    const DoubtfulStations doubtful = doubtfulBehind(change, units);
    return doubtful.names.isEmpty() ? QString()
                                    : QStringLiteral("\n\n")
            + CLoadStr(text::BenchmarkBehind).arg(shortList(doubtful.names), units.FormatDistance(doubtful.error));
}
