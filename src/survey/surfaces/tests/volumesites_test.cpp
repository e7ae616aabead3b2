#include "project/tests/openproject.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/unsureground.h"

#include <QRegularExpression>

#include <random>

namespace {

using Heights = std::function<double(double, double)>;
using Area = std::array<double, 4>; // west, south, east, north
using Points = std::vector<PntXYZ>;

/// What was measured on a day, or imported.
struct Day {
    int number;
    Points points;
    std::vector<std::vector<std::size_t>> lines = {}; // numbers of these
    bool isList = false;
    bool isSavedAfter = false; // as the volume's other surface
};

struct Site {
    const char *name;
    std::vector<Day> days;
    Heights now;
    double base;
    Area area;

    /// The true one, by adding up small columns.
    double volume() const
    {
        const auto [west, south, east, north] = area;
        constexpr int steps = 400;
        const double wide = (east - west) / steps, high = (north - south) / steps;
        double sum = 0;
        for (int i = 0; i < steps; ++i)
            for (int j = 0; j < steps; ++j)
                sum += (now(west + (i + 0.5) * wide, south + (j + 0.5) * high) - base) * wide * high;
        return sum;
    }
};

class Crew {
public:
    /// All over an area, as one walks: neither in a grid nor the same twice.
    Points walk(const Heights &heights, const Area &area, double apart)
    {
        std::uniform_real_distribution<double> beside(-apart / 5, apart / 5);
        Points points;
        for (const double x : steps(area[0], area[2], apart))
            for (const double y : steps(area[1], area[3], apart))
                points.push_back(at(heights, x + beside(m_dice), y + beside(m_dice)));
        return points;
    }
    /// Lines from west to east, section after section.
    Day sections(int day, const Heights &heights, const std::vector<double> &lines, double from, double to)
    {
        Day measured{day, {}};
        for (const double y : lines) {
            measured.lines.emplace_back();
            for (const double x : steps(from, to, 12)) {
                measured.lines.back().push_back(measured.points.size());
                measured.points.push_back(at(heights, x + 5 * m_error(m_dice), y + 2 * m_error(m_dice)));
            }
        }
        return measured;
    }
    /// Around the middle of the site.
    Points rings(const Heights &heights, const std::vector<double> &halves, double apart = 4)
    {
        Points points;
        for (const double half : halves)
            for (const double t : steps(-half, half, apart))
                if (t < half)
                    for (const auto &[x, y] : {std::pair(t, -half), {half, t}, {-t, half}, {-half, -t}})
                        points.push_back(at(heights, 50 + x, 50 + y));
        return points;
    }

    /// Closed lines around the middle of the site, by their half sides.
    static Day squares(int day, const std::vector<std::pair<double, double>> &heights)
    {
        Day measured{day, {}};
        for (const auto &[half, height] : heights) {
            std::vector<std::size_t> &line = measured.lines.emplace_back();
            for (const auto &[x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}}) {
                line.push_back(measured.points.size());
                measured.points.push_back({50 + half * x, 50 + half * y, height});
            }
            line.push_back(line.front());
        }
        return measured;
    }

private:
    PntXYZ at(const Heights &heights, double x, double y) { return {x, y, heights(x, y) + m_error(m_dice)}; }
    static std::vector<double> steps(double from, double to, double apart)
    {
        const auto count = std::max(1l, std::lround((to - from) / apart));
        std::vector<double> steps;
        for (long i = 0; i <= count; ++i)
            steps.push_back(from + (to - from) * double(i) / double(count));
        return steps;
    }

    std::mt19937 m_dice{7};
    std::normal_distribution<double> m_error{0, 0.01};
};

Heights level(double height)
{
    return [height](double, double) { return height; };
}
double swells(double x, double y) { return 50 + 0.8 * std::sin(x / 12) + 0.6 * std::cos(y / 9 + x / 30); }
/// A heap or a pit amid the site, as far out as its foot and its top.
Heights with(const Heights &ground, double foot, double top, double height)
{
    return [=](double x, double y) {
        const double away = std::max(std::abs(x - 50), std::abs(y - 50));
        return ground(x, y) + height * std::clamp((foot - away) / (foot - top), 0., 1.);
    };
}
/// Straight between these offsets, along the whole site.
Heights profile(const std::vector<std::pair<double, double>> &corners)
{
    return [corners](double, double y) {
        const auto next = std::ranges::find_if(corners, [y](const auto &corner) { return corner.first >= y; });
        if (next == corners.begin() || next == corners.end())
            return next == corners.end() ? corners.back().second : next->second;
        const auto &[from, low] = *std::prev(next);
        return std::lerp(low, next->second, (y - from) / (next->first - from));
    };
}

/// Straight between these half sides of squares around the middle.
Heights squares(const std::vector<std::pair<double, double>> &heights)
{
    return [at = profile(heights)](double x, double y) { return at(0, std::max(std::abs(x - 50), std::abs(y - 50))); };
}

constexpr Area whole{0, 0, 100, 100}, middle{35, 35, 65, 65};

std::vector<Site> changedSites()
{
    Crew crew;
    const Points meadow = crew.walk(level(50), whole, 12), ofSwells = crew.walk(swells, whole, 12);
    const Heights pit = with(level(50), 15, 10, -3), pitInSwells = with(swells, 15, 10, -2),
                  lessDeep = with(level(50), 15, 10, -1), heap = with(level(50), 12, 4, 4),
                  topsoilOff = [](double x, double y) { return swells(x, y) - 0.25; };
    const Heights slope = [](double x, double) { return 50 + 0.25 * (x - 50); },
                  smallPit =
                      [slope](double x, double y) {
                          const double away = std::max(std::abs(x - 50), std::abs(y - 50));
                          return std::lerp(slope(x, y), 48, std::clamp(4 - away, 0., 1.));
                      },
                  trench = [](double x, double) { return 50 - 1.5 * std::clamp(2 - std::abs(x - 50), 0., 1.); };
    Points ofTrench;
    for (const double x : {48, 49, 51, 52})
        for (double y = 30; y <= 70; y += 8)
            ofTrench.push_back({x, y, trench(x, y)});
    Crew roadworks;
    const Day road = roadworks.sections(1, level(50), {40, 50, 60}, -64, 164);
    const Day steepRoad = roadworks.sections(1, slope, {40, 50, 60}, -64, 164);
    const Points ofSmallPit = roadworks.rings(smallPit, {4, 3}, 2);
    const Points ofPit = crew.rings(pit, {15, 10, 5}), ofHeap = crew.rings(heap, {12, 8, 4});
    const Heights ditch = profile({{-9, 50}, {-2, 50}, {0, 48.9}, {2, 50}, {9, 50}}),
                  deeper = profile({{-2.4, 50}, {0, 48.5}, {2.4, 50}}),
                  bedDeeper = profile({{-2, 50}, {0, 48.5}, {2, 50}});
    const Heights quarry = profile({{20, 60}, {23, 52}, {40, 52}, {43, 44}}),
                  advanced = profile({{12, 60}, {15, 52}, {32, 52}, {35, 44}});
    const Heights subgrade = profile({{-4, 49.9}, {0, 50}, {4, 49.9}}), base = profile({{-4, 50}, {0, 50.1}, {4, 50}});
    const Points yard = crew.walk(level(50), {40, 40, 60, 60}, 4);
    const std::vector<std::pair<double, double>> box{{2.95, 49.65}, {3, 50}};
    Day list = crew.sections(1, subgrade, {-4, 0, 4}, 0, 80);
    list.isList = true;
    return {
        {"a pit", {{1, meadow}, {5, ofPit}}, pit, 50, middle},
        {"a pit in swells", {{1, ofSwells}, {5, crew.rings(pitInSwells, {15, 12, 10, 5, 2})}}, pitInSwells, 47, middle},
        {"a pit across a road", {crew.sections(1, level(50), {40, 48, 56}, -50, 150), {5, ofPit}}, pit, 50, middle},
        {"a level pit between two points of a steep road", {steepRoad, {5, ofSmallPit}}, smallPit, 50,
            {44, 44, 56, 56}},
        {"a trench across a road", {road, {5, ofTrench}}, trench, 50, {48, 30, 52, 70}},
        {"a pit, half of it each day",
            {{1, meadow}, {5, crew.walk(level(48), {20, 20, 48, 80}, 12)},
                {6, crew.walk(level(48), {60, 20, 80, 80}, 12)}},
            level(48), 50, middle},
        {"a pit that was partly filled again", {{1, meadow}, {5, ofPit}, {9, crew.rings(lessDeep, {15, 10, 5})}},
            lessDeep, 50, middle},
        {"a heap gone, and the yard below", {{1, ofHeap}, {30, crew.walk(level(50), {20, 20, 80, 80}, 20)}}, level(50),
            49, middle},
        {"a heap gone, and only the outline of the yard", {{1, ofHeap}, {30, crew.rings(level(50), {30}, 20)}},
            level(50), 49, middle},
        {"a ditch deepened",
            {crew.sections(1, ditch, {-9, -2, 0, 2, 9}, 0, 80), crew.sections(5, deeper, {-2.4, 0, 2.4}, 0.5, 79.5)},
            deeper, 50, {0, -2.4, 80, 2.4}},
        {"only the bed of a ditch deepened",
            {crew.sections(1, ditch, {-9, -2, 0, 2, 9}, 0, 80), crew.sections(5, bedDeeper, {0}, 0, 80)}, bedDeeper, 50,
            {0, -2, 80, 2}},
        {"a quarry, with old sections at its ends",
            {crew.sections(1, quarry, {0, 20, 23, 40, 43, 60}, 0, 80),
                crew.sections(30, advanced, {12, 15, 32, 35, 50}, 1, 79)},
            advanced, 44, {0, 12, 80, 50}},
        {"a house's trench deepened, and only its floor measured",
            {{1, yard}, Crew::squares(5, {{5, 50}, {5.05, 49.2}, {5.55, 49.2}, {5.6, 50}}),
                Crew::squares(9, {{5.04, 48.9}, {5.56, 48.9}})},
            squares({{5, 50}, {5.04, 48.9}, {5.56, 48.9}, {5.6, 50}}), 50, {44, 44, 56, 56}},
        {"gravel in an upright box, measured a centimetre beyond its edge",
            {{1, yard}, Crew::squares(5, box), Crew::squares(9, {{3.01, 49.9}})}, squares({{3, 49.9}, {3.001, 50}}), 50,
            {46, 46, 54, 54}},
        {"gravel of 10 cm", {{1, crew.walk(level(50), whole, 6)}, {5, crew.walk(level(50.1), whole, 6)}}, level(50.1),
            50, middle},
        {"asphalt of 5 cm", {{1, crew.walk(level(50), whole, 6)}, {5, crew.walk(level(50.05), whole, 6)}}, level(50.05),
            49.9, middle},
        {"topsoil taken off", {{1, crew.walk(swells, whole, 5)}, {5, crew.walk(topsoilOff, whole, 5)}}, topsoilOff, 49,
            {10, 10, 90, 90}},
        {"a base course on a list of the subgrade", {list, crew.sections(5, base, {-3.9, 0.1, 3.9}, 0, 80)}, base, 49.9,
            {1, -3.8, 79, 3.8}},
        {"a list of the gravel over the subgrade",
            {{1, crew.walk(level(50), whole, 6)}, {5, crew.walk(level(50.12), whole, 6), {}, true}}, level(50.12), 50,
            middle},
    };
}

std::vector<Site> sitesAsTheyWere()
{
    Crew crew;
    const Area inner{10, 10, 90, 90};
    const Heights heap = with(level(50), 15, 5, 8);
    const auto patch = [&crew](int day, double x, double y) {
        return Day{day, crew.walk(swells, {x, y, x + 45, y + 45}, 5)};
    };
    return {
        {"halves", {{1, crew.walk(swells, {0, 0, 48, 100}, 5)}, {2, crew.walk(swells, {52, 0, 100, 100}, 5)}}, swells,
            49, inner},
        {"a heap, half of it each day",
            {{1,
                 {{35, 35, 50}, {35, 65, 50}, {45, 45, 58}, {45, 55, 58}, {50.3, 50, 58}, {49.8, 35, 50},
                     {49.8, 65, 50}}},
                {2,
                    {{50, 35, 50}, {50, 65, 50}, {50.2, 45, 58}, {50.2, 55, 58}, {55, 45, 58}, {55, 55, 58},
                        {65, 35, 50}, {65, 65, 50}}}},
            heap, 50, middle},
        {"patches", {patch(1, 0, 0), patch(2, 55, 55), patch(3, 0, 55), patch(4, 55, 0)}, swells, 49, inner},
        {"measured more closely", {{1, crew.walk(swells, whole, 8)}, {2, crew.walk(swells, whole, 4)}}, swells, 49,
            inner},
        {"a colleague's list", {{1, crew.walk(swells, whole, 6)}, {2, crew.walk(swells, whole, 6), {}, true}}, swells,
            49, inner},
    };
}

struct Report {
    double net = NAN, ofLaterPoints = NAN;
    bool hasAsked = false;
    QString text = {};
};

/// The days may also come as lists within an hour: a colleague's stick has them all.
Report reportOn(const Site &site, bool leavesOut, bool isFromStick)
{
    OpenProject office;
    office.surveyor.yes = leavesOut;
    ProjectSurfaces surfaces(office.project, office.coding, office.model, office.surveyor);
    const QString ofPoints = surfaces.ofPoints().name(), file = office.folder.filePath("then.nvb");
    VolumeQuestion question{.top = ofPoints, .elevation = site.base, .boundary = Path()};
    int last = 0;
    for (const Day &day : site.days) {
        std::vector<PointToStore> points;
        QStringList names;
        for (const PntXYZ &place : day.points) {
            Pnt point(place.x, place.y, place.z);
            names << (point.name = QString::number(++last));
            points.push_back({.record = point,
                .origin = day.isList ? PointOrigin::typed() : PointOrigin::measured(PointOrigin::OfGround)});
        }
        EXPECT_FALSE(office.project.points().AddOrReplacePoints(points));
        const QString time = QStringLiteral("2026-03-%1T08:%2:00");
        const int date = isFromStick ? 1 : day.number, minute = isFromStick ? day.number : 0;
        EXPECT_FALSE(office.project.points().EditPoints(names, [&](CgPointQM &point) {
            point.setTimeStamp(time.arg(date, 2, 10, QChar(u'0')).arg(minute, 2, 10, QChar(u'0')));
        }));
        for (const std::vector<std::size_t> &line : day.lines) {
            std::vector<std::pair<Pnt, int>> vertices;
            for (const std::size_t number : line)
                vertices.emplace_back(*office.project.points().pointRecord(names[qsizetype(number)]), Straight);
            office.addFigure("EDGE", vertices);
        }
        if (day.isSavedAfter) {
            surfaces.toggle(ofPoints);
            EXPECT_FALSE(surfaces.write(ofPoints, file, "THEN"));
            EXPECT_FALSE(surfaces.AddSurfaceSet(file));
            surfaces.toggle("THEN");
            question.second = "THEN";
        }
    }
    if (!surfaces.names().contains(ofPoints))
        surfaces.toggle(ofPoints);
    const auto [west, south, east, north] = site.area;
    for (const auto &[x, y] : {std::pair(west, south), {east, south}, {east, north}, {west, north}})
        question.boundary->vertices.push_back({Pnt(x, y, undefined)});
    const auto result = surfaces.volumeReport(question);
    Report report{.hasAsked = !office.surveyor.asked.isEmpty()};
    report.text = result.index() == 0 ? std::get<QString>(result) : std::get<Failure>(result).text;
    for (const QString &line : report.text.split(u'\n')) {
        double net = 0;
        for (const auto &found : QRegularExpression(QStringLiteral("([0-9.]+) m³ (cut|fill)")).globalMatch(line))
            net += found.captured(1).toDouble() * (found.captured(2) == "cut" ? 1 : -1);
        if (line.startsWith("Net: "))
            report.net = net;
        else if (line.startsWith("Only if the ground was dug"))
            report.ofLaterPoints = net;
    }
    return report;
}

TEST(VolumeOfTodaysGround, IsRightOrNamedWhateverTheSurveyorAnswers)
{
    for (const Site &site : changedSites())
        for (const auto &[leavesOut, isFromStick] : {std::pair(true, false), {false, false}, {true, true}}) {
            const double volume = site.volume();
            const Report report = reportOn(site, leavesOut, isFromStick);
            const auto isRight = [&](double net) { return std::abs(net - volume) < 0.03 * std::abs(volume); };
            EXPECT_TRUE(isRight(report.net) || isRight(report.ofLaterPoints))
                << site.name << (isFromStick ? ", from a stick" : "")
                << (leavesOut ? ", old points left out: " : ", old points kept: ") << volume << " and not\n"
                << report.text.toStdString();
            EXPECT_TRUE(leavesOut || !isRight(report.net)) << site.name << " tests nothing";
        }
}

// The cellar stands on the spots of the pit's floor, and only the space round it was filled: no slope or edge tells of
// them, but the surveyor has.
TEST(VolumeOfTodaysGround, HasNothingBackThatWasLeftOut)
{
    const auto ring = [](double beside, double height) {
        return std::vector<PntXYZ>{{30 - beside, 30 - beside, height}, {50 + beside, 30 - beside, height},
            {50 + beside, 45 + beside, height}, {30 - beside, 45 + beside, height}};
    };
    const auto joined = [](std::vector<PntXYZ> points, const std::vector<PntXYZ> &more) {
        points.insert(points.end(), more.begin(), more.end());
        return points;
    };
    const std::vector<std::vector<std::size_t>> edges{{0, 1, 2, 3, 0}, {4, 5, 6, 7, 4}};
    const Site site{"a cellar's working space",
        {{1, ring(20, 50)}, {3, joined(joined(ring(4, 50), ring(1, 47)), {{36, 37, 47}, {44, 38, 47}}), edges},
            {9, joined(ring(4.1, 50), ring(0, 50)), edges}},
        level(50), 49, {15, 15, 65, 60}};
    const Report report = reportOn(site, true, false);
    EXPECT_TRUE(report.hasAsked);
    EXPECT_NEAR(report.net, site.volume(), 0.01 * site.volume()) << report.text.toStdString();
    EXPECT_TRUE(std::isnan(report.ofLaterPoints)) << report.text.toStdString();
}

TEST(VolumeOfTodaysGround, HasNothingBackThatWasLeftOutBeforeTheEarlierSurfaceWasSaved)
{
    Crew crew;
    const auto strip = [&crew](int day, const Area &area, double beginsAt, bool isClosed) {
        const auto [west, south, east, north] = area;
        Day measured{day, crew.walk(level(49.6), {west + 4, south + 4, east - 4, north - 4}, 7)};
        for (const auto &[in, height] : {std::pair(0., 50.), {0.1, 49.6}}) {
            std::vector<std::size_t> &line = measured.lines.emplace_back();
            for (const auto &[x, y] : {std::pair(beginsAt + in, south + in), {east - in, south + in},
                     {east - in, north - in}, {beginsAt + in, north - in}}) {
                line.push_back(measured.points.size());
                measured.points.push_back({x, y, height});
            }
            if (isClosed)
                line.push_back(line.front());
        }
        return measured;
    };
    const std::vector<std::pair<double, double>> trench{{6, 49.6}, {6.05, 49}, {6.55, 49}, {6.6, 49.6}};
    for (const bool goesOn : {false, true}) { // there, a side without points between its corners is gone
        SCOPED_TRACE(goesOn);
        Site site{"a trench in stripped ground", {{1, crew.walk(level(50), whole, 9)}}, squares(trench), 49.6,
            {42, 42, 58, 58}};
        site.days.push_back(strip(3, {30, 30, goesOn ? 49. : 70., 70}, 30, true));
        if (goesOn)
            site.days.push_back(strip(4, {49, 30, 70, 70}, 49.3, false));
        site.days.back().isSavedAfter = true;
        site.days.push_back(Crew::squares(9, trench));
        const Report report = reportOn(site, true, false);
        EXPECT_TRUE(report.hasAsked);
        EXPECT_NEAR(report.net, site.volume(), 1) << report.text.toStdString();
        EXPECT_FALSE(report.text.contains("measured again later: points")) << report.text.toStdString();
    }
}

/// Corners of a trench of 1 m, and to which side its inside lies.
using Outline = std::vector<std::array<double, 4>>;
const Outline aroundCorner{
    {45, 45, 1, 1}, {55, 45, -1, 1}, {55, 46, -1, -1}, {46, 46, -1, -1}, {46, 55, -1, -1}, {45, 55, 1, -1}},
    aroundLawn{{45, 45, 1, 1}, {55, 45, -1, 1}, {55, 53, -1, -1}, {54, 53, 1, -1}, {54, 46, 1, -1}, {46, 46, -1, -1},
        {46, 53, -1, -1}, {45, 53, 1, -1}};

/// A closed line so far inside.
Day closedLine(int day, const Outline &outline, double inside, double height)
{
    Day line{day, {}, {{}}};
    for (const auto &[x, y, east, north] : outline) {
        line.lines[0].push_back(line.points.size());
        line.points.push_back({x + inside * east, y + inside * north, height});
    }
    line.lines[0].push_back(0);
    return line;
}

TEST(VolumeOfTodaysGround, TellsHowUnsureItIsWhereNobodyMeasuredHowFarItHasChanged)
{
    Crew crew;
    const Points meadow = crew.walk(level(50), whole, 12);
    const Points spots{{54.4, 45.5, 49.3}, {51, 45.5, 49.3}, {48, 45.5, 49.3}, {45.5, 45.5, 49.3}, {45.5, 48, 49.3},
        {45.5, 51, 49.3}, {45.5, 54.4, 49.3}};
    const struct {
        const char *name;
        std::vector<Day> days;
        bool isUnsure;
    } rows[] = {
        {"its edge, and its floor the next day",
            {{1, meadow}, closedLine(3, aroundCorner, 0, 50), closedLine(4, aroundCorner, 0.04, 48.6)}, false},
        {"a pit's floor, and its edge the next day",
            {{1, meadow}, Crew::squares(3, {{5, 48}}), Crew::squares(4, {{6, 50}})}, false},
        {"filled in part, and measured by spots",
            {{1, meadow}, closedLine(3, aroundCorner, 0, 50), closedLine(3, aroundCorner, 0.04, 48.6), {9, spots}},
            true},
    };
    for (const auto &[name, days, isUnsure] : rows) {
        const Report report = reportOn({name, days, level(50), 49, {43, 43, 57, 57}}, true, false);
        EXPECT_EQ(report.text.contains("Unsure by"), isUnsure) << name << "\n" << report.text.toStdString();
    }
}

// A trench around it was dug a little deeper, and measured by spots.
TEST(UnsureGround, IsALawnThatWasLeftOutThoughTheGroundAroundItChangedFarLess)
{
    std::vector<DatedGround> points;
    nv_surface counted;
    const auto measure = [&](int day, const Points &places, bool isLeftOut) {
        for (const PntXYZ &place : places) {
            points.push_back({.place = place, .second = 86400 * day, .isLeftOut = isLeftOut});
            if (!isLeftOut)
                counted.points.push_back(place);
        }
    };
    measure(1, {{30, 30, 50}, {70, 30, 50}, {70, 70, 50}, {30, 70, 50}}, false);
    measure(1, {{49, 49, 50}, {51, 50, 50}}, true);
    measure(3, closedLine(3, aroundLawn, 0, 50).points, true);
    measure(3, closedLine(3, aroundLawn, 0.1, 49).points, true);
    measure(5, closedLine(5, aroundLawn, 0.1, 48.7).points, false);
    ASSERT_EQ(nv_tin_build(counted, {}), BuildResult::Built);
    const UnsureGround unsure = unsureGround(points, {}, counted, {}, 1);
    EXPECT_TRUE(std::ranges::includes(unsure.leftOut, std::array{4u, 5u})) << unsure.leftOut.size();
    EXPECT_GT(unsure.withLeftOut, 10);
}

/// A cut into a slope that was taken farther the next week: its former end is a step between two parts of it.
TEST(VolumeOfTodaysGround, IsReportedAloneWhereNothingLeavesItInDoubt)
{
    Crew crew;
    const Heights slope = [](double, double y) { return 46 + 0.2 * y; };
    const auto cut = [slope](double foot, double top) -> Heights {
        return [=](double x, double y) {
            const double up = std::max({0., 2 * (20 - x), 2 * (x - 60), (y - foot) / (top - foot)});
            return y < 20 ? slope(x, y) : std::lerp(50, slope(x, y), std::min(up, 1.));
        };
    };
    const auto edges = [slope](int day, double from, double foot, double top) {
        Day measured{day, {}, {{0, 1, 2, 3, 4, 5, 6, 7}, {8, 9, 10, 11, 12, 13, 14, 15}}};
        for (const auto &[beside, end] : {std::pair(0., foot), {0.5, top}})
            for (const auto &[x, y] : {std::pair(20 - beside, from), {20 - beside, end}, {28, end}, {36, end},
                     {44, end}, {52, end}, {60 + beside, end}, {60 + beside, from}})
                measured.points.push_back({x, y, beside > 0 ? slope(x, y) : 50});
        return measured;
    };
    Day first = edges(8, 20, 30, 32);
    std::ranges::copy(crew.walk(level(50), {21, 21, 59, 29}, 5), std::back_inserter(first.points));
    const Site site{
        "a cut", {{1, crew.walk(slope, whole, 7)}, first, edges(12, 30.3, 34, 37)}, cut(34, 37), 49, {18, 19, 62, 38}};
    const Report report = reportOn(site, true, false);
    EXPECT_NEAR(report.net, site.volume(), 0.01 * site.volume()) << report.text.toStdString();
    EXPECT_TRUE(std::isnan(report.ofLaterPoints)) << report.text.toStdString();
}

TEST(VolumeOfTodaysGround, IsReportedAloneWhereSeveralDaysGoTogether)
{
    for (const Site &site : sitesAsTheyWere())
        for (const bool isFromStick : {false, true}) {
            SCOPED_TRACE(testing::Message() << site.name << (isFromStick ? ", from a stick" : ""));
            const Report report = reportOn(site, true, isFromStick);
            EXPECT_FALSE(report.hasAsked);
            EXPECT_NEAR(report.net, site.volume(), 0.01 * site.volume());
            EXPECT_TRUE(std::isnan(report.ofLaterPoints)) << report.text.toStdString();
            EXPECT_FALSE(report.text.contains("Unsure by")) << report.text.toStdString();
        }
}

} // namespace
