#pragma once

#include "foundation/failure.h"

#include <QJsonObject>
#include <QMap>
#include <QStringList>

#include <array>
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
    /// The office has named the road so before.
    QStringList formerNames = {};
    /// The last of them, as long as only its place and its name speak for that.
    QString guessedName = {};
    /// Roads that run beside it under names like its own, and are no versions of it.
    QStringList otherRoads = {};
    /// By source: names that are gone, each with the one that stands for it. Empty: the surveyor has to say so first.
    std::array<QMap<QString, QString>, std::size(allSources)> replaced = {};
    /// Stakes that were set by one source go by the other since that took its place. By sourceInWords().
    QMap<QString, QString> successors = {};
    /// Or they keep it beside these others, as where two are staked in turn.
    QMap<QString, QStringList> keptBeside = {};

    QString &name(ElevationSource source);

    bool operator==(const RoadChoices &) const = default;
};
using ChoicesByRoad = QMap<QString, RoadChoices>;

/// Only what counts for the elevations; roadChoicesOf() takes it apart again.
QString sourceInWords(const RoadChoices &choices);

/// Without names that are gone.
QJsonObject toJson(const RoadChoices &choices);
std::optional<RoadChoices> roadChoicesOf(const QJsonObject &json);

/// Without the file there are none. Nothing when it cannot be read.
std::optional<ChoicesByRoad> readRoadChoices(const QString &path);
[[nodiscard]] std::optional<Failure> writeRoadChoices(const QString &path, const ChoicesByRoad &choices);
