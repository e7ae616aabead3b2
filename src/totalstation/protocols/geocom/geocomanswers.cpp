#include "totalstation/protocols/geocom/geocom.h"

#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"

namespace t2 {

namespace {

using enum GeoCom::Procedure;

enum ReturnCode {
    Ok = 0,
    DeviceNotInstalled = 778,
    NoFullCorrection = 1283,
    AccuracyNotGuaranteed = 1284,
    DistanceError = 1292,
    NoTarget = 8710,
    DetectorError = 8713,
};

enum OptionBit { HasGuideLight = 0x10, HasLaser = 0x200, HasReflectorless = 0x400, HasPowerSearch = 0x800 };

constexpr int firstValue = 3;
constexpr double maxAngle = 360.001;

struct Reply {
    QByteArray text;
    int id = 0;
    int code = 0; // the communication's error code if that failed, otherwise the procedure's return code

    int valueCount() const { return CountFields(text, ',') - firstValue; }
    std::optional<double> number(int value) const { return GetFieldDouble(text, ',', firstValue + value); }
    std::optional<int> whole(int value) const { return GetFieldInt(text, ',', firstValue + value); }
};

std::optional<int> partOfField(const QByteArray &line, int field, int part)
{
    return GetFieldInt(GetField(line, ',', field).value_or(""), ':', part);
}

std::optional<Reply> readReply(const QByteArray &text)
{
    const auto communication = GetFieldInt(text, ',', 1);
    const auto id = partOfField(text, 2, 0);
    const auto code = partOfField(text, 2, 1);
    if (!text.startsWith("%R1P,") || !communication || !id || (!code && *communication == Ok))
        return std::nullopt;
    return *communication == Ok ? Reply{text, *id, *code} : Reply{{}, *id, *communication};
}

Status statusOf(int code, int procedure)
{
    switch (code) {
    case Ok:
        return Status::Good;
    case NoFullCorrection:
        return Status::NoAngles;
    case AccuracyNotGuaranteed:
        return Status::NotLevel;
    case DistanceError:
        return Status::NoDistance;
    case NoTarget:
    case DetectorError:
        return Status::NotFound;
    default:
        return procedure == LockIn ? Status::NotFound : Status::Error;
    }
}

// ---- Measurements. The protocol has no checksum, so the number and the range of the values are checked.

std::optional<Shot> readAngles(const Reply &reply)
{
    const double horizontal = cogo_radToDeg(reply.number(0).value_or(undefined));
    const double zenith = cogo_radToDeg(reply.number(1).value_or(undefined));
    if (!(std::abs(horizontal) <= maxAngle && zenith >= 0 && zenith <= maxAngle))
        return std::nullopt;
    return Shot{.horizontal = normang(horizontal), .zenith = zenith};
}

bool takeShot(const Reply &reply, int procedure, const Answer &answer, DriverState &state)
{
    const bool hasDistance = procedure != Angles;
    auto shot = readAngles(reply);
    if (!shot || reply.valueCount() != 2 + hasDistance || (hasDistance && !reply.number(2)))
        return false;
    if (hasDistance && *reply.number(2) > 0)
        shot->slope = *reply.number(2);
    if (procedure != QuickDistance)
        state.single = *shot;
    state.track(*shot, answer.nowMs, procedure == Observation);
    return true;
}

bool takeTilts(const Reply &reply, const Answer &answer, DriverState &state)
{
    const auto shot = readAngles(reply);
    const auto accuracy = reply.number(6);
    // An accuracy of 0 means that the compensator is off.
    const bool hasTilts = accuracy && std::abs(*accuracy) >= 1e-12;
    if (!shot || !accuracy || (hasTilts && !(reply.number(4) && reply.number(5))))
        return false;
    // The instrument uses the names cross tilt and length tilt the other way round than the level's display, so they
    // are swapped here.
    state.level.lengthTilt = hasTilts ? cogo_radToDeg(*reply.number(4)) : undefined;
    state.level.crossTilt = hasTilts ? cogo_radToDeg(*reply.number(5)) : undefined;
    state.single = *shot;
    state.track(*shot, answer.nowMs, false);
    return true;
}

bool takeLock(const Reply &reply, DriverState &state)
{
    const int lock = reply.whole(0).value_or(-1);
    if (lock < int(Lock::None) || lock > int(Lock::Lost))
        return false;
    if (Lock(lock) == Lock::Locked) {
        state.isAtrOn = false;
        state.isGuideLightOn &= state.lock == Lock::Locked; // the instrument switches the guide light off when it locks
    }
    state.lock = Lock(lock);
    return true;
}

// ---- Model, options and information

void useOlderCommands(ModelRecord &record)
{
    record.guideLightOff.set("%R1Q,1031,1031:0\r\n");
    record.guideLight1.set("%R1Q,1031,1031:1\r\n%R1Q,1032,1032:0\r\n");
    record.guideLight2.set("%R1Q,1031,1031:1\r\n%R1Q,1032,1032:1\r\n");
    record.guideLight3.set("%R1Q,1031,1031:1\r\n%R1Q,1032,1032:2\r\n");
    record.info.set("%R1Q,5004,5004:\r\n%R1Q,5003,5003:\r\n%R1Q,110,110:\r\n%R1Q,5034,5034:\r\n%R1Q,5009,5009:\r\n");
    record.edm[0].command.set("%R1Q,2020,2020:0\r\n");
    record.edm[1].command.set("%R1Q,2020,2020:1\r\n");
    record.edm[2].command.set("%R1Q,2020,2020:2\r\n");
    record.edm[3] = {"IR Tracking", "IR Trk", {.use = Slot::Unsent, .text = {}}};
    record.edm[4] = record.edm[5] = record.edm[6] = {};
    if (!isGeoComRobot(record.id))
        return;
    record.lockOff.set("%R1Q,9020,9020:0\r\n");
    record.lockOn.set("%R1Q,9020,9020:1\r\n%R1Q,9013,9013:\r\n");
    record.atrOff.set("%R1Q,9018,9018:0\r\n");
    record.atrOn.set("%R1Q,9018,9018:1\r\n");
    record.lockQuery.set("%R1Q,9019,9019:\r\n");
}

void takeName(const Reply &reply, DriverState &state)
{
    const QByteArray name = GetField(reply.text, ',', firstValue).value_or("").replace('"', "").replace('\\', '"');
    state.info[0] = CLoadStr(text::T2InfoModel) + QString::fromLatin1(name);
    const bool isOlder = std::ranges::any_of(
        std::array{"1100", "1500", "1700", "1800"}, [&](const char *series) { return name.contains(series); });
    // Only while connecting: the name is read again with the instrument's information, and must not restore commands
    // that the options have removed.
    if (isOlder && !state.isOpen)
        useOlderCommands(state.record);
}

void removeLaser(ModelRecord &record) { record.laserOn.use = record.laserOff.use = Slot::Off; }

bool takeOptions(const Reply &reply, DriverState &state)
{
    const auto options = reply.whole(1);
    if (!options)
        return false;
    ModelRecord &record = state.record;
    if (!(*options & HasPowerSearch))
        state.newSearchMode = record.searchModes = SearchAroundTelescope;
    if (!(*options & HasReflectorless) && record.id != model::Nova)
        record.edm[5] = record.edm[6] = {};
    if (!(*options & HasGuideLight))
        record.removeGuideLight();
    if (!(*options & HasLaser))
        removeLaser(record);
    return true;
}

void takeInformation(const Reply &reply, int procedure, DriverState &state)
{
    const int first = reply.whole(0).value_or(0);
    const int second = reply.whole(1).value_or(0);
    if (reply.valueCount() == 1 && procedure == SerialNumber)
        state.info[1] = CLoadStr(text::T2InfoSerial).arg(first);
    if (reply.valueCount() == 1 && procedure == GetPlummet)
        state.plummetPercent = reply.whole(0).value_or(-1);
    if (procedure == BatteryVoltage && reply.number(0))
        state.info[4] = CLoadStr(text::T2InfoBatteryVolts).arg(*reply.number(0), 0, 'f', 1);
    if (reply.valueCount() != 3)
        return;
    if (procedure == ServerVersion)
        state.info[2] = CLoadStr(text::T2InfoGeoCom).arg(first).arg(second);
    if (procedure == Firmware)
        state.info[3] = CLoadStr(text::T2InfoFirmware).arg(first).arg(second);
    if (procedure == BatteryCharge)
        state.info[4] = CLoadStr(text::T2InfoBatteryPercent).arg(first);
}

GeoCom::ReportedPrism readPrism(const Reply &reply, int value)
{
    const int reflector = reply.whole(value + 1).value_or(0);
    const bool isKnown = reflector == CTarget::PrismReflector || reflector == CTarget::TapeReflector;
    return {reply.number(value).value_or(undefined), isKnown ? reflector : CTarget::UndefinedReflector};
}

/// Stores the values of a reply. Returns false if a necessary value is missing or impossible.
bool takeValues(const Reply &reply, int procedure, const Answer &answer, DriverState &state)
{
    switch (procedure) {
    case AnglesAndTilts:
        return takeTilts(reply, answer, state);
    case Angles:
    case Observation:
    case QuickDistance:
        return takeShot(reply, procedure, answer, state);
    case LockStatus:
        return takeLock(reply, state);
    case Options:
        return takeOptions(reply, state);
    case InstrumentName:
        return takeName(reply, state), true;
    default:
        return takeInformation(reply, procedure, state), true;
    }
}

void takeRefusal(const Reply &reply, int procedure, const Answer &answer, DriverState &state)
{
    if (procedure == AnglesAndTilts && !takeTilts(reply, answer, state))
        state.level = {};
    if (reply.code == DeviceNotInstalled && procedure == Laser && state.record.id != model::Nova)
        removeLaser(state.record);
    if (reply.code == DeviceNotInstalled && procedure == GuideLight)
        state.record.removeGuideLight();
}

} // namespace

Verdict GeoCom::ParseResponse(const Answer &answer, DriverState &state)
{
    if (answer.waiting.startsWith('c'))
        return {answer.text.startsWith('?')};
    auto reply = readReply(answer.text);
    const int procedure = GetFieldInt(answer.waiting, ',', 1).value_or(-1);
    if (!reply || reply->id != partOfField(answer.waiting, 2, 0))
        return {};
    if (procedure == QuickDistance && reply->code == AccuracyNotGuaranteed)
        reply->code = Ok; // a moving prism never gets the full accuracy
    if (reply->code != Ok)
        takeRefusal(*reply, procedure, answer, state);
    else if (procedure == ReadStandardPrism || procedure == ReadUserPrism)
        m_prism = readPrism(*reply, procedure == ReadStandardPrism ? 1 : 0);
    else if (!takeValues(*reply, procedure, answer, state))
        return {};
    state.status = statusOf(reply->code, procedure);
    state.statusDetail = reply->code;
    return {true};
}

} // namespace t2
