#include "mapview/mapcamera.h"

#include "foundation/geometry/cogocalc.h"

#include <cmath>

using namespace scene;

static double known(double z) { return isDefined(z) ? z : 0; }

Camera fitted(const Camera &camera, const Box &box, double aspect)
{
    if (box.isEmpty())
        return camera;
    const Point size = box.size();
    const double room = size.x <= 2 && size.y <= 2 ? 500 : 1;
    // If the map is turned, the corners of the box reach farther out.
    const double turn = std::atan2(camera.up.x, camera.up.y), c = std::abs(std::cos(turn)),
                 s = std::abs(std::sin(turn));
    const bool isTurned = camera.up.z == 0 && s > 1e-12;
    const double width = (isTurned ? size.x * c + size.y * s : size.x) * (1 + 0.1 * room);
    const double height = (isTurned ? size.x * s + size.y * c : size.y) * (1 + 0.1 * room);
    const Point middle = box.middle();
    const double diagonal = std::hypot(width, height);
    Camera result = camera;
    result.target = middle;
    if (diagonal == 0) {
        result.position = middle + (camera.position - camera.target);
        return result;
    }
    result.position = middle + camera.direction() * (2.5 * diagonal);
    const bool isWide = width > height * aspect;
    result.width = isWide ? width : height * aspect;
    result.height = isWide ? width / aspect : height;
    return camera.projection == Projection::Perspective ? inPerspective(result, box) : result;
}

Camera zoomedTo(const Camera &camera, const Box &box, bool fromAbove)
{
    if (box.isEmpty())
        return camera;
    const Point middle = box.middle();
    const double extent = length(box.size());
    Camera result = camera;
    result.target = middle;
    const double away = 2.5 * (extent > 0 ? extent : camera.width);
    const Point sight = normalised(middle - camera.position, camera.direction() * -1);
    result.position
        = fromAbove ? middle + Point{0, 0, std::max(std::abs(sight.z), 0.01) * away} : middle - sight * away;
    if (extent > 0) // a single point has no extent and keeps the scale
        result.width = result.height = extent;
    return result;
}

Camera centredOn(const Camera &camera, const PntXYZ &point)
{
    if (!crds_xyDefined(point))
        return camera;
    Camera result = camera;
    result.target = {point.x, point.y, known(point.z)};
    result.position = result.target + Point{0, 0, 5 * camera.width};
    return result;
}

Camera showingBoth(
    const Camera &camera, const PntXYZ &first, const PntXYZ &second, double margin, double aspect, double topAzimuth)
{
    const double apart = dist(first, second);
    if (!(apart >= 0.01))
        return centredOn(camera, first);
    Camera result = camera;
    result.target = {first.x + (second.x - first.x) / 2, first.y + (second.y - first.y) / 2, camera.target.z};
    const Point direction = camera.direction();
    result.position
        = {result.target.x + direction.x * 2.5 * apart, result.target.y + direction.y * 2.5 * apart, camera.position.z};
    const double angle = degToRad(azm(second, first) - topAzimuth);
    const double up = std::abs(std::cos(angle) * apart), across = std::abs(std::sin(angle) * apart);
    const bool isWide = across > up * aspect;
    result.width = isWide ? across * (1 + margin) : up * (1 + margin) * aspect;
    result.height = isWide ? across * (1 + margin) / aspect : up * (1 + margin);
    return result;
}

Camera seenFrom(const Camera &camera, ViewMode mode)
{
    static constexpr double diagonal = 0.5774;
    static const struct {
        Point direction, up;
    } views[] = {
        {{0, 0, 1}, {0, 1, 0}},
        {{0, 0, -1}, {0, 1, 0}},
        {{0, -1, 0}, {0, 0, 1}},
        {{0, 1, 0}, {0, 0, 1}},
        {{1, 0, 0}, {0, 0, 1}},
        {{-1, 0, 0}, {0, 0, 1}},
        {{diagonal, diagonal, diagonal}, {0, 1, 0}},
    };
    if (mode < TopView || mode > Isometric)
        return camera;
    Camera result = camera;
    result.position = camera.target + views[mode - TopView].direction * length(camera.position - camera.target);
    result.up = views[mode - TopView].up;
    result.projection = Projection::Orthographic;
    return result;
}

Camera showingAll(const Camera &camera, const Box &box, double aspect)
{
    if (box.isEmpty())
        return camera;
    const View view(camera, QSizeF(1, 1), box.low.z);
    double width = 0, height = 0;
    for (const Point &corner : box.corners()) {
        const View::Seen seen = view.seen(corner);
        width = std::max(width, 2 * std::abs(seen.right));
        height = std::max(height, 2 * std::abs(seen.up));
    }
    if (!(std::max(width, height) > 0))
        return camera;
    Camera result = camera;
    result.width = std::max(width, height * aspect) * 1.1;
    result.height = result.width / aspect;
    return result;
}

Camera facing(const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, double height)
{
    double ratio = dist(p1, p3) / dist(p2, p3);
    if (ratio < 1)
        ratio = 1 / ratio;
    if (!std::isfinite(ratio))
        ratio = 1;
    Camera camera;
    camera.target = {(p1.x + p2.x) / 2, (p1.y + p2.y) / 2, (known(p1.z) + known(p2.z) + height) / 2};
    camera.position = {p3.x, p3.y, known(p3.z) + 0.1};
    camera.up = {0, 0, 1};
    camera.width = dist(p1, p2) * ratio * 1.1;
    camera.height = height * ratio * 1.1;
    camera.projection = Projection::Perspective;
    return camera;
}

Camera aimedAt(const Camera &camera, const Point &place)
{
    const Point sight = camera.direction() * -1;
    const double beyond = dot(place - camera.target, sight);
    if (!std::isfinite(beyond))
        return camera;
    Camera result = camera;
    result.target = camera.target + sight * beyond;
    if (camera.projection != Projection::Perspective) {
        result.position = camera.position + sight * beyond;
        return result;
    }
    const double farther = 1 + beyond / length(camera.position - camera.target);
    if (!(farther > 1e-3)) // at the eye or behind it
        return camera;
    result.width *= farther;
    result.height *= farther;
    return result;
}

Camera inPerspective(const Camera &camera, const Box &content)
{
    constexpr double maxDistance = 1e9; // a slip of the finger must not move the camera farther away
    double reach = std::hypot(camera.width, camera.height);
    if (!content.isEmpty())
        for (const Point &corner : content.corners())
            reach = std::max(reach, length(corner - camera.target));
    Camera result = camera;
    result.position = camera.target + camera.direction() * (2.5 * std::min(reach, maxDistance));
    result.projection = Projection::Perspective;
    return result;
}

Camera boxed(double x1, double x2, double y1, double y2, double factor, bool isStretched)
{
    Camera camera;
    camera.target = {(x1 + x2) / 2, (y1 + y2) / 2, 0};
    camera.width = std::abs(x2 - x1) * (1 + 2 * factor);
    camera.height = std::abs(y2 - y1) * (1 + 2 * factor);
    camera.position = camera.target + Point{0, 0, std::max({camera.width, camera.height, 1.0})};
    camera.projection = isStretched ? Projection::Stretched : Projection::Orthographic;
    return camera;
}

ScaleBar scaleBarFor(double target)
{
    if (!(target > 0) || !std::isfinite(target))
        return {};
    const int power = int(std::floor(std::log10(target)));
    double step = 2;
    int decimals = 0;
    if (target < 1) {
        step = std::pow(10.0, power);
        decimals = -power;
    } else if (target >= 100) {
        step = 5 * std::pow(10.0, power - 1);
    } else if (target >= 10) {
        step = 10;
    }
    const double steps = std::ceil(target / step * (1 - 1e-12)); // 0.3 / 0.1 is a little more than 3
    const double length = target < 1 ? steps / std::pow(10.0, -power) : steps * step;
    return {length, length == 1 ? 0 : decimals};
}
