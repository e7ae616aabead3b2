#include "survey/roads/roadchoices.h"

#include "foundation/files/overwriteguard.h"
#include "foundation/files/wholefile.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

// In the order of ElevationSource.
static const QStringList sourceWords{"profile", "template", "sections", "surface"};

QString &RoadChoices::name(ElevationSource source)
{
    QString *const names[] = {&profile, &roadTemplate, &sectionSurface, &surface};
    return *names[int(source)];
}

static QJsonObject toJson(const RoadChoices &choices)
{
    return {{"elevations", sourceWords[int(choices.source)]}, {"profile", choices.profile},
        {"template", choices.roadTemplate}, {"sections", choices.sectionSurface}, {"surface", choices.surface}};
}

static std::optional<RoadChoices> roadChoicesOf(const QJsonObject &json)
{
    const qsizetype source = sourceWords.indexOf(json["elevations"].toString());
    if (source < 0)
        return std::nullopt;
    return RoadChoices{.source = ElevationSource(source),
        .profile = json["profile"].toString(),
        .roadTemplate = json["template"].toString(),
        .sectionSurface = json["sections"].toString(),
        .surface = json["surface"].toString()};
}

std::optional<ChoicesByRoad> readRoadChoices(const QString &path)
{
    ChoicesByRoad all;
    guardFile(path);
    QFile file(path);
    if (!file.exists())
        return all;
    const QJsonDocument document = QJsonDocument::fromJson(file.open(QIODevice::ReadOnly) ? file.readAll() : "");
    if (!document.isObject())
        return std::nullopt;
    const QJsonObject roads = document.object();
    for (const QString &name : roads.keys()) {
        const auto choices = roadChoicesOf(roads[name].toObject());
        if (!choices)
            return std::nullopt;
        all[name] = *choices;
    }
    return all;
}

std::optional<Failure> writeRoadChoices(const QString &path, const ChoicesByRoad &choices)
{
    QJsonObject roads;
    for (auto road = choices.begin(); road != choices.end(); ++road)
        roads[road.key()] = toJson(*road);
    return writeWholeFile(path, QJsonDocument(roads).toJson());
}
