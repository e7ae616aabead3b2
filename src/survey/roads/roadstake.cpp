#include "survey/roads/roadstake.h"

#include "foundation/files/heldfolder.h"
#include "foundation/files/wholefile.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>

#include <algorithm>
#include <cmath>

static constexpr std::pair<const char *, double RoadStakeChoice::*> lengths[]
    = {{"distance", &RoadStakeChoice::distance}, {"station", &RoadStakeChoice::station},
        {"offset", &RoadStakeChoice::offset}, {"extraOffset", &RoadStakeChoice::adjustment},
        {"verticalOffset", &RoadStakeChoice::verticalOffset}};

/// "[[3,-0.075],[1,-0.06]]".
static QJsonArray toJson(const std::vector<SectionStrip> &strips)
{
    const auto rounded = [](double length) { return std::round(length * 1e4) / 1e4; };
    QJsonArray written;
    for (const SectionStrip &strip : strips)
        written.append(QJsonArray{rounded(strip.width), rounded(strip.rise)});
    return written;
}

static std::vector<SectionStrip> stripsOf(const QJsonArray &read)
{
    std::vector<SectionStrip> strips;
    for (const QJsonValue strip : read)
        strips.push_back({strip.toArray()[0].toDouble(), strip.toArray()[1].toDouble()});
    return strips;
}

static RoadStake roadStakeOf(const QJsonObject &read)
{
    RoadStake stake{.road = read["road"].toString(), .unit = read["unit"].toInt(), .isSlope = read["slope"].toBool()};
    RoadStakeChoice choice{.side = read["side"].toString() == u"right" ? 1 : -1};
    for (const auto &[name, length] : lengths) {
        choice.*length = read[QLatin1StringView(name)].toDouble(undefined);
        if (!std::isfinite(choice.*length))
            return {};
    }
    if (const QJsonValue corner = read["corner"]; corner.isDouble())
        choice.corner = corner.toInt();
    choice.strips = stripsOf(read["strips"].toArray());
    choice.strip = std::clamp(read["strip"].toInt(), 0, std::max(int(choice.strips.size()) - 1, 0));
    choice.cornersThere = read["cornersThere"].toInt();
    choice.numberOnFace = std::max(read["numberOnFace"].toInt(1), 1);
    if (const QJsonValue typed = read["typedElevation"]; typed.isDouble())
        choice.typeHere({typed.toDouble(), read["usualVerticalOffset"].toDouble()});
    stake.choice = choice;
    return stake;
}

static QJsonObject toJson(const RoadStake &stake)
{
    const RoadStakeChoice &choice = *stake.choice;
    QJsonObject written{{"road", stake.road}, {"unit", stake.unit}, {"slope", stake.isSlope},
        {"side", choice.side > 0 ? "right" : "left"}};
    for (const auto &[name, length] : lengths)
        written[QLatin1StringView(name)] = choice.*length;
    if (choice.corner) {
        written["corner"] = *choice.corner;
        written["strips"] = toJson(choice.strips);
        written["strip"] = choice.strip;
    }
    if (choice.typed && !choice.isTypedElsewhere()) {
        written["typedElevation"] = choice.typed->elevation;
        written["usualVerticalOffset"] = choice.typed->usualOffset;
    }
    return written;
}

RoadStake readRoadStake(const QString &path)
{
    holdFile(path);
    QFile file(path);
    return roadStakeOf(
        QJsonDocument::fromJson(file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray()).object());
}

std::optional<Failure> writeRoadStake(const QString &path, const RoadStake &stake)
{
    return writeWholeFile(path, QJsonDocument(toJson(stake)).toJson());
}
