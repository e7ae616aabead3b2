#include "surface/engine/grids.h"

#include "surface/engine/predicates.h"

#include <Eigen/LU>

namespace {

constexpr double maxNodes = 4e6;
constexpr std::size_t krigingPoints = 16;

std::vector<PlanBox> boxesOf(std::span<const PntXYZ> points)
{
    std::vector<PlanBox> boxes;
    for (const PntXYZ &point : points)
        boxes.push_back({point.x, point.y, point.x, point.y});
    return boxes;
}

double cellsOver(double length, double cellSize)
{
    constexpr double rounding = 1e-9;
    return std::max(1.0, std::ceil(length / cellSize - rounding));
}

} // namespace

std::optional<ElevationGrid> ElevationGrid::covering(const PlanBox &box, double cellSizeX, double cellSizeY)
{
    const double cellsX = cellsOver(box.east - box.west, cellSizeX),
                 cellsY = cellsOver(box.north - box.south, cellSizeY);
    const double nodes = (cellsX + 1) * (cellsY + 1);
    if (!(cellSizeX > 0 && cellSizeY > 0 && box.west <= box.east && nodes <= maxNodes))
        return std::nullopt;
    return ElevationGrid{box.west, box.south, cellSizeX, cellSizeY, TinIndex(cellsX), TinIndex(cellsY),
        std::vector<double>(std::size_t(nodes), undefined)};
}

PntXYZ ElevationGrid::node(std::size_t number) const
{
    const std::size_t row = number / (cellsX + 1), column = number % (cellsX + 1);
    return {west + double(column) * cellSizeX, south + double(row) * cellSizeY, elevations[number]};
}

std::vector<PntXYZ> ElevationGrid::nodes() const
{
    std::vector<PntXYZ> all;
    all.reserve(elevations.size());
    for (std::size_t number = 0; number < elevations.size(); ++number)
        all.push_back(node(number));
    return all;
}

std::vector<TinFace> ElevationGrid::faces() const
{
    std::vector<TinFace> all;
    const auto has = [&](TinIndex number) { return isDefined(elevations[number]); };
    for (TinIndex row = 0; row < cellsY; ++row) {
        for (TinIndex column = 0; column < cellsX; ++column) {
            const TinIndex sw = row * (cellsX + 1) + column, se = sw + 1, nw = sw + cellsX + 1, ne = nw + 1;
            const auto halves = has(sw) && has(ne) ? std::array<TinFace, 2>{{{sw, se, ne}, {sw, ne, nw}}}
                                                   : std::array<TinFace, 2>{{{sw, se, nw}, {se, ne, nw}}};
            for (const TinFace &half : halves) {
                if (std::ranges::all_of(half, has))
                    all.push_back(half);
            }
        }
    }
    return all;
}

bool ElevationGrid::fill(const std::function<double(double, double)> &elevationAt, const KeepGoing &keepGoing)
{
    for (std::size_t number = 0; number < elevations.size(); ++number) {
        if (isCancelled(keepGoing, number, elevations.size()))
            return false;
        const PntXYZ place = node(number);
        elevations[number] = elevationAt(place.x, place.y);
    }
    return true;
}

Kriging::Kriging(std::span<const PntXYZ> points)
    : m_points(points),
      m_index(boxesOf(points)),
      m_firstReach(points.size() > 1 ? PlanBox::around(points).longerSide() / std::sqrt(double(points.size())) : 1)
{
}

std::vector<TinIndex> Kriging::nearestTo(const PntXYZ &place) const
{
    const std::size_t wanted = std::min(krigingPoints, m_points.size());
    const auto distance = [&](TinIndex number) { return planDistanceSquared(m_points[number], place); };
    std::vector<TinIndex> found;
    for (double reach = m_firstReach; found.size() < wanted; reach *= 2) {
        m_index.find({place.x - reach, place.y - reach, place.x + reach, place.y + reach}, found);
        std::erase_if(found, [&](TinIndex number) { return distance(number) > reach * reach; });
    }
    std::ranges::partial_sort(found, found.begin() + std::ptrdiff_t(wanted), {}, distance);
    found.resize(wanted);
    return found;
}

double Kriging::operator()(double x, double y) const
{
    if (m_points.empty() || !isDefined(x) || !isDefined(y))
        return undefined;
    const PntXYZ place{x, y};
    const std::vector<TinIndex> near = nearestTo(place);
    const auto count = Eigen::Index(near.size());
    const auto point = [&](Eigen::Index i) -> const PntXYZ & { return m_points[near[std::size_t(i)]]; };
    // The last row and column make the weights add up to 1.
    Eigen::MatrixXd system = Eigen::MatrixXd::Ones(count + 1, count + 1);
    Eigen::VectorXd toPlace = Eigen::VectorXd::Ones(count + 1);
    system(count, count) = 0;
    for (Eigen::Index i = 0; i < count; ++i) {
        toPlace(i) = std::sqrt(planDistanceSquared(point(i), place));
        for (Eigen::Index j = 0; j < count; ++j)
            system(i, j) = std::sqrt(planDistanceSquared(point(i), point(j)));
    }
    const Eigen::VectorXd weights = system.partialPivLu().solve(toPlace);
    double elevation = 0;
    for (Eigen::Index i = 0; i < count; ++i)
        elevation += weights(i) * point(i).z;
    return elevation;
}

TrendPlane::TrendPlane(std::span<const PntXYZ> points)
{
    constexpr double flattest = 1e-12;
    const auto count = double(points.size());
    for (const PntXYZ &point : points)
        m_centre = {m_centre.x + point.x / count, m_centre.y + point.y / count, m_centre.z + point.z / count};
    double xx = 0, xy = 0, yy = 0, xz = 0, yz = 0;
    for (const PntXYZ &point : points) {
        const double x = point.x - m_centre.x, y = point.y - m_centre.y, z = point.z - m_centre.z;
        xx += x * x;
        xy += x * y;
        yy += y * y;
        xz += x * z;
        yz += y * z;
    }
    const double determinant = xx * yy - xy * xy;
    if (determinant > flattest * xx * yy) {
        m_slopeX = (xz * yy - yz * xy) / determinant;
        m_slopeY = (yz * xx - xz * xy) / determinant;
    }
}

double TrendPlane::operator()(double x, double y) const
{
    return m_centre.z + m_slopeX * (x - m_centre.x) + m_slopeY * (y - m_centre.y);
}
