#pragma once

#include "geocomprocedures.h"
#include "stationfront.h"
#include <QList>
#include <QMap>

/// A simulated total station that speaks GeoCOM in the way of its generation. Its prism constants are relative to that
/// of the round prism.
class GeoComFront : public StationFront {
public:
    struct Build {
        QByteArray name = "TS15 P 1 R1000";
        bool isRobot = true;
        bool hasPowerSearch = true;
        bool isReflectorless = true;
        bool hasLaser = true;
        bool hasGuideLight = true;
        GeoComGeneration generation = GeoComGeneration::Viva;
        QList<int> unknownPrismTypes = {};
    };
    struct Prism {
        double constant = 0; // metres
        int reflector = 1; // 1: prism, 2: reflective tape
    };
    /// Settings that the surveyor could also change on the instrument's keyboard.
    struct Settings {
        double prismConstant = 0.0175; // metres; the last user had a mini prism
        int edmMode = 3;
        bool isAtrOn = false;
        bool isLockModeOn = false;
        bool isLaserOn = false;
        bool isPlummetOn = false;
        int guideLight = 0;
        int plummetPercent = 40;
    };

    GeoComFront() = default;
    explicit GeoComFront(Build build) : m_build(std::move(build)) { }

    QByteArray answer(const QByteArray &command, StationWorld &world) override;
    QByteArray refusal(const QByteArray &command) const override;
    bool isAbort(const QByteArray &command) const override { return command == "c\r\n"; }
    void restart() override;

    Settings settings;
    QMap<QByteArray, Prism> userPrisms;

private:
    struct Call;
    struct Reply {
        int code = 0;
        QByteArrayList values = {};
    };
    using MaybeReply = std::optional<Reply>; // nullopt: the procedure does not belong to this group

    static std::optional<Call> read(const QByteArray &command);
    MaybeReply identify(const Call &call) const;
    MaybeReply light(const Call &call);
    MaybeReply choosePrism(const Call &call);
    MaybeReply measure(const Call &call, StationWorld &world);
    MaybeReply switchAutomation(const Call &call, StationWorld &world);
    MaybeReply move(const Call &call, StationWorld &world);
    MaybeReply search(const Call &call, StationWorld &world);
    Reply observation(const StationWorld &world, std::optional<double> distance) const;
    Reply setEdmMode(int mode);
    Reply measured(const StationWorld &world, std::optional<double> distance);
    bool isReflectorless() const { return m_build.isReflectorless && m_build.generation > GeoComGeneration::Tps1000; }
    bool hasPowerSearch() const { return m_build.hasPowerSearch && m_build.generation > GeoComGeneration::Tps1100; }
    bool measuresWithoutPrism() const;
    std::optional<double> distanceToPrism(const StationWorld &world) const;
    std::optional<Prism> standardPrism(int type) const;

    Build m_build;
    bool m_isDistanceStarted = false;
    bool m_holdsDistance = false; // the circle cannot be set until the distance is cleared
    bool m_isControllerOn = false;
    StationWorld::Window m_searchWindow;
};
