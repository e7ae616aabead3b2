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
        int edgeColour = 0; // its number; 0: as the whole surface
    };
    std::vector<Part> parts = {};
    std::vector<std::vector<scene::Point>> contours = {};

    static SurfacePicture of(SurfaceModule &module, const QString &name, const Look &look);
};

/// The points and lines that the ground is made of.
struct Ground {
    std::vector<std::pair<long, PntXYZ>> points = {}; // with their records
    std::vector<std::pair<int, std::vector<PntXYZ>>> lines = {}; // with the ids of their figures

    /// Of points at one place the first stays, and where lines cross, their order counts. Both must be the same after
    /// the project was opened again.
    nv_surface toSurface(const QString &name) &&;
};

/// A surface that is built away from the window's thread, with its picture.
struct BuiltSurface {
    std::optional<nv_surface> surface; // none when it was stopped
    SurfacePicture picture;
    QStringList messages;

    static BuiltSurface of(const QString &name, Ground ground, const SurfaceSettings &settings,
        const SurfacePicture::Look &look, const std::stop_token &stop);
};
