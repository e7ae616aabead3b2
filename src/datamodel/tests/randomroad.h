#pragma once

#include "datamodel/roads/alignment.h"

#include <random>

/// Returns a road of lines, spirals and arcs that turn both ways. Each element starts in the direction in which the one
/// before it ends.
inline std::unique_ptr<Alignment> randomRoad(int elements, unsigned seed, double smallestRadius = 60)
{
    std::mt19937 engine(seed);
    const auto between
        = [&engine](double low, double high) { return std::uniform_real_distribution(low, high)(engine); };
    auto road = std::make_unique<Alignment>();
    road->setStaStart(1000);
    CoordGeom *geometry = road->coordGeom().append(std::make_unique<CoordGeom>());

    Start place;
    place.setEasting(500000);
    place.setNorthing(5800000);
    const PointType *from = &place;
    double azimuth = between(0, 360);
    const auto add = [&](auto element) {
        element->UpdateStart(from, azimuth, true);
        azimuth = element->EndDirection();
        from = geometry->GeomList().append(std::move(element))->getEnd();
    };
    double radius = 0, spiral = 0;
    int rotation = EnumClockwise::cw;
    for (int i = 0; i < elements; ++i) {
        if (i % 4 == 0) {
            auto line = std::make_unique<Line>();
            line->setLength(between(10, 300));
            line->setDir(azimuth);
            add(std::move(line));
            radius = between(smallestRadius, 1000);
            spiral = between(20, radius / 2);
            rotation = engine() % 2 ? EnumClockwise::cw : EnumClockwise::ccw;
        } else if (i % 4 == 2) {
            auto curve = std::make_unique<Curve>();
            curve->Init();
            curve->setRot(rotation);
            curve->setRadius(radius);
            curve->setLength(between(0.1, 1.5) * radius);
            curve->setDirStart(azimuth);
            add(std::move(curve));
        } else {
            auto transition = std::make_unique<Spiral>();
            transition->Init();
            transition->setRot(rotation);
            transition->setLength(spiral);
            transition->setDirStart(azimuth);
            if (i % 4 == 1) {
                transition->setRadiusEnd(radius);
            } else {
                transition->setRadiusStart(radius);
                transition->setRadiusEndInfinite(true);
            }
            add(std::move(transition));
        }
    }
    return road;
}
