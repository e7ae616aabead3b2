// Compares random figures, which are the same in each run, with closed formulas and numeric integration that do not use
// the tested code.
#include "foundation/geometry/figurearea.h"
#include "foundation/geometry/intersections.h"
#include "foundation/geometry/stationcalc.h"

#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

constexpr int cases = 100000;
constexpr double pi = std::numbers::pi;
constexpr double rad = pi / 180;

struct Random {
    std::mt19937_64 engine{20260314};
    double operator()(double from, double to) { return std::uniform_real_distribution<double>(from, to)(engine); }
    int sign() { return engine() % 2 ? 1 : -1; }
    bool yes() { return engine() % 2; }
    /// Returns a place with coordinates in the range of national grids.
    PntXYZ place() { return {(*this)(300000, 700000), (*this)(5000000, 6000000), (*this)(-100, 3000)}; }
    PntXYZ around(const PntXYZ &p, double from, double to)
    {
        const double angle = (*this)(0, 2 * pi), distance = (*this)(from, to);
        return {p.x + distance * std::cos(angle), p.y + distance * std::sin(angle), p.z + (*this)(-30, 30)};
    }
};

double apart(const PntXYZ &a, const PntXYZ &b) { return std::hypot(a.x - b.x, a.y - b.y); }
double turnBetween(double a, double b) { return std::abs(std::remainder(a - b, 360.0)); }

/// Keeps the largest error of all cases, so that one fault does not print a hundred thousand lines.
struct Worst {
    const char *what;
    double allowed;
    double value = 0;
    int at = -1;
    void operator()(double miss, int i)
    {
        if (!(miss <= value) && !std::isnan(value)) {
            value = miss;
            at = i;
        }
    }
    ~Worst()
    {
        EXPECT_LE(value, allowed) << what << " in case " << at;
        testing::Test::RecordProperty(what, QString::number(value, 'g', 3).toStdString());
    }
};

/// A line in the plane, computed from its curvature by Gauss-Legendre integration with four points in each panel.
class Bending {
public:
    Bending(const PntXYZ &start, double azimuth) : m_at(start), m_azimuth(azimuth * rad) { }
    void go(double length, double curvatureFrom, double curvatureTo)
    {
        static constexpr double place[4]
            = {-0.8611363115940526, -0.3399810435848563, 0.3399810435848563, 0.8611363115940526};
        static constexpr double weight[4]
            = {0.3478548451374538, 0.6521451548625461, 0.6521451548625461, 0.3478548451374538};
        const double growth = length > 0 ? (curvatureTo - curvatureFrom) / length : 0;
        const auto azimuthAt = [&](double s) { return m_azimuth + curvatureFrom * s + growth * s * s / 2; };
        constexpr int panels = 24;
        const double half = length / panels / 2;
        for (int panel = 0; panel < panels; ++panel) {
            for (int i = 0; i < 4; ++i) {
                const double azimuth = azimuthAt(half * (2 * panel + 1 + place[i]));
                m_at.x += weight[i] * half * std::sin(azimuth);
                m_at.y += weight[i] * half * std::cos(azimuth);
            }
        }
        m_azimuth = azimuthAt(length);
    }
    PntXYZ at(double offset = 0) const
    {
        return {m_at.x + offset * std::cos(m_azimuth), m_at.y - offset * std::sin(m_azimuth)};
    }

private:
    PntXYZ m_at;
    double m_azimuth;
};

} // namespace

TEST(RandomGeometry, TraverseAndInverse)
{
    Random random;
    Worst place{"traverse", 1e-8}, back{"inverse distance", 1e-8}, azimuth{"inverse azimuth (arc length)", 1e-8};
    for (int i = 0; i < cases; ++i) {
        const PntXYZ from = random.place();
        const double angle = random(0, 360), distance = random(0.01, 10000);
        const PntXYZ to = traversed(from, angle, distance);
        place(apart(to, {from.x + distance * std::sin(angle * rad), from.y + distance * std::cos(angle * rad)}), i);
        back(std::abs(dist(from, to) - distance), i);
        azimuth(turnBetween(azm(from, to), angle) * rad * distance, i);
    }
}

TEST(RandomGeometry, ObservationsInBothFaces)
{
    Random random;
    Worst plan{"observed point", 1e-7}, height{"observed elevation", 1e-7};
    for (int i = 0; i < cases; ++i) {
        const PntXYZ station = random.place(), backsight = random.around(station, 5, 500);
        const PntXYZ target = random.around(station, 0.01, 2000);
        const double circle = random(0, 360), instrument = random(0, 2), rod = random(0, 5);
        Shot shot = shotcalc_shotToPnt(circle, azm(station, backsight), station, instrument, rod, target);
        if (random.yes()) {
            shot.horizontal = normang(shot.horizontal + 180);
            shot.zenith = 360 - shot.zenith;
        }
        Pnt seen;
        calc_pt(shot, azm(backsight, station), circle, station, instrument, seen);
        plan(apart(seen, target), i);
        height(std::abs(seen.z - target.z), i);
    }
}

TEST(RandomGeometry, IntersectionsFindThePointTheyWereMadeFrom)
{
    Random random;
    Worst miss{"intersection", 1e-6}, tangent{"tangent", 1e-6}, moved{"moved lines", 1e-6};
    for (int i = 0; i < cases; ++i) {
        const PntXYZ a = random.place(), b = random.around(a, 10, 1000), target = random.around(a, 10, 1000);
        const double toA = apart(a, target), toB = apart(b, target);
        const double azimuthA = std::atan2(target.x - a.x, target.y - a.y) / rad;
        const double azimuthB = std::atan2(target.x - b.x, target.y - b.y) / rad;
        // Lines that meet at a flat angle would magnify the rounding of the coordinates.
        if (std::abs(std::sin((azimuthA - azimuthB) * rad)) < 0.02 || toB < 10)
            continue;
        const auto nearest = [&](const Crossing &c) {
            return std::min(apart(c.first, target), c.count > 1 ? apart(c.second, target) : 1e9);
        };
        miss(nearest(crossingOf(
                 a, b, IntersectMode::AzimuthAzimuth, azimuthA + 180 * random.yes(), azimuthB + 180 * random.yes())),
            i);
        miss(nearest(crossingOf(a, b, IntersectMode::DistanceDistance, toA, toB)), i);
        miss(nearest(crossingOf(a, b, IntersectMode::AzimuthDistance, azimuthA, toB)), i);
        miss(nearest(crossingOf(a, b, IntersectMode::DistanceAzimuth, toA, azimuthB)), i);

        const double radius = random(0.01, 0.99) * apart(a, b);
        const Crossing touch = crossingOf(a, b, IntersectMode::Tangents, radius, 0);
        for (const PntXYZ &p : {touch.first, touch.second}) {
            const double square = (p.x - a.x) * (p.x - b.x) + (p.y - a.y) * (p.y - b.y);
            tangent(std::abs(apart(p, a) - radius), i);
            tangent(std::abs(square) / apart(a, b), i);
        }

        const double off1 = random(-50, 50), off2 = random(-50, 50);
        Pnt out;
        ASSERT_EQ(intersect_offx(out, Pnt(a), azimuthA, off1, Pnt(b), azimuthB, off2), 1);
        moved(std::abs((out.x - a.x) * std::cos(azimuthA * rad) - (out.y - a.y) * std::sin(azimuthA * rad) - off1), i);
        moved(std::abs((out.x - b.x) * std::cos(azimuthB * rad) - (out.y - b.y) * std::sin(azimuthB * rad) - off2), i);
    }
}

TEST(RandomGeometry, TwoPointResection)
{
    Random random;
    Worst plan{"station", 1e-6}, height{"elevation", 1e-6};
    for (int i = 0; i < cases; ++i) {
        const PntXYZ station = random.place(), a = random.around(station, 5, 1000), b = random.around(station, 5, 1000);
        const double orientation = random(0, 360), instrument = 0;
        const auto shotTo = [&](const PntXYZ &p, double rod) {
            const double rise = p.z + rod - station.z - instrument, level = apart(station, p);
            const double azimuth = std::atan2(p.x - station.x, p.y - station.y) / rad;
            return Shot{std::fmod(azimuth + 720 - orientation, 360), std::atan2(level, rise) / rad,
                std::hypot(level, rise), rod};
        };
        const Shot shotA = shotTo(a, random(0, 3)), shotB = shotTo(b, random(0, 3));
        if (turnBetween(shotA.horizontal, shotB.horizontal) < 1 || apart(a, b) < 1)
            continue;
        const auto result = resect_twoPnt(shotA, shotB, a, b, i % 3, i / 3 % 3);
        ASSERT_TRUE(result);
        plan(apart(result->station, station), i);
        height(std::abs(result->station.z - station.z), i);
    }
}

TEST(RandomGeometry, ArcsUpToTheFullCircleInBothSenses)
{
    Random random;
    Worst centreMiss{"centre of three points", 1e-5}, length{"arc length", 1e-5}, stations{"station", 1e-6},
        offsets{"offset", 1e-6}, points{"point on the arc", 1e-6};
    for (int i = 0; i < cases; ++i) {
        const PntXYZ centre = random.place();
        const double radius = random(5, 2000), start = random(0, 2 * pi), sweep = random(0.05, 2 * pi - 0.05);
        const int direction = random.sign();
        const auto at = [&](double part, double r) {
            const double azimuth = start + direction * sweep * part;
            return PntXYZ{centre.x + r * std::sin(azimuth), centre.y + r * std::cos(azimuth)};
        };
        const PntXYZ from = at(0, radius), to = at(1, radius);

        ThreePointArc arc;
        ASSERT_FALSE(arc.tsc3ptc_calc3PntCurve(from, at(random(0.3, 0.7), radius), to));
        const auto info = arc.c3ptc_getCurveInfo();
        ASSERT_EQ(info->direction, direction) << i;
        ASSERT_EQ(info->largeArc, sweep > pi) << i;
        // Three points on a short part of a large circle determine its centre less exactly.
        const double sharpness = std::min(1.0, sweep * sweep * sweep);
        centreMiss(apart(arc.centre(), centre) * sharpness, i);
        length(std::abs(info->length - radius * sweep) * sharpness, i);

        StationCalc calc;
        StationSegment segment{.kind = StationSegment::Arc,
            .start = from,
            .middle = centre,
            .end = to,
            .startStation = 1000,
            .longArc = sweep > pi};
        if (random.yes())
            segment.direction = direction;
        ASSERT_TRUE(calc.stacalc_initWithPnts(segment));
        const double part = random(0, 1), offset = random(-0.9, 0.9) * radius;
        const PntXYZ p = at(part, radius - direction * offset);
        const auto place = calc.stacalc_staoff(p);
        stations(std::abs(place->station - 1000 - radius * sweep * part) * (1 - std::abs(offset) / radius), i);
        offsets(std::abs(place->offset - offset), i);
        points(apart(*calc.stacalc_xy(1000 + radius * sweep * part, offset), p), i);
    }
}

TEST(RandomGeometry, ClothoidsAgainstIntegration)
{
    Random random;
    Worst place{"point on the spiral", 1e-5}, solved{"solved from its ends", 1e-5}, foot{"foot on the spiral", 1e-5};
    for (int i = 0; i < cases; ++i) {
        const PntXYZ start = random.place();
        const double azimuth = random(0, 360), length = random(5, 1000);
        const double radius = random(std::max(20.0, length / 3), 5000);
        const int direction = random.sign();
        const double s = random(0, 1) * length, offset = random(-0.5, 0.5) * radius;

        Bending line(start, azimuth);
        line.go(s, 0, direction * s / (length * radius));
        const Clothoid spiral(start, azimuth, length, radius, direction);
        place(apart(spiral.pointAt(s, offset), line.at(offset)), i);
        line.go(length - s, direction * s / (length * radius), direction / radius);
        place(apart(spiral.pointAt(length), line.at()), i);

        const auto again = Clothoid::throughEnd(start, line.at(), radius, direction);
        ASSERT_TRUE(again);
        solved(apart(again->pointAt(length / 2), spiral.pointAt(length / 2)), i);
        const auto found = spiral.perpendicularFootOf(spiral.pointAt(s, offset));
        ASSERT_TRUE(found || s < 1e-3 || length - s < 1e-3) << i;
        if (found) {
            foot(std::abs(found->station - s), i);
            foot(std::abs(found->offset - offset), i);
        }
    }
}

TEST(RandomGeometry, SpiralCurveSpiralsOnBothSides)
{
    Random random;
    Worst total{"length of the curve", 1e-5}, place{"point at a station", 1e-5}, station{"station of a point", 1e-5},
        offsets{"offset of a point", 1e-5};
    for (int i = 0; i < cases; ++i) {
        const PntXYZ start = random.place();
        const double azimuth = random(0, 360), radius = random(50, 2000);
        const int direction = random.sign();
        // The two spirals have different lengths, as on a road that was rebuilt.
        const double entry = random(0.1, 0.8) * radius, exit = random(0.1, 0.8) * radius,
                     arc = random(0.01, 2) * radius;
        const double bend = direction / radius;

        Bending line(start, azimuth);
        StationSegment segment{.kind = StationSegment::SpiralCurveSpiral, .start = start, .startStation = 5000};
        line.go(entry, 0, bend);
        segment.curveStart = line.at();
        segment.middle = line.at(direction * radius);
        line.go(arc, bend, bend);
        segment.curveEnd = line.at();
        line.go(exit, bend, 0);
        segment.end = line.at();
        StationCalc calc;
        ASSERT_TRUE(calc.stacalc_initWithPnts(segment)) << i;
        total(std::abs(calc.stacalc_getTotallen() - entry - arc - exit), i);

        const double s = random(0, 1) * (entry + arc + exit), offset = random(-0.3, 0.3) * radius;
        Bending part(start, azimuth);
        part.go(std::min(s, entry), 0, bend * std::min(s, entry) / entry);
        if (s > entry)
            part.go(std::min(s - entry, arc), bend, bend);
        if (s > entry + arc)
            part.go(s - entry - arc, bend, bend * (1 - (s - entry - arc) / exit));
        const PntXYZ p = part.at(offset);
        place(apart(*calc.stacalc_xy(5000 + s, offset), p), i);
        const auto found = calc.stacalc_staoff(p);
        station(std::abs(found->station - 5000 - s), i);
        offsets(std::abs(found->offset - offset), i);
    }
}

TEST(RandomGeometry, AreasAgainstPolygonsWithManyCorners)
{
    Random random;
    Worst area{"area", 0.01}, perimeter{"perimeter", 1e-4}, centroid{"centroid easting", 1e-3};
    // The sums for an arc that is divided into pieces, relative to the figure's first point.
    struct Sums {
        double area = 0, perimeter = 0, moment = 0;
        void edge(const PntXYZ &a, const PntXYZ &b)
        {
            const double cross = a.y * b.x - a.x * b.y; // clockwise positive
            area += cross / 2;
            moment += cross * (a.x + b.x) / 6;
            perimeter += apart(a, b);
        }
    };
    for (int i = 0; i < cases; ++i) {
        const PntXYZ origin = random.place();
        const auto onGrid = [&](const PntXYZ &p) { return PntXYZ{origin.x + p.x, origin.y + p.y}; };
        FigureArea figure;
        figure.cogoArea_init(origin);
        PntXYZ last{0, 0};
        // Each arc is divided coarsely, and again into twice as many pieces. The difference gives the remaining error.
        Sums coarse, fine;
        const int corners = 3 + i % 4;
        for (int corner = 1; corner <= corners; ++corner) {
            const double azimuth = 2 * pi * corner / corners, size = random(50, 100);
            const PntXYZ next
                = corner == corners ? PntXYZ{0, 0} : PntXYZ{100 - size * std::cos(azimuth), size * std::sin(azimuth)};
            const double chord = apart(last, next);
            if (random.yes()) {
                figure.cogoArea_addLine(onGrid(next));
                coarse.edge(last, next);
                fine.edge(last, next);
            } else {
                const int direction = random.sign();
                const double sweep = random(0.2, 5.5), radius = chord / 2 / std::abs(std::sin(sweep / 2));
                const double ux = (next.x - last.x) / chord, uy = (next.y - last.y) / chord;
                const double aside = direction * radius * std::cos(sweep / 2); // to the right of the chord
                const PntXYZ centre{(last.x + next.x) / 2 + aside * uy, (last.y + next.y) / 2 - aside * ux};
                const double from = std::atan2(last.x - centre.x, last.y - centre.y);
                const auto at = [&](double part) {
                    const double angle = from + direction * sweep * part;
                    return PntXYZ{centre.x + radius * std::sin(angle), centre.y + radius * std::cos(angle)};
                };
                if (random.yes())
                    figure.cogoArea_addArc(onGrid(centre), onGrid(next), sweep > pi);
                else
                    figure.cogoArea_add3ptArc(onGrid(at(random(0.3, 0.7))), onGrid(next));
                constexpr int pieces = 128;
                PntXYZ before = last, middle;
                for (int piece = 1; piece <= pieces; ++piece) {
                    middle = at((piece - 0.5) / pieces);
                    const PntXYZ after = piece == pieces ? next : at(double(piece) / pieces);
                    coarse.edge(before, after);
                    fine.edge(before, middle);
                    fine.edge(middle, after);
                    before = after;
                }
            }
            last = next;
        }
        const auto limit = [](double rough, double better) { return better + (better - rough) / 3; };
        const double expected = limit(coarse.area, fine.area);
        const auto result = figure.area_closeArea();
        area(std::abs(result.area - std::abs(expected)), i);
        perimeter(std::abs(result.perimeter - limit(coarse.perimeter, fine.perimeter)), i);
        if (std::abs(expected) > 1000) {
            centroid(std::abs(result.centroidEasting - origin.x - limit(coarse.moment, fine.moment) / expected), i);
            ASSERT_EQ(result.clockwise, expected > 0);
        }
    }
}
