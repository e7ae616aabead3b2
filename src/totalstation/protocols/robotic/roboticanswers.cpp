#include "totalstation/protocols/robotic/robotic.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

/// The kinds of records, by their length.
enum Record {
    BatteryLevel = 5,
    SearchResult = 7,
    RemoteLock = 8,
    Angles = 32,
    Tracking = 38,
    Tilts = 39,
    Distance = 66
};

const QByteArray awaitedAngles = "Angle\x03";
const QByteArray unitAcknowledgement = "\x02\x06"
                                       "08\x03";
constexpr int searchStartMs = 2000; // how long after its start a search may still report the result of the previous one

bool isRemote(const Answer &answer) { return answer.settings.profile.Radio.GetConnection() == CRadio::RemoteControl; }

double angleAt(const QByteArray &record, int first, char unit)
{
    const double factor = unit == 'g' ? degreesPerGon / 100000 : unit == 'm' ? degreesPerMil / 10000 : undefined;
    return unit == 'd' ? dmsAt(record, first, 3) : validCircleAngle(digitsAt(record, first, 8) * factor);
}

/// Reads the zenith angle from position `first`, then a sign and the circle reading.
Shot anglesAt(const QByteArray &record, int first, char unit)
{
    return {signedCircle(record[first + 8], angleAt(record, first + 9, unit)), angleAt(record, first, unit)};
}

double tiltAt(const QByteArray &record, int signAt, char unit)
{
    const double tilt = unit == 'd'
        ? dmsAt(record, signAt + 1, 3, 0)
        : digitsAt(record, signAt + 1, 5) / 100000 * (unit == 'g' ? degreesPerGon : degreesPerMil);
    return record[signAt] == '-' ? -tilt : tilt;
}

/// Returns the distance in metres; undefined if the record has none, but stars in its place.
double distanceOf(const QByteArray &record)
{
    return positiveOrUndefined(numberOf(GetSubstring(record, 1, 10)) / 10000 * (record[11] == 'f' ? metresPerFoot : 1));
}

void takeLock(char digit, DriverState &state)
{
    if (digit == '0' || digit == '3')
        state.lock = Lock::None;
    if (digit == '1')
        state.lock = Lock::Locked;
    if (digit == '2' || digit == '6')
        state.lock = Lock::Lost;
}

Verdict takeAngles(const Answer &answer, DriverState &state)
{
    const QByteArray &record = answer.text;
    const qsizetype kind = record.size();
    const char unit = record[kind == Tracking ? 29 : kind == Tilts ? 30 : 24];
    Shot shot = anglesAt(record, kind == Tracking ? 12 : 1, unit);
    if (kind != Tilts)
        takeLock(record[kind == Tracking ? 33 : 26], state);
    if (!hasAngles(shot))
        return state.status = Status::NoAngles, Verdict();
    if (kind == Tracking)
        shot.slope = distanceOf(record); // undefined if missing: the previous distance does not belong to these angles
    completeWith(state, shot, answer, isDefined(shot.slope));
    if (kind == Tilts) {
        state.status = record[31] == '?' ? Status::NotLevel : Status::Good;
        state.level = {*state.status, tiltAt(record, 18, unit), tiltAt(record, 24, unit)};
    }
    return {!answer.waiting.isEmpty()};
}

/// Handles an accepted command, and returns whether that ends the waiting part. Acceptance of the commands sent after
/// connecting shows which features the instrument has.
bool takeAcknowledgement(const Answer &answer, ModelRecord &record)
{
    const QByteArray &command = answer.waiting;
    const QByteArray withPrism = "ZBA0105\x03";
    const auto offer = [&](size_t mode) {
        Slot &slot = record.edm[mode].command;
        slot.use = slot.text.isEmpty() ? Slot::Off : Slot::Send;
    };
    if (command.startsWith("ZBA1") && !isRemote(answer)) {
        for (size_t mode = 0; mode <= 3; ++mode)
            if (QByteArray &text = record.edm[mode].command.text; !text.startsWith(withPrism))
                text.prepend(withPrism);
        offer(5);
        offer(6);
    }
    if (command.startsWith("ZBA2") && !isRemote(answer)) {
        offer(7);
        offer(8);
    }
    if (command.startsWith("ZH0")) {
        record.laserOn.set(AppendXorChecksum("ZH01"));
        record.laserOff.set(AppendXorChecksum("ZH00"));
    }
    return startsWithAny(command, {"ZB", "ZH0", "ZD", "ZP", "ZC4", "T1C", "T10", "T1a", "T3", "T40", "N", "F"})
        && !command.startsWith("F103");
}

Verdict takeRefusal(const Answer &answer, DriverState &state)
{
    if (answer.waiting == "C56064\x03" && answer.settings.profile.Search.Mode == SearchByRemoteControlFast)
        state.newSearchMode = SearchByRemoteControl;
    return answer.waiting == awaitedAngles ? Verdict() : completeWith(state, Status::Error);
}

} // namespace

Verdict Robotic::takeSearchResult(const Answer &answer, DriverState &state) const
{
    const char result = answer.text[1];
    if (result >= '2' && result <= '9')
        return {}; // the search is still running
    if (result != '1' && !state.isSearching)
        return completeWith(state, result == ';' ? Status::NotFound : Status::Good);
    if (m_searchSentMs && answer.nowMs - *m_searchSentMs <= searchStartMs)
        return {};
    return completeWith(state, result == '1' ? Status::Good : Status::NotFound);
}

Verdict Robotic::takeRemoteLock(const QByteArray &record, DriverState &state)
{
    if (record[2] == '1' || record[2] == '2')
        takeLock(record[2], state);
    if (record[2] == '1')
        return completeWith(state, Status::Good);
    // Outside a search, this query only tests whether the instrument knows it.
    Verdict verdict{!state.isSearching};
    if (record[1] == (m_isIndicatorOn ? '2' : '1')) {
        m_isIndicatorOn = !m_isIndicatorOn;
        verdict.forSecondPort = m_isIndicatorOn ? "\x02I0172\x03" : "\x02I0071\x03";
    }
    return verdict;
}

Verdict Robotic::takeRecord(const Answer &answer, DriverState &state)
{
    const QByteArray &record = answer.text, &waiting = answer.waiting;
    const auto isFor = [&](const char *command, bool servesAngles) {
        return isRemote(answer) ? waiting.isEmpty() || (servesAngles && waiting == awaitedAngles)
                                : waiting.startsWith(command);
    };
    switch (record.size()) {
    case Tracking:
        return isFor("C12064", true) ? takeAngles(answer, state) : Verdict();
    case Angles:
        return isFor("C31065", true) ? takeAngles(answer, state) : Verdict();
    case Tilts:
        return isFor("C32066", false) ? takeAngles(answer, state) : Verdict();
    case Distance:
        if (!startsWithAny(waiting, {"C10066", "F103116"}))
            return {};
        state.single.slope = distanceOf(record);
        state.status = isDefined(state.single.slope) ? Status::Good : Status::NoDistance;
        return {state.status == Status::Good};
    case BatteryLevel:
        if (!waiting.startsWith("C51071") || record[1] < '0' || record[1] > '3')
            return {};
        state.info[4] = CLoadStr(text::T2InfoBatteryPercent).arg(100 - 25 * (record[1] - '0'));
        return {true};
    case SearchResult:
        return waiting.startsWith("C50070") ? takeSearchResult(answer, state) : Verdict();
    case RemoteLock:
        return waiting.startsWith("C56064") ? takeRemoteLock(record, state) : Verdict();
    }
    return {};
}

Verdict Robotic::takeRemoteSearch(const QByteArray &text, qint64 nowMs, DriverState &state)
{
    const double step = digitsAt(text, 2, 1);
    if (step == 2)
        return completeWith(state, Status::Good);
    const qint64 sinceMs = nowMs - m_remoteSearchMs.value_or(nowMs);
    const bool goesOn = step > 0 || (sinceMs > 999 && sinceMs <= 3000);
    m_remoteSearchMs = goesOn ? nowMs : m_remoteSearchMs.value_or(nowMs);
    return goesOn ? Verdict() : completeWith(state, Status::NotFound);
}

Verdict Robotic::takeRemoteAnswer(const Answer &answer, DriverState &state)
{
    // Messages from the second port still contain the control characters of their frame.
    QByteArray text = answer.text;
    text.removeIf([](char c) { return c >= 0 && c < ' '; });
    const auto is = [&](const char *command, const char *beginning) {
        return answer.waiting.startsWith(command) && text.startsWith(beginning);
    };
    if (text == "06" || text == "08")
        return {startsWithAny(answer.waiting, {"\x02Kt93", "\x02Kn87", "\x02I0071", "\x02I0172", "\x02V3"})};
    if (is("\x02O81", "O"))
        return {takeRemoteSearch(text, answer.nowMs, state).completes, unitAcknowledgement};
    if (is("\x02Y91", "Y")) {
        const QStringList fields = QString::fromLatin1(text.left(text.size() - 2)).split(u'/');
        state.info[2] = CLoadStr(text::T2InfoRemoteModel).arg(fields.value(1));
        state.info[3] = CLoadStr(text::T2InfoRemoteVersion).arg(fields.value(1), fields.value(2));
    } else if (is("\x02I1072", "I2")) {
        m_isIndicatorOn = text.mid(2, 1) != "0";
    } else if (is("\x02T86", "T")) {
        state.info[2] = QString::asprintf("%.0f%%", text.mid(1, 3).toInt(nullptr, 16) * 100.0 / 1023);
    } else if (!is("\x02V440", "V5")) {
        return {is("SLC0", "OK")};
    }
    return {true, unitAcknowledgement};
}

Verdict Robotic::ParseRobotic(const Answer &answer, DriverState &state)
{
    const QByteArray &text = answer.text;
    if (startsWithAny(answer.waiting, {"@REG", "@RST"}))
        return {text.startsWith("P0")};
    if (text == "006")
        return {takeAcknowledgement(answer, state.record)};
    if (text == "021")
        return takeRefusal(answer, state);
    if (text.startsWith("QR") && answer.waiting.startsWith("ZRC"))
        return completeWith(state, text == "QR00003" ? Status::Good : Status::NotFound);
    if (text.startsWith('Q'))
        return hasXorChecksum(text) ? takeRecord(answer, state) : Verdict();
    return takeRemoteAnswer(answer, state);
}

} // namespace t2
