#pragma once

#include "kit/scene/scene.h"
#include "surface/records/surfacerecord.h"

#include <QStringList>

#include <optional>
#include <stop_token>

class SurfaceModule;

/// What the map draws of a surface.
struct SurfacePicture {
    struct Look {
        int display = 0; // SurfaceQM::Display
        bool hasColours = false;
        std::array<QRgb, 256> palette = {};

        bool operator==(const Look &) const = default;
    };
    struct Part {
        scene::Net net;
        int edgeColour = 0; // number of the colour of its edges; 0: the colour of the whole surface
    };
    std::vector<Part> parts = {};
    std::vector<std::vector<scene::Point>> contours = {};

    static SurfacePicture of(SurfaceModule &module, const QString &name, const Look &look);
};

/// The points and lines that a surface is made from.
struct Ground {
    std::vector<std::pair<long, PntXYZ>> points = {}; // each with its record number
    std::vector<std::pair<int, std::vector<PntXYZ>>> lines = {}; // each with the id of its figure

    /// Sorts points and lines first. Of points at one place the first one counts, and the order matters where lines
    /// cross, so both must be the same each time the project is opened.
    nv_surface toSurface(const QString &name) &&;
};

/// A surface that was built in another thread, with its picture.
struct BuiltSurface {
    std::optional<nv_surface> surface; // nullopt if the build was stopped
    SurfacePicture picture;
    QStringList messages;

    static BuiltSurface of(const QString &name, Ground ground, const SurfaceSettings &settings,
        const SurfacePicture::Look &look, const std::stop_token &stop);
};
