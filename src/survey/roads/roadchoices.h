#pragma once

#include "foundation/failure.h"

#include <QMap>
#include <QString>

#include <optional>

/// Where the design elevations of a road come from.
enum class ElevationSource { Profile, Template, CrossSections, Surface };
inline constexpr ElevationSource allSources[]
    = {ElevationSource::Profile, ElevationSource::Template, ElevationSource::CrossSections, ElevationSource::Surface};

/// What the surveyor has chosen for one road. Everything is named, not referenced.
struct RoadChoices {
    ElevationSource source = ElevationSource::Profile;
    QString profile = {}; // a name from AlignmentQM::namedProfiles()
    QString roadTemplate = {}; // a name from ProjectRoads::templatesOf()
    QString sectionSurface = {}; // a name from AlignmentQM::ListSectionSurfaces()
    QString surface = {};

    QString &name(ElevationSource source);

    bool operator==(const RoadChoices &) const = default;
};
using ChoicesByRoad = QMap<QString, RoadChoices>;

/// Returns an empty map if the file doesn't exist, and nullopt if it can't be read.
std::optional<ChoicesByRoad> readRoadChoices(const QString &path);
[[nodiscard]] std::optional<Failure> writeRoadChoices(const QString &path, const ChoicesByRoad &choices);
