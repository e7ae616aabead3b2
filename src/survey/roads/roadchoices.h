#pragma once

#include "foundation/failure.h"

#include <QMap>
#include <QString>

#include <optional>

/// Where the design elevations of a road come from.
enum class ElevationSource { Profile, Template, CrossSections, Surface };
inline constexpr ElevationSource allSources[]
    = {ElevationSource::Profile, ElevationSource::Template, ElevationSource::CrossSections, ElevationSource::Surface};

/// What the surveyor chose for one road, all by name.
struct RoadChoices {
    ElevationSource source = ElevationSource::Profile;
    QString profile = {}; // as AlignmentQM::namedProfiles has it
    QString roadTemplate = {}; // as ProjectRoads::templatesOf has it
    QString sectionSurface = {}; // as AlignmentQM::ListSectionSurfaces has it
    QString surface = {};

    QString &name(ElevationSource source);

    bool operator==(const RoadChoices &) const = default;
};
using ChoicesByRoad = QMap<QString, RoadChoices>;

/// Without the file there are none. Nothing when it cannot be read.
std::optional<ChoicesByRoad> readRoadChoices(const QString &path);
[[nodiscard]] std::optional<Failure> writeRoadChoices(const QString &path, const ChoicesByRoad &choices);
