// Days of a crew with its own base, as chance has them, from what the surveyor taps to what its rover hears. The truth
// is known here: each point lies where it truly is, or was named before.
#include "basecrew.h"
#include "project/tests/baseedit.h"

#include <cmath>
#include <random>

namespace {

class CrewDays {
public:
    explicit CrewDays(unsigned seed) : m_random(seed), m_isFitted(pick(3) > 0)
    {
        const PntXYZ middle = m_crew.onGrid(m_crew.mark);
        if (m_isFitted)
            m_crew.site = {middle.x, middle.y, 5000, 10000, some(30), 1 + some(0.0005), some(20)};
    }

    void run()
    {
        beginDay();
        setUp(true);
        work(2);
        if (m_isFitted)
            m_crew.fitToControl();
        work(1);
        correct();
        look("the first day");
        for (int day = 1 + pick(3); day > 0; --day) {
            if (pick(4) == 0) {
                comeBack();
            } else {
                beginDay();
                setUp(false);
            }
            work(2);
            correct();
            look("a day on");
        }
        if (m_isAverage)
            return;
        workFromOtherMark();
        workOnNextLot();
    }

private:
    double some(double most) { return std::uniform_real_distribution<double>(-most, most)(m_random); }
    int pick(int count) { return int(m_random() % unsigned(count)); }
    PntXYZ someWay(double most) { return {some(most), some(most), some(most)}; }
    GeodeticPosition somewhere() { return m_crew.at(some(800), some(800), some(30)); }
    static double rounded(double height) { return std::round(height * 1000) / 1000; }
    bool isTrueHeight() const { return std::abs(m_crew.profile.Antenna.AntHeight - m_height) < 1e-6; }

    void work(int count)
    {
        for (; count > 0; --count)
            m_crew.measure(QString("T%1").arg(++m_points), somewhere());
    }

    /// The receiver was switched off, and stands on another tripod.
    void beginDay()
    {
        m_crew.job().now = [day = ++m_day] { return QDateTime::currentDateTime().addDays(day); };
        m_crew.gnss.Disconnect();
        m_crew.receiver.restart();
        m_height = rounded(1.5 + some(0.4));
        m_crew.setPole(m_height);
        m_crew.profile.Antenna.AntHeight = pick(2) ? m_height : rounded(m_height + some(0.3));
        m_crew.connect();
    }
    /// It worked on meanwhile.
    void comeBack()
    {
        m_crew.gnss.Disconnect();
        m_crew.connect();
        m_crew.expectPhase(BaseCourse::Sending);
    }
    void setUp(bool isFirst)
    {
        const int kind = pick(3);
        const GeodeticPosition mark = placeOf(m_crew.receiver.world().mark);
        m_isSlip = kind > 0 && pick(2);
        BasePlace place{.mark = m_isSlip ? shifted(mark, someWay(2)) : mark};
        if (kind == 0) {
            place.origin = BasePlace::Averaged;
            place.mark = shifted(raised(mark, m_height - m_crew.profile.Antenna.AntHeight), someWay(6));
        } else if (kind == 1 && isFirst) {
            place.origin = BasePlace::OnGrid;
            m_crew.type("1", m_crew.onGrid(place.mark));
            place.point = m_crew.points.pointRecord("1");
        }
        m_isAverage = kind == 0 && (isFirst || m_isAverage);
        use(place);
    }
    void use(const BasePlace &place)
    {
        ASSERT_TRUE(m_crew.base->setUp(place));
        m_crew.start();
        expectAsRecorded("set up");
    }

    void correct()
    {
        if (!isTrueHeight()) {
            if (pick(2))
                m_crew.setHeight(m_height);
            else
                edit("AH,DC1", {{"MA", m_height}, {"RA", m_height + m_crew.receiver.world().phaseCentre}});
            expectAsRecorded("its height is corrected");
            EXPECT_TRUE(isTrueHeight()) << m_crew.profile.Antenna.AntHeight << " for " << m_height;
            work(1);
        }
        if (!std::exchange(m_isSlip, false))
            return;
        const GeodeticPosition mark = placeOf(m_crew.receiver.world().mark);
        const int door = pick(3);
        if (door == 0)
            use({.mark = mark});
        else if (door == 1 || m_isFitted || m_crew.base->place()->origin != BasePlace::OnGrid)
            edit("BP,", {{"LA", mark.latitude}, {"LN", mark.longitude}, {"HT", mark.height}});
        else
            m_crew.type("1", m_crew.onGrid(mark));
        expectAsRecorded("its place is corrected");
        m_crew.expectMisfit(0);
        work(1);
    }
    void edit(const QByteArray &kind, const std::map<QString, double> &numbers)
    {
        const auto word = correctLast(m_crew.project, kind, numbers);
        ASSERT_TRUE(word);
        ASSERT_FALSE(BaseRecords(m_crew.project).record(*word));
    }
    /// What rovers hear of the base is what the project's records say of it.
    void expectAsRecorded(const char *when)
    {
        std::vector<BaseRecords::Base> bases;
        const auto misfit = [&] {
            bases.clear();
            EXPECT_FALSE(BaseRecords(m_crew.project).bases(bases));
            const ReceiverWorld world = m_crew.receiver.world();
            const auto &base = bases.back();
            return world.broadcast
                ? metresBetween(placeOf(world.broadcast->antenna), raised(base.mark, base.antennaHeight))
                : undefined;
        };
        m_crew.settle();
        EXPECT_TRUE(m_crew.wait([&] { return misfit() < exact; })) << when << ": " << misfit();
        m_crew.expectPhase(BaseCourse::Sending);
    }

    void look(const char *when)
    {
        if (m_isAverage && !m_isFitted)
            return; // points lie metres off together, as the surveyor was told
        m_crew.expectTruth(when);
        ASSERT_FALSE(SiteFit(m_crew.project).apply(m_crew.positions));
        m_crew.expectTruth(when);
    }
    void workFromOtherMark()
    {
        const GeodeticPosition other = m_crew.at(400 + some(300), some(800), some(30));
        m_crew.receiver.with([&](ReceiverWorld &world) {
            world.mark = {other.latitude, other.longitude, other.height};
        });
        beginDay();
        m_isSlip = pick(2);
        use({.mark = m_isSlip ? shifted(other, someWay(2)) : other});
        work(2);
        correct();
        look("another mark");
    }
    /// The next lot has a project of its own, on the bare grid. What is corrected in one of them counts in both.
    void workOnNextLot()
    {
        const GeodeticPosition mark = placeOf(m_crew.receiver.world().mark);
        beginDay();
        m_isSlip = pick(2);
        use({.mark = m_isSlip ? shifted(mark, someWay(2)) : mark});
        work(1);
        m_crew.newProject("Next");
        changeLot();
        work(2);
        const bool isCorrectedAtHome = pick(2);
        if (!isCorrectedAtHome) {
            correct();
            look("the next lot");
        }
        m_crew.openProject("Mill Lane");
        changeLot();
        if (isCorrectedAtHome)
            correct();
        work(1);
        look("back on the first lot");
        m_crew.openProject("Next");
        changeLot();
        work(1);
        look("the next lot again");
    }
    void changeLot()
    {
        std::swap(m_crew.truth, m_otherTruth);
        std::swap(m_crew.site, m_otherSite);
        m_crew.settle();
    }

    std::mt19937 m_random;
    Crew m_crew;
    bool m_isFitted;
    double m_height = 0; // true, of the antenna's reference point
    bool m_isAverage = false, m_isSlip = false;
    int m_points = 0, m_day = 0;
    std::map<QString, GeodeticPosition> m_otherTruth;
    LocalTransformation m_otherSite;
};

} // namespace

TEST(BaseCourse, HoldsWhateverTheDaysBring)
{
    const int jobs = qEnvironmentVariableIntValue("QUILLMARK_DAYS");
    for (unsigned seed = 0; seed < unsigned(jobs ? jobs : 8); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        CrewDays(seed).run();
    }
}

TEST(BaseCourse, FollowsItsRecordsThoughTheyRoundItsAntennaToMillimetres) { CrewDays(252).run(); }
