#include "survey/roads/roadstake.h"

#include "foundation/files/heldfolder.h"
#include "foundation/files/wholefile.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

#include <cmath>

static constexpr std::pair<const char *, double RoadStakeChoice::*> lengths[]
    = {{"distance", &RoadStakeChoice::distance}, {"station", &RoadStakeChoice::station},
        {"offset", &RoadStakeChoice::offset}, {"extraOffset", &RoadStakeChoice::adjustment},
        {"verticalOffset", &RoadStakeChoice::verticalOffset}};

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
    if (choice.corner)
        written["corner"] = *choice.corner;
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
