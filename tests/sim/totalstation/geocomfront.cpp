#include "geocomfront.h"

#include <QRegularExpression>
#include <numbers>

namespace {

constexpr double perDegree = std::numbers::pi / 180;
constexpr int unknownProcedure = 3081; // communication code

enum ReturnCode {
    Ok = 0,
    InvalidParameter = 2,
    InvalidResult = 3,
    NotImplemented = 5,
    DeviceNotInstalled = 778,
    AccuracyNotGuaranteed = 1284,
    DistanceError = 1292,
    StillMeasuring = 1293,
    ControllerNotReady = 1792,
    NoTarget = 8710,
    NotEnabled = 8714,
};

QByteArray real(double value) { return QByteArray::number(value, 'f', 15); }
QByteArray radians(double degrees) { return real(degrees * perDegree); }
QByteArray quoted(const QByteArray &text) { return '"' + text + '"'; }

QByteArray line(int communication, const QByteArray &id, int code, const QByteArrayList &values = {})
{
    const QByteArrayList head{"%R1P", QByteArray::number(communication), id + ':' + QByteArray::number(code)};
    return (head + values).join(',') + "\r\n";
}

} // namespace

struct GeoComFront::Call {
    int procedure = 0;
    QByteArray id;
    QByteArrayList parameters;

    int valueCount() const { return parameters == QByteArrayList{{}} ? 0 : int(parameters.size()); }
    int whole(int i) const { return parameters.value(i).toInt(); }
    double number(int i) const { return parameters.value(i).toDouble(); }
    double degrees(int i) const { return number(i) / perDegree; }
    QByteArray text(int i) const { return parameters.value(i).replace('"', ""); }
};

std::optional<GeoComFront::Call> GeoComFront::read(const QByteArray &command)
{
    const QRegularExpression form(QStringLiteral(R"(\A%R1Q,(\d+),(\d+):((?:(?:-?[\d.]+|"[^",]*"),?)*)\r\n\z)"));
    const auto match = form.match(QString::fromLatin1(command));
    if (!match.hasMatch())
        return std::nullopt;
    return Call{match.captured(1).toInt(), match.captured(2).toLatin1(), match.captured(3).toLatin1().split(',')};
}

QByteArray GeoComFront::answer(const QByteArray &command, StationWorld &world)
{
    if (isAbort(command))
        return "?\r\n";
    const auto call = read(command);
    if (!call)
        return refusal(command);
    if (const int code = geoComRefusal(m_build.generation, call->procedure, call->valueCount()))
        return line(code, call->id, Ok);
    MaybeReply reply = identify(*call);
    for (const auto group : {&GeoComFront::light, &GeoComFront::choosePrism})
        reply = reply ? reply : (this->*group)(*call);
    reply = reply ? reply : measure(*call, world);
    for (const auto group : {&GeoComFront::switchAutomation, &GeoComFront::move, &GeoComFront::search})
        reply = reply || !m_build.isRobot ? reply : (this->*group)(*call, world);
    return reply ? line(0, call->id, reply->code, reply->values) : line(unknownProcedure, call->id, Ok);
}

QByteArray GeoComFront::refusal(const QByteArray &command) const
{
    const auto call = read(command);
    return call ? line(0, call->id, InvalidParameter) : QByteArray("@W127\r\n");
}

void GeoComFront::restart()
{
    settings = {};
    m_isDistanceStarted = m_holdsDistance = m_isControllerOn = false;
}

GeoComFront::MaybeReply GeoComFront::identify(const Call &call) const
{
    const int options = (m_build.hasGuideLight ? 0x10 : 0) | (m_build.hasLaser ? 0x200 : 0)
        | (isReflectorless() ? 0x400 : 0) | (hasPowerSearch() ? 0x800 : 0);
    switch (call.procedure) {
    case 0: // does nothing
    case 109: // sets the delay before answers
    case 111: // switch on
    case 9008: // positioning tolerance
        return Reply{};
    case 110:
        return Reply{Ok, {"1", "50", "0"}};
    case 5003:
        return Reply{Ok, {"1620345"}};
    case 5004:
        return Reply{Ok, {quoted(m_build.name)}};
    case 5009:
        return Reply{Ok, {"6.4"}};
    case 5034:
        return Reply{Ok, {"5", "60", "2"}};
    case 5035:
        return Reply{Ok, {"100", QByteArray::number(options)}};
    case 5039:
        return Reply{Ok, {"80", "2", "2"}};
    }
    return std::nullopt;
}

GeoComFront::MaybeReply GeoComFront::light(const Call &call)
{
    if (call.procedure == 1031 || call.procedure == 1059) {
        settings.guideLight = m_build.hasGuideLight ? call.whole(0) : 0;
        return Reply{m_build.hasGuideLight ? Ok : DeviceNotInstalled};
    }
    switch (call.procedure) {
    case 1032:
        settings.guideLight = call.whole(0) + 1;
        return Reply{};
    case 1004:
        settings.isLaserOn = m_build.hasLaser && call.whole(0);
        return Reply{m_build.hasLaser ? Ok : DeviceNotInstalled};
    case 5040:
        settings.plummetPercent = call.whole(0);
        return Reply{};
    case 5041:
        return Reply{Ok, {QByteArray::number(settings.plummetPercent)}};
    case 5043:
        settings.isPlummetOn = call.whole(0);
        return Reply{};
    }
    return std::nullopt;
}

std::optional<GeoComFront::Prism> GeoComFront::standardPrism(int type) const
{
    const QMap<int, Prism> known{{0, {0, 1}}, {1, {0.0175, 1}}, {2, {0.0344, 2}}, {3, {0.0231, 1}}, {7, {0.030, 1}},
        {8, {0, 1}}, {10, {0.0344, 2}}, {12, {0.0281, 1}}};
    const int last = m_build.generation == GeoComGeneration::Tps1100 ? 3 : 12;
    if (!known.contains(type) || type > last || m_build.unknownPrismTypes.contains(type))
        return std::nullopt;
    return known[type];
}

GeoComFront::MaybeReply GeoComFront::choosePrism(const Call &call)
{
    const int userType = 9;
    const auto userPrism = [&](int i) {
        return userPrisms.contains(call.text(i)) ? std::optional(userPrisms[call.text(i)]) : std::nullopt;
    };
    const auto use = [&](std::optional<Prism> prism) {
        settings.prismConstant = prism ? prism->constant : settings.prismConstant;
        return Reply{prism ? Ok : InvalidParameter};
    };
    switch (call.procedure) {
    case 2024:
        return use(Prism{call.number(0)});
    case 17008:
        return use(standardPrism(call.whole(0)));
    case 17030: // the name only counts for a user-defined prism
        return use(call.whole(0) == userType ? userPrism(1) : standardPrism(call.whole(0)));
    case 17023:
        if (const auto prism = standardPrism(call.whole(0)))
            return Reply{Ok, {quoted("Standard"), real(prism->constant), QByteArray::number(prism->reflector)}};
        return Reply{InvalidParameter};
    case 17033:
        if (const auto prism = userPrism(0))
            return Reply{Ok, {real(prism->constant), QByteArray::number(prism->reflector), quoted("User")}};
        return Reply{InvalidParameter};
    case 17032:
        userPrisms[call.text(0)] = {call.number(1), call.whole(2)};
        return Reply{};
    }
    return std::nullopt;
}

bool GeoComFront::measuresWithoutPrism() const
{
    const bool countsAnew = m_build.generation > GeoComGeneration::Tps1000; // on the older ones, mode 5 tracks a prism
    return countsAnew && (settings.edmMode == 5 || settings.edmMode == 8);
}

GeoComFront::Reply GeoComFront::setEdmMode(int mode)
{
    const bool isOldest = m_build.generation == GeoComGeneration::Tps1000;
    if (mode < (isOldest ? 0 : 1) || mode > (isOldest ? 5 : 9))
        return {InvalidParameter};
    const int before = std::exchange(settings.edmMode, mode);
    if (!measuresWithoutPrism() || isReflectorless())
        return {};
    settings.edmMode = before;
    return {InvalidResult};
}

std::optional<double> GeoComFront::distanceToPrism(const StationWorld &world) const
{
    const auto path = world.pathToPrism();
    return path ? std::optional(*path + StationWorld::roundPrismMm / 1000 + settings.prismConstant) : std::nullopt;
}

GeoComFront::Reply GeoComFront::observation(const StationWorld &world, std::optional<double> distance) const
{
    const int code = !distance ? DistanceError : world.isLevel() ? Ok : AccuracyNotGuaranteed;
    return {code, {radians(world.circle()), radians(world.zenith), real(distance.value_or(0))}};
}

GeoComFront::Reply GeoComFront::measured(const StationWorld &world, std::optional<double> distance)
{
    m_holdsDistance |= distance.has_value();
    return observation(world, distance);
}

GeoComFront::MaybeReply GeoComFront::measure(const Call &call, StationWorld &world)
{
    const int levelCode = world.isLevel() ? Ok : AccuracyNotGuaranteed;
    const QByteArray accuracy = real(0.000005);
    switch (call.procedure) {
    case 2003: // the cross tilt comes before the lengthwise tilt
        return Reply{levelCode,
            {radians(world.circle()), radians(world.zenith), accuracy, "123456", radians(world.crossTilt),
                radians(world.lengthTilt), accuracy, "123456", world.zenith > 180 ? "1" : "0"}};
    case 2008: // with 1, starts a distance; with 0, stops it; with 3, clears it
        m_isDistanceStarted = call.whole(0) == 1;
        m_holdsDistance &= call.whole(0) != 3;
        return Reply{};
    case 2020:
        return setEdmMode(call.whole(0));
    case 2107:
        return Reply{levelCode, {radians(world.circle()), radians(world.zenith)}};
    case 2108: {
        const bool isContinuous = settings.edmMode == 8;
        if (!std::exchange(m_isDistanceStarted, m_isDistanceStarted && isContinuous))
            return observation(world, std::nullopt);
        return measured(world, measuresWithoutPrism() ? world.distanceToWall() : distanceToPrism(world));
    }
    case 2026:
        return Reply{Ok, {world.zenith > 180 ? "1" : "0"}};
    case 2113:
        if (m_holdsDistance)
            return Reply{StillMeasuring};
        world.setCircle(call.degrees(0));
        return Reply{};
    case 2117:
        return measured(world, distanceToPrism(world));
    }
    return std::nullopt;
}

GeoComFront::MaybeReply GeoComFront::switchAutomation(const Call &call, StationWorld &world)
{
    if (call.procedure == 9018 || call.procedure == 18005) {
        settings.isAtrOn = call.whole(0);
        settings.isLockModeOn &= settings.isAtrOn;
    } else if (call.procedure == 9020 || call.procedure == 18007) {
        settings.isLockModeOn = call.whole(0);
    } else if (call.procedure == 9013) {
        return Reply{!settings.isLockModeOn ? NotEnabled : world.lockOn() ? Ok : NoTarget};
    } else if (call.procedure == 6021) {
        return Reply{Ok, {QByteArray::number(int(world.lock))}};
    } else {
        return std::nullopt;
    }
    if (!settings.isLockModeOn)
        world.lock = StationWorld::Lock::None;
    return Reply{};
}

GeoComFront::MaybeReply GeoComFront::move(const Call &call, StationWorld &world)
{
    switch (call.procedure) {
    case 9027:
        if (world.lock != StationWorld::Lock::None)
            return Reply{ControllerNotReady};
        world.turnTo(call.degrees(0), call.degrees(1));
        return Reply{};
    case 6001: // with 1, the motors run at the speeds of 6004
        m_isControllerOn = call.whole(0) == 1;
        return Reply{};
    case 6002:
        world.azimuthPerSecond = world.zenithPerSecond = 0;
        return Reply{};
    case 6004:
        if (!m_isControllerOn)
            return Reply{ControllerNotReady};
        world.azimuthPerSecond = call.degrees(0);
        world.zenithPerSecond = call.degrees(1);
        return Reply{};
    }
    return std::nullopt;
}

GeoComFront::MaybeReply GeoComFront::search(const Call &call, StationWorld &world)
{
    const auto found = [](bool isFound) { return Reply{isFound ? Ok : NoTarget}; };
    if (call.procedure >= 9043 && call.procedure <= 9052 && !hasPowerSearch())
        return Reply{NotImplemented};
    StationWorld::Window &window = m_searchWindow;
    switch (call.procedure) {
    case 9029:
        return found(world.search(world.around(call.degrees(0), call.degrees(1))));
    case 9037:
        return found(world.centreOnPrism() || world.search(world.around(call.degrees(0), call.degrees(1))));
    case 9043:
        window = {call.degrees(0), call.degrees(1), call.degrees(2), call.degrees(3), window.nearest, window.farthest};
        return Reply{};
    case 9044:
        window.nearest = call.number(0);
        window.farthest = call.number(1);
        return Reply{window.nearest >= 0 && window.farthest <= 400 ? Ok : InvalidParameter};
    case 9048:
        return Reply{};
    case 9051:
        return found(world.search({world.circle(), world.zenith, 360, 40, window.nearest, window.farthest}));
    case 9052:
        return found(world.search(window));
    }
    return std::nullopt;
}
