// Two crews do the same work on the same days. One has typed wrong heights and coordinates, and corrects them later, in
// any record that tells them and in any order. Then both jobs are the same, record for record.
#include "flatearth.h"
#include "randomdays.h"
#include "silentsurveyor.h"

#include "corrections/adjustedtraverse.h"
#include "corrections/giver.h"
#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "corrections/resection.h"
#include "foundation/files/freename.h"
#include "instrument/reading.h"
#include "job/jobstate.h"
#include "job/raw/gnsspointrecord.h"
#include "job/replay/rawreplay.h"
#include "project/reduction.h"
#include "project/settings/unitchoice.h"
#include "survey/control/multiset.h"
#include "survey/control/rawedit.h"
#include "survey/setup/setupcommit.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/stakeresult.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

namespace {

/// What a crew types, as it truly is and as the careless one has it. No two wrong values are alike.
struct Typed {
    double truth = 0;
    double careless = 0;
};

class Crew {
public:
    Crew(bool isCareless, double scale) : m_isCareless(isCareless)
    {
        m_settings.defaults.scaleFactor = scale;
        EXPECT_TRUE(m_project.CreateProject(m_folder.filePath("Site")));
        m_project.rawFile().WriteUnits(0, unit::Metre, unit::Dms, scale, false);
    }
    double type(const Typed &value) const { return m_isCareless ? value.careless : value.truth; }

    void key(const QString &name, const PntXYZ &truth, const PntXYZ &careless)
    {
        Pnt point(m_isCareless ? careless : truth);
        point.name = name;
        ASSERT_FALSE(points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
    }
    void setUp(const QString &station, const QString &backsight, const Typed &instrument, const Shot &sight,
        bool hasStayed, const StationControl &control = {})
    {
        if (!hasStayed)
            endSetup(points(), m_project.job());
        SetupRecord setup{.orientation = COrientate(&points()), .hasStayed = hasStayed};
        setup.orientation.SetOccupiedPoint(station);
        setup.orientation.restOn(control);
        setup.orientation.SetBacksightPoint(backsight);
        setup.orientation.instrumentHeight = type(instrument);
        setup.orientation.backsightShot = sight;
        ASSERT_FALSE(putSetupInForce(setup, {}, points(), m_project.job()));
    }
    void findStation(
        const QString &name, const QStringList &control, const std::vector<Shot> &sights, const Typed &instrument)
    {
        endSetup(points(), m_project.job());
        CResection resection;
        resection.instrumentHeight = type(instrument);
        for (qsizetype i = 0; i < control.size(); ++i)
            resection.AddObservation(*points().pointRecord(control[i]), sights[std::size_t(i)]);
        ASSERT_TRUE(resection.Compute(reductionRules(m_project.job()))) << qPrintable(resection.message);
        Pnt station = resection.GetStationPoint();
        station.name = name;
        RawRecords records = m_project.rawFile().records();
        resection.writeRecords(records, m_project.job().units);
        records.WriteStorePoint(station);
        ASSERT_FALSE(points().AddOrReplacePoint(
            {.record = station, .origin = PointOrigin::station(resection.instrumentHeight)}, records));
        setUp(name, control.first(), instrument, sights.front(), false, resection.control());
    }
    void shoot(const QString &name, const Shot &shot, bool isLeg = false)
    {
        JobState &job = m_project.job();
        const auto place = reduceObservation(shot, job.orientation, reductionRules(job));
        ASSERT_TRUE(place);
        Pnt point(*place);
        point.name = name;
        RawRecords records = m_project.rawFile().records();
        const Pnt station = *job.orientation.GetOccupiedPoint();
        isLeg ? records.WriteTraverse(station, point, shot, true) : records.WriteSideshot(station, point, shot);
        ASSERT_FALSE(points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround)}, records));
    }
    void adjustTraverse(const QString &end, const QString &known)
    {
        for (const auto kind : {TraverseAdjustment::Coordinates, TraverseAdjustment::Elevations}) {
            Sights sights;
            followTraverse(points(), m_project.job(), &sights);
            const TraverseAdjustment adjustment{kind,
                {.kind = TraverseClosing::OnForesight, .backsight = *points().pointRecord(known)},
                traverseTo(end, sights)};
            const Traverse measured{pointsOf(adjustment.traverse, sights, points()), adjustment.closing,
                kind == TraverseAdjustment::Elevations};
            RawRecords records = m_project.rawFile().records();
            adjustment.write(records, adjustment.adjust(measured));
            ASSERT_FALSE(m_project.Adjust(records));
        }
    }

    void measure(const QString &name, const PntXYZ &truth, const Typed &antenna)
    {
        Pnt point(truth);
        point.name = name;
        point.z += antenna.truth - type(antenna);
        GnssPointRecord record;
        record.latitude = FlatEarth::latitude(point);
        record.longitude = FlatEarth::longitude(point);
        record.height = point.z + FlatEarth::geoid;
        record.measuredAntennaHeight = type(antenna);
        RawRecords records = m_project.rawFile().records();
        records.WriteGnssStatistics(point, type(antenna), record);
        ASSERT_FALSE(
            points().AddOrReplacePoint({.record = point,
                                           .origin = PointOrigin::measured(PointOrigin::OfGround),
                                           .position = GnssPosition{record.latitude, record.longitude, record.height}},
                records));
    }
    void stake(const QString &design, const QString &name, const Shot &shot)
    {
        JobState &job = m_project.job();
        Pnt staked(*reduceObservation(shot, job.orientation, reductionRules(job)));
        staked.name = name;
        const Guide guide(StakeTarget::ofPoint(*points().pointRecord(design)));
        RawRecords records = m_project.rawFile().records();
        writeStake(records, job, RecordStakeResult(staked, guide, {}, job.units), {.place = staked, .shot = shot});
        ASSERT_FALSE(points().AddOrReplacePoint({.record = staked, .origin = PointOrigin::staked(design)}, records));
    }
    void beginNewFile()
    {
        m_surveyor.review = [](ProjectFiles &files) {
            files.rawFile = freeName(files.place.folder, "Site.raw");
            files.startsNewRawFile = true;
        };
        ASSERT_TRUE(m_project.OnOpenDocument(m_folder.filePath("Site")));
        m_surveyor.review = {};
    }

    /// In one of the records that tell it, of whichever file.
    void correct(const QString &wrong, const QString &right, std::mt19937 &random)
    {
        if (wrong.startsWith("SF") && random() % 2) { // where he chooses units
            UnitChoice units = m_project.units();
            units.scaleFactor = right.mid(2).toDouble();
            ASSERT_FALSE(correctReduction(m_project, units, [](const Consequences &) { return true; }));
            return;
        }
        const RawFiles files = records();
        std::vector<qsizetype> doors;
        for (qsizetype line = 0; line < files.lines.size(); ++line) {
            if (isEditableRecord(files.lines[line]) && files.lines[line].contains(wrong))
                doors.push_back(line);
        }
        if (doors.empty())
            return; // another correction has reached it
        const qsizetype line = doors[random() % doors.size()];
        Correction correction = correctionOf(
            m_project.rawFile(), files.lines, line, QString(files.lines[line]).replace(wrong, right), &m_earth);
        correction.takesAlike = correction.takesMarks
            = true; // as the surveyor answers, who has typed it into all of them
        QString backup;
        ASSERT_FALSE(files.write(m_project.rawFile(), ::correct(m_project.rawFile(), files.lines, correction, &m_earth),
            "A correction", false, backup));
        QFile::remove(backup);
        ASSERT_FALSE(m_project.Replay(ReplayMode::RestoreState));
        ASSERT_FALSE(m_project.Replay(ReplayMode::RecomputeAll));
    }
    /// A record that says what it said changes no other.
    void expectNothingByItself(std::mt19937 &random)
    {
        const QStringList lines = records().lines;
        const qsizetype line = qsizetype(random() % unsigned(lines.size()));
        const Corrected same = ::correct(m_project.rawFile(), lines,
            correctionOf(m_project.rawFile(), lines, line, lines[line], &m_earth), &m_earth);
        EXPECT_EQ(same.change().after, lines) << qPrintable(lines[line]);
        EXPECT_TRUE(same.change().inserted.empty()) << qPrintable(lines[line]);
    }
    RawFiles records()
    {
        RawFiles files;
        EXPECT_FALSE(files.read(m_project.rawFile()));
        return files;
    }
    QString cutSheet()
    {
        const QString path = m_folder.filePath("cut.csv");
        EXPECT_FALSE(WriteStakeReport(points(), StakeReportType::Points, m_project.job().units, path));
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return QString::fromUtf8(file.readAll());
    }
    CSvPnts &points() { return m_project.points(); }

private:
    const bool m_isCareless;
    QTemporaryDir m_folder;
    ProgramSettings m_settings;
    SilentSurveyor m_surveyor;
    CQuillmarkDoc m_project{m_settings, m_folder.filePath("settings.ini"), m_surveyor};
    FlatEarth m_earth;
};

/// The work of a day, as it truly is.
class Day {
public:
    explicit Day(unsigned seed) : careless(true, seed % 3 ? 1 : wrongScale), m_random(seed)
    {
        if (seed % 3 == 0)
            m_corrections.emplace_back(QString::asprintf("SF%.6f", wrongScale), "SF1.000000");
        for (int corner = 0; corner < 4; ++corner) {
            const PntXYZ truth{1000. + 300 * (corner % 2), 2000. + 300 * (corner / 2), 100. + corner};
            PntXYZ careless = truth;
            if (pick(3) == 0)
                careless.z += 0.001 * (100 + ++m_values);
            type(corners[corner], truth, careless);
        }
    }
    void work()
    {
        m_isOnFaceTwo = pick(3) == 0;
        const int step = pick(17);
        if (step == 0 || m_station.isEmpty())
            occupy();
        else if (step == 1)
            findStation();
        else if (step == 2)
            orient(true);
        else if (step == 3)
            m_pole = typeHeight();
        else if (step == 4)
            m_antenna = typeHeight();
        else if (step < 7)
            measure();
        else if (step < 9)
            stake();
        else if (step == 9 && pick(3) == 0)
            beginNewFile();
        else if (step == 16)
            runTraverse();
        else
            shoot();
    }
    /// One after the other, in any order. Some are taken back, and made again.
    void correct()
    {
        std::ranges::shuffle(m_corrections, m_random);
        for (const auto &[wrong, right] : m_corrections) {
            careless.correct(wrong, right, m_random);
            if (pick(4) == 0) {
                careless.correct(right, wrong, m_random);
                careless.correct(wrong, right, m_random);
            }
        }
        for (int trial = 0; trial < 3; ++trial)
            careless.expectNothingByItself(m_random);
    }

    static constexpr double wrongScale = 0.9996;
    const QStringList corners{"C0", "C1", "C2", "C3"};
    Crew careful{false, 1}, careless;

private:
    int pick(int count) { return int(m_random() % unsigned(count)); }
    Typed typeHeight()
    {
        const double truth = 1 + 0.007 * ++m_values;
        const Typed height{truth, pick(2) ? truth : truth + 0.5};
        return height;
    }
    void type(const QString &name, const PntXYZ &truth, const PntXYZ &wrong)
    {
        m_truth[name] = truth;
        careful.key(name, truth, truth);
        careless.key(name, truth, wrong);
        if (wrong.z != truth.z)
            note(name + ",N %1,E %2,EL", truth, wrong);
    }
    void note(const QString &record, const PntXYZ &truth, const PntXYZ &wrong)
    {
        const auto text = [&](const PntXYZ &place) {
            return record.arg(place.y, 0, 'f', 4).arg(place.x, 0, 'f', 4) + QString::number(place.z, 'f', 4);
        };
        m_corrections.emplace_back(text(wrong), text(truth));
    }
    void note(const char *key, const Typed &height)
    {
        const auto text = [key](double value) { return QString(key).arg(value, 0, 'f', 3); };
        if (height.careless != height.truth)
            m_corrections.emplace_back(text(height.careless), text(height.truth));
    }
    QString anyCorner(const QString &but)
    {
        for (;;) {
            const QString corner = corners[pick(4)];
            if (corner != but)
                return corner;
        }
    }
    /// As the instrument sees it, without an error. The pole's height is the one that its crew has typed.
    std::pair<Shot, Shot> sight(const PntXYZ &target, const Typed &pole) const
    {
        const double across = std::hypot(target.x - m_place.x, target.y - m_place.y),
                     up = target.z + pole.truth - m_place.z - m_instrument.truth;
        const Shot shot{normang(azm(m_place, target) - m_zero), cogo_radToDeg(std::atan2(across, up)),
            std::hypot(across, up), pole.truth};
        Shot other = shot;
        other.targetHeight = pole.careless;
        return m_isOnFaceTwo ? std::pair(ToOtherFace(shot), ToOtherFace(other)) : std::pair(shot, other);
    }
    void orient(bool hasStayed)
    {
        const auto [right, wrong] = sight(m_truth[m_backsight], m_prism);
        careful.setUp(m_station, m_backsight, m_instrument, right, hasStayed);
        careless.setUp(m_station, m_backsight, m_instrument, wrong, hasStayed);
    }
    void begin(const PntXYZ &place)
    {
        m_place = place;
        m_zero = pick(360);
        m_instrument = typeHeight();
        note("LS,HI%1", m_instrument);
    }
    void beginNewFile()
    {
        for (Crew *crew : {&careful, &careless})
            crew->beginNewFile();
        m_station.clear();
    }
    void measure()
    {
        if (std::exchange(m_notedAntenna, m_antenna.truth) != m_antenna.truth)
            note("MA%1,ME2,RA%1", m_antenna);
        const QString name = "G" + QString::number(++m_names);
        const PntXYZ place{1000. + pick(300), 2000. + pick(300), 100. + pick(5)};
        m_truth[name] = place;
        for (Crew *crew : {&careful, &careless})
            crew->measure(name, place, m_antenna);
    }
    void stake()
    {
        const QString design = anyCorner(m_station), name = "S" + design;
        if (!m_staked.insert(name).second) // of two stakes the better one counts, and that was another one
            return;
        PntXYZ place = m_truth[design];
        place.x += 0.01 * pick(5);
        place.z += 0.1 * pick(5);
        notePole();
        const auto [right, wrong] = sight(place, m_pole);
        careful.stake(design, name, right);
        careless.stake(design, name, wrong);
    }
    void notePole()
    {
        if (std::exchange(m_notedPole, m_pole.truth) != m_pole.truth)
            note("HR%1", m_pole);
    }
    void occupy()
    {
        m_station = pick(2) ? anyCorner({}) : std::next(m_truth.begin(), pick(int(m_truth.size())))->first;
        const PntXYZ place = m_truth[m_station];
        do {
            m_backsight = anyCorner(m_station);
        } while (dist(place, m_truth[m_backsight]) < 50);
        begin(place);
        orient(false);
    }
    void findStation()
    {
        m_station = "F" + QString::number(++m_names);
        begin({1100. + pick(100), 2100. + pick(100), 101});
        m_truth[m_station] = m_place;
        const QStringList control{corners[0], corners[1], corners[3]};
        m_backsight = control.first();
        std::vector<Shot> right, wrong;
        for (const QString &name : control) {
            const auto [one, other] = sight(m_truth[name], m_prism);
            right.push_back(one);
            wrong.push_back(other);
        }
        careful.findStation(m_station, control, right, m_instrument);
        careless.findStation(m_station, control, wrong, m_instrument);
    }
    void shoot()
    {
        const PntXYZ place{1000. + pick(300), 2000. + pick(300), 100. + pick(5)};
        if (std::hypot(place.x - m_place.x, place.y - m_place.y) >= 5)
            shoot(place, false);
    }
    QString shoot(const PntXYZ &place, bool isLeg)
    {
        const QString name = QString::number(++m_names);
        m_truth[name] = place;
        notePole();
        const auto [right, wrong] = sight(place, m_pole);
        careful.shoot(name, right, isLeg);
        careless.shoot(name, wrong, isLeg);
        return name;
    }
    /// From one corner to another, where the prism stands a little beside the mark.
    void runTraverse()
    {
        m_station = anyCorner({});
        m_backsight = anyCorner(m_station);
        const QString known = anyCorner(m_station);
        begin(m_truth[m_station]);
        orient(false);
        for (int leg = 0; leg < 2; ++leg) {
            const QString next = shoot({1100. + 60 * leg + pick(30), 2120. + pick(60), 100. + pick(5)}, true);
            m_backsight = std::exchange(m_station, next);
            begin(m_truth[m_station]);
            orient(false);
        }
        PntXYZ beside = m_truth[known];
        beside.x += 0.001 * pick(30);
        beside.z += 0.001 * pick(30);
        const QString end = shoot(beside, true);
        for (Crew *crew : {&careful, &careless})
            crew->adjustTraverse(end, known);
    }

    std::mt19937 m_random;
    int m_values = 0, m_names = 0;
    std::map<QString, PntXYZ> m_truth;
    std::set<QString> m_staked;
    QString m_station, m_backsight;
    PntXYZ m_place;
    double m_zero = 0, m_notedPole = 2, m_notedAntenna = 2;
    bool m_isOnFaceTwo = false;
    Typed m_instrument, m_pole{2, 2}, m_antenna{2, 2};
    const Typed m_prism{1.3, 1.3};
    std::vector<std::pair<QString, QString>> m_corrections;
};

/// Angles are packed: 137.02000 comes right after 137.01599.
double numberOf(const QString &field, bool *isNumber = nullptr)
{
    const double number = field.mid(2).toDouble(isNumber);
    if (!QStringList{"AR", "BC", "BS", "CR", "ZE"}.contains(field.left(2)))
        return number;
    const double degrees = std::trunc(number), minutes = std::trunc((number - degrees) * 100 + 1e-7);
    return degrees + minutes / 60 + ((number - degrees) * 100 - minutes) / 36;
}

/// Without remarks and times. Sights are read to a second and coordinates written to a tenth of a millimetre.
bool isSameRecord(const QString &one, const QString &other)
{
    const QStringList fields = one.split(','), others = other.split(',');
    const auto isSame = [](const QString &a, const QString &b) {
        bool isNumber = false;
        const double number = numberOf(a, &isNumber);
        return a == b || a.startsWith("TM")
            || (isNumber && a.left(2) == b.left(2) && std::abs(number - numberOf(b)) < 0.0012);
    };
    return std::ranges::equal(fields, others, isSame);
}

/// Where a row of the cut sheet has its stake. The design stays the one for which it was staked.
std::array<double, 3> stakeIn(const QString &row)
{
    const QStringList cells = row.split(',');
    const auto cell = [&cells](int number) { return cells.value(number).toDouble(); };
    return {cell(3) - cell(6), cell(4) - cell(7), cell(5) - cell(2)};
}

bool haveSameStake(const QString &one, const QString &other)
{
    return one.section(',', 0, 1) == other.section(',', 0, 1)
        && std::ranges::equal(
            stakeIn(one), stakeIn(other), [](double a, double b) { return std::abs(a - b) < 0.0022; });
}

} // namespace

TEST(TwoCrews, EndWithTheSameRecordsOnceTheCarelessOneHasCorrectedAll)
{
    const RandomDays days(10, 30);
    for (int seed = days.first; seed < days.end && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Day day{unsigned(seed)};
        for (int step = 0; step < days.steps && !HasFailure(); ++step)
            day.work();
        day.correct();
        QStringList right = day.careful.records().lines, corrected = day.careless.records().lines;
        const bool isAdjusted = std::ranges::any_of(right, isAdjustment);
        for (QStringList *lines : {&right, &corrected})
            lines->removeIf([isAdjusted](const QString &line) {
                // What was told at a stake stays as it was told, and where a station lay before it was adjusted.
                return line.startsWith("--") || isRecord(line, {"JB", "CF", "DE", "SD"})
                    || (isAdjusted && isRecord(line, {"OC", "BK"}));
            });
        ASSERT_EQ(corrected.size(), right.size());
        for (qsizetype line = 0; line < right.size(); ++line)
            EXPECT_TRUE(isSameRecord(corrected[line], right[line]))
                << qPrintable(corrected[line]) << " for " << qPrintable(right[line]);
        const QString sheet = day.careless.cutSheet(), rightSheet = day.careful.cutSheet();
        EXPECT_TRUE(std::ranges::equal(sheet.split('\n'), rightSheet.split('\n'), haveSameStake)) << qPrintable(
            sheet) << "for\n" << qPrintable(rightSheet);
        if (HasFailure())
            ADD_FAILURE() << qPrintable(day.careless.records().lines.join('\n'));
    }
}
