#include "survey/roads/roadchoices.h"

#include "foundation/files/heldfolder.h"
#include "foundation/files/wholefile.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>

// In the order of ElevationSource.
static const QStringList sourceWords{"profile", "template", "sections", "surface"};

QString &RoadChoices::name(ElevationSource source)
{
    QString *const names[] = {&profile, &roadTemplate, &sectionSurface, &surface};
    return *names[int(source)];
}

QJsonObject toJson(const RoadChoices &choices)
{
    return {{"elevations", sourceWords[int(choices.source)]}, {"profile", choices.profile},
        {"template", choices.roadTemplate}, {"sections", choices.sectionSurface}, {"surface", choices.surface}};
}

QString sourceInWords(const RoadChoices &choices)
{
    RoadChoices counting{.source = choices.source};
    counting.name(choices.source) = RoadChoices(choices).name(choices.source);
    if (choices.source == ElevationSource::Template)
        counting.profile = choices.profile;
    return QString::fromUtf8(QJsonDocument(toJson(counting)).toJson(QJsonDocument::Compact));
}

std::optional<RoadChoices> roadChoicesOf(const QJsonObject &json)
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

static QJsonObject replacedToJson(const RoadChoices &choices)
{
    QJsonObject written;
    for (const ElevationSource source : allSources)
        for (const auto &[gone, now] : choices.replaced[std::size_t(source)].asKeyValueRange()) {
            QJsonObject names = written[sourceWords[int(source)]].toObject();
            names[gone] = now;
            written[sourceWords[int(source)]] = names;
        }
    return written;
}

static void readReplaced(const QJsonObject &json, RoadChoices &choices)
{
    for (const ElevationSource source : allSources) {
        const QJsonObject names = json[sourceWords[int(source)]].toObject();
        for (const QString &gone : names.keys())
            choices.replaced[std::size_t(source)][gone] = names[gone].toString();
    }
}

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
        const auto choices = roadChoicesOf(roads[name].toObject());
        if (!choices)
            return std::nullopt;
        all[name] = *choices;
        readReplaced(roads[name].toObject()["replaced"].toObject(), all[name]);
        all[name].formerNames = roads[name].toObject()["formerNames"].toVariant().toStringList();
        all[name].guessedName = roads[name].toObject()["guessedName"].toString();
        all[name].otherRoads = roads[name].toObject()["otherRoads"].toVariant().toStringList();
        const QJsonObject successors = roads[name].toObject()["successors"].toObject();
        for (const QString &former : successors.keys())
            all[name].successors[former] = successors[former].toString();
        const QJsonObject kept = roads[name].toObject()["keptBeside"].toObject();
        for (const QString &source : kept.keys())
            all[name].keptBeside[source] = kept[source].toVariant().toStringList();
    }
    return all;
}

std::optional<Failure> writeRoadChoices(const QString &path, const ChoicesByRoad &choices)
{
    QJsonObject roads;
    for (auto road = choices.begin(); road != choices.end(); ++road) {
        QJsonObject written = toJson(*road);
        if (const QJsonObject replaced = replacedToJson(*road); !replaced.isEmpty())
            written["replaced"] = replaced;
        if (!road->formerNames.isEmpty())
            written["formerNames"] = QJsonArray::fromStringList(road->formerNames);
        if (!road->guessedName.isEmpty())
            written["guessedName"] = road->guessedName;
        if (!road->otherRoads.isEmpty())
            written["otherRoads"] = QJsonArray::fromStringList(road->otherRoads);
        QJsonObject successors;
        for (const auto &[former, now] : road->successors.asKeyValueRange())
            successors[former] = now;
        if (!successors.isEmpty())
            written["successors"] = successors;
        QJsonObject kept;
        for (const auto &[source, others] : road->keptBeside.asKeyValueRange())
            kept[source] = QJsonArray::fromStringList(others);
        if (!kept.isEmpty())
            written["keptBeside"] = kept;
        roads[road.key()] = written;
    }
    return writeWholeFile(path, QJsonDocument(roads).toJson());
}
