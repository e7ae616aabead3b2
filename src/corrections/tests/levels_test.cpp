#include "corrections/correction.h"
#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "job/notes/replaynote.h"
#include "job/notes/sitemove.h"
#include "job/replay/rawreplay.h"
#include "job/tests/jobfixture.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

/// Each of these is three times the one before, so that a sum has a digit of its own for each.
double fault(int number) { return 0.009 * std::pow(3, number); }

bool countsOnce(double sum)
{
    for (long digits = std::lround(sum / fault(0)); digits != 0; digits /= 3) {
        if (digits < 0 || digits % 3 == 2)
            return false;
    }
    return true;
}

/// Stations of a chance level, each with a peg beside it as high as itself, and another one once it has sunk. All are
/// sighted horizontally, so that a station is off by what its benchmark and the poles were.
class Level {
public:
    Level(int marks, bool areTyped) : m_marks(marks)
    {
        m_lines << "SP,PNBM,N 100.0000,E 250.0000,EL10.0090,--";
        for (int mark = 0; mark < marks; ++mark)
            m_lines << "SP,PN" + place(mark, areTyped ? truth : undefined) + ",--";
    }

    /// From BM for a peg of -1, from a typed elevation for -2. What moves, moves by as much as the station.
    void sight(int mark, int peg, double wrong)
    {
        occupy(mark);
        level(mark, peg, wrong, "Benchmark");
    }
    /// From now on, and what was measured before is right.
    void sink(int mark, double by, int peg, double wrong)
    {
        occupy(mark);
        m_sunk[mark] += by;
        level(mark, peg, wrong, "Elevation");
        for (Peg &former : m_pegs)
            former.mark = former.mark == mark ? -1 : former.mark;
    }

    /// The office gives the mark its right elevation, in place of what its last sight gave.
    void correct(int mark)
    {
        const QString name = QStringLiteral("K%1").arg(mark);
        qsizetype point = m_lines.size() - 1;
        while (point > 0 && !(isRecord(m_lines[point], "AP") && fieldOf(m_lines[point], 1) == name))
            --point;
        auto note = ReplayNote::read(m_lines[std::max<qsizetype>(point - 1, 0)].toUtf8());
        if (!note || (note->kind != ReplayNote::Benchmark && note->kind != ReplayNote::Elevation))
            return;
        note->text = QStringLiteral("Given");
        follow({.given = {{point - 1, note->line()}, {point, "AP,PN" + place(mark, truth - m_sunk[mark]) + ",--"}}});
        EXPECT_NEAR(elevationOfMark(mark), truth - m_sunk[mark], 0.0011);
    }
    /// With all that stands on the site, which had been in other heights.
    void raiseSite(double by)
    {
        const QString move = SiteMove{.rise = by, .from = {200, 100}, .to = {200, 100}}.text();
        for (const ReplayedPoint &point : replayed()) {
            const PntXYZ &place = point.record;
            m_lines << ReplayNote{ReplayNote::Remember, point.record.name, move}.line()
                    << ReplayNote{ReplayNote::Replace, point.record.name}.line()
                    << QStringLiteral("AP,PN%1,N %2,E %3,EL%4,--")
                           .arg(point.record.name)
                           .arg(place.y, 0, 'f', 4)
                           .arg(place.x, 0, 'f', 4)
                           .arg(toStored(place.z + by), 0, 'f', 4);
        }
        truth += by;
        for (Peg &peg : m_pegs)
            peg.truth += by;
    }

    void correctAll(std::mt19937 &chance)
    {
        m_wrong.emplace_back(0, "SP,PNBM,N 100.0000,E 250.0000,EL10.0000,--");
        std::ranges::shuffle(m_wrong, chance);
        for (const auto &[line, right] : m_wrong)
            follow({.given = {{line, right}}});
    }
    void expectTruth()
    {
        for (int mark = 0; mark < m_marks; ++mark)
            EXPECT_NEAR(elevationOfMark(mark), truth - m_sunk[mark], 0.0011) << "K" << mark;
        for (int peg = 0; peg < pegs(); ++peg)
            EXPECT_NEAR(elevationOfPeg(peg), m_pegs[peg].truth, 0.0011) << "H" << peg;
    }

    int pegs() const { return int(m_pegs.size()); }
    /// Measured from there, since it has sunk last.
    bool isPegOf(int mark, int peg) const { return peg >= 0 && m_pegs[peg].mark == mark; }
    /// The last record tells it.
    double elevationOfMark(int mark) const { return elevation(QStringLiteral("K%1").arg(mark)); }
    const QStringList &lines() const { return m_lines; }

private:
    struct Peg {
        int mark; // -1 once that has sunk
        double truth;
    };
    void occupy(int mark)
    {
        const QString station = QStringLiteral("K%1").arg(mark);
        m_lines << "LS,HI1.500,HR1.500"
                << "OC,OP" + place(mark, elevationOfMark(mark)) + ",--"
                << "BK,OP" + station + ",BP0,BS0.00000,BC0.00000";
        if (std::ranges::count(m_pegs, mark, &Peg::mark) > 0)
            return;
        m_lines << "SS,OP" + station + QStringLiteral(",FPH%1,AR0.00000,ZE90.00000,SD20.0000,--").arg(pegs());
        m_pegs.push_back({mark, truth - m_sunk[mark]});
    }
    void level(int mark, int peg, double wrong, const char *note)
    {
        const double from = peg < -1 ? truth
            : peg < 0                ? elevation("BM")
                                     : elevationOfPeg(peg),
                     before = elevationOfMark(mark),
                     rise = truth - m_sunk[mark] - (peg < 0 ? truth : m_pegs[peg].truth), now = from + rise + wrong;
        const auto pole
            = [rise](double wrong) { return "LS,HI1.500,HR" + QString::number(1.5 + rise + wrong, 'f', 3); };
        const QString station = QStringLiteral("K%1").arg(mark);
        const QStringList records{pole(wrong),
            "RE,OP" + station + ",FE" + QString::number(from, 'f', 3) + ",ZE90.00000,SD20.0000,--Remote elev",
            peg < -1
                ? QStringLiteral("--")
                : "--Computed,PN" + station + ",FP" + (peg < 0 ? QStringLiteral("BM") : QStringLiteral("H%1").arg(peg)),
            QStringLiteral("--QM:%1,PN").arg(note) + station, "AP,PN" + place(mark, now) + ",--"};
        std::vector<double> former;
        for (int each = 0; each < m_marks; ++each)
            former.push_back(elevationOfMark(each));
        Correction correction;
        for (const QString &record : records) {
            correction.given.emplace(m_lines.size(), record);
            m_lines << QString();
        }
        if (wrong != 0)
            m_wrong.emplace_back(m_lines.size() - records.size(), pole(0));
        follow(correction);
        EXPECT_NEAR(elevationOfMark(mark), now, 0.0011);
        for (int each = 0; each < m_marks; ++each) {
            const double is = elevationOfMark(each), move = std::abs(is - former[each]);
            EXPECT_FALSE(move > std::abs(now - before) + 0.0011) << "K" << each << " by K" << mark;
            EXPECT_TRUE(!isDefined(is) || countsOnce(is - truth + m_sunk[each])) << "K" << each << " by K" << mark;
        }
    }
    static QString place(int mark, double elevation)
    {
        return QStringLiteral("K%1,N 100.0000,E 20%1.0000,EL%2")
            .arg(mark)
            .arg(isDefined(elevation) ? elevation : -99999999, 0, 'f', 4);
    }
    double elevation(const QString &point) const
    {
        for (qsizetype line = m_lines.size(); line-- > 0;) {
            if (isRecord(m_lines[line], {"SP", "AP"}) && fieldOf(m_lines[line], 1) == point)
                return numberIn(m_lines[line], elevationField);
        }
        return undefined;
    }
    double elevationOfPeg(int peg) const
    {
        const QString name = QStringLiteral("H%1").arg(peg);
        for (const ReplayedPoint &point : replayed())
            if (point.record.name == name)
                return point.record.z;
        return undefined;
    }
    decltype(ReplayResult::points) replayed() const
    {
        return RawFiles(m_lines).replay(m_job.raw, ReplayMode::RecomputeAll, nullptr).points;
    }
    void follow(const Correction &correction)
    {
        m_lines = ::correct(m_job.raw, m_lines, correction, nullptr).change().after;
    }

    double truth = 10;
    const int m_marks;
    Job m_job;
    QStringList m_lines;
    std::vector<Peg> m_pegs;
    std::map<int, double> m_sunk;
    std::vector<std::pair<qsizetype, QString>> m_wrong; // records, and what is right there
};

} // namespace

// K1 has sunk since others were measured from it.
TEST(Levels, AMarkWithANewElevationFromNowOnRestsOnThePegThatGaveIt)
{
    Level level(2, false);
    level.sight(0, -1, fault(2));
    level.sink(1, 0, 0, 0);
    level.sight(0, -1, 0);
    EXPECT_NEAR(level.elevationOfMark(1), level.elevationOfMark(0), 0.0011);
}

// What it gave before it sank is right.
TEST(Levels, AStationWithANewElevationFromNowOnTakesNothingAlong)
{
    Level level(3, false);
    level.sight(0, -1, 0);
    level.sight(1, 0, 0);
    const double before = level.elevationOfMark(1);
    level.sink(0, 0, -1, fault(2));
    level.sight(2, 0, 0);
    EXPECT_NEAR(level.elevationOfMark(1), before, 0.0011);
    std::mt19937 chance(0);
    level.correctAll(chance);
    level.expectTruth();
}

// Levels that close on any of their stations, and go on from there, also on a site that was raised since.
TEST(Levels, CountEachCorrectionOnce)
{
    for (unsigned game = 0; game < 100 && !testing::Test::HasFailure(); ++game) {
        std::mt19937 chance(game);
        const auto below = [&chance](int end) { return int(chance() % unsigned(end)); };
        const int marks = 2 + below(4);
        Level level(marks, below(4) == 0);
        auto wrong = [&, faults = 0]() mutable { return below(2) == 0 ? 0 : fault(++faults); };
        level.sight(0, -1 - below(2), wrong());
        for (int mark = 1; mark < marks; ++mark)
            level.sight(mark, mark - 1, wrong());
        for (int more = below(6); more > 0; --more) {
            const int mark = below(marks), peg = below(level.pegs() + 2) - 2;
            if (below(4) == 0)
                level.raiseSite(below(2) == 0 ? 0.031 : 47.284);
            if (below(4) == 0)
                level.correct(below(marks));
            if (below(3) == 0)
                level.sink(mark, 0.007 * (1 + below(9)), peg, wrong());
            else if (!level.isPegOf(mark, peg))
                level.sight(mark, peg, wrong());
        }
        const QString before = level.lines().join('\n');
        level.correctAll(chance);
        level.expectTruth();
        if (testing::Test::HasFailure())
            ADD_FAILURE() << "game " << game << '\n'
                          << before.toStdString() << "\n\nthen\n"
                          << level.lines().join('\n').toStdString();
    }
}
