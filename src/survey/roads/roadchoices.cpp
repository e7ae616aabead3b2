#include "survey/roads/roadchoices.h"

#include "foundation/files/heldfolder.h"
#include "foundation/files/wholefile.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

// In the order of ElevationSource.
static const QStringList sourceWords{"profile", "template", "sections", "surface"};

std::optional<ChoicesByRoad> readRoadChoices(const QString &path)
{
    ChoicesByRoad all;
    holdFile(path);
    QFile file(path);
    if (!file.exists())
        return all;
    const QJsonDocument document = QJsonDocument::fromJson(file.open(QIODevice::ReadOnly) ? file.readAll() : "");
    if (!document.isObject())
        return std::nullopt;
    const QJsonObject roads = document.object();
    for (const QString &name : roads.keys()) {
        const QJsonObject road = roads[name].toObject();
        const qsizetype source = sourceWords.indexOf(road["elevations"].toString());
        if (source < 0)
            return std::nullopt;
        all[name] = {.source = ElevationSource(source),
            .profile = road["profile"].toString(),
            .roadTemplate = road["template"].toString(),
            .sectionSurface = road["sections"].toString(),
            .surface = road["surface"].toString()};
    }
    return all;
}

std::optional<Failure> writeRoadChoices(const QString &path, const ChoicesByRoad &choices)
{
    QJsonObject roads;
    for (auto road = choices.begin(); road != choices.end(); ++road)
        roads[road.key()] = QJsonObject{{"elevations", sourceWords[int(road->source)]}, {"profile", road->profile},
            {"template", road->roadTemplate}, {"sections", road->sectionSurface}, {"surface", road->surface}};
    return writeWholeFile(path, QJsonDocument(roads).toJson());
}
