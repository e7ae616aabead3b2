#include "gnss/drivers/nmea/nmeadecoder.h"

#include "gnss/drivers/messagehelpers.h"
#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr double knot = 1852.0 / 3600.0;
constexpr double kilometreAnHour = 1 / 3.6;
constexpr int halfADay = 43200;

struct Quality {
    int solution;
    double sigmaFactor; // standard deviation for a dilution of 1, if the receiver reports no deviations
};

Quality qualityOf(int gga)
{
    switch (gga) {
    case 1:
        return {SOLUTION_AUTONOMOUS, 4.0};
    case 2:
        return {SOLUTION_DGPS, 1.0};
    case 3:
    case 4:
        return {SOLUTION_FIXED, 0.01};
    case 5:
        return {SOLUTION_FLOAT, 0.2};
    case 9:
        return {SOLUTION_SBAS, 1.0};
    default:
        return {SOLUTION_NONE, 4.0};
    }
}

int secondsOfDay(QByteArrayView time)
{
    const auto pair = [time](int at) { return time.size() >= at + 2 ? (time[at] - '0') * 10 + time[at + 1] - '0' : 0; };
    return pair(0) * 3600 + pair(2) * 60 + pair(4);
}

/// Converts hhmmss.ss to milliseconds of the day.
std::optional<int> millisecondsOfDay(QByteArrayView time)
{
    const std::optional<double> number = toNumber(time);
    if (!number || !(*number >= 0 && *number < 240000))
        return std::nullopt;
    const int minutes = int(*number) / 10000 * 60 + int(*number) / 100 % 100;
    return minutes * 60000 + int(std::lround(std::fmod(*number, 100) * 1000));
}

/// QZSS. The program does not list this system, but its satellites must not be taken for those of GPS.
constexpr int quasiZenith = -1;

/// Returns the system of a talker; 0 if only the satellite numbers tell it.
int systemOf(QByteArrayView talker)
{
    if (talker == "GL")
        return SYSTEM_GLONASS;
    if (talker == "GA")
        return SYSTEM_GALILEO;
    if (talker == "GB" || talker == "BD")
        return SYSTEM_BDS;
    if (talker == "GQ" || talker == "QZ")
        return quasiZenith;
    return talker == "GI" ? SYSTEM_UNKNOWN : 0;
}

/// Returns the system for the number at the end of newer GSA sentences; 0 if only the satellite numbers tell it.
int systemOfId(int id)
{
    // 1 stands for GPS and SBAS.
    constexpr int systems[] = {0, 0, SYSTEM_GLONASS, SYSTEM_GALILEO, SYSTEM_BDS, quasiZenith};
    return id >= 0 && id < 6 ? systems[id] : SYSTEM_UNKNOWN;
}

void take(std::optional<double> value, double &target, double factor = 1)
{
    if (value)
        target = *value * factor;
}

} // namespace

NmeaDecoder::ParseResult NmeaDecoder::Decode(
    QByteArrayView sentence, const PositionContext &circumstances, G2Data &data)
{
    // If a line end was lost, the last sentence may still be complete.
    sentence = sentence.sliced(std::max<qsizetype>(0, sentence.lastIndexOf('$'))).trimmed();
    if (sentence.size() < 6 || sentence[0] != '$')
        return Nothing;
    const bool hasCheckValue = sentence.size() > 9 && sentence[sentence.size() - 3] == '*';
    if (hasCheckValue ? !ValidateMessageChecksum(sentence) : m_hasCheckValues || sentence.contains('*'))
        return Damaged;
    m_hasCheckValues |= hasCheckValue;

    const MessageFields fields(sentence);
    const QByteArrayView name = fields.GetField(1);
    if (name == "$PASHR")
        return fields.GetField(2) == "VEC" ? decodeVector(fields, data) : Nothing;
    if (name.size() != 6)
        return Nothing;
    const QByteArrayView kind = name.last(3);
    if (kind == "GGA")
        return receiveGga(sentence, fields, circumstances, data);
    if (kind == "RMC")
        return decodeRmc(fields, data);
    if (kind == "GST")
        return decodeGst(fields, circumstances, data);
    if (kind == "VTG")
        return decodeVtg(fields, data);
    if (kind == "ZDA")
        return decodeZda(fields);
    return decodeSatellites(name, fields, data);
}

int NmeaDecoder::SolutionOf(int ggaQuality) { return qualityOf(ggaQuality).solution; }

NmeaDecoder::ParseResult NmeaDecoder::ParseGsaGsv(QByteArrayView sentence, G2Data &data)
{
    m_hasCheckValues = sentence.contains('*');
    const MessageFields fields(sentence);
    return decodeSatellites(fields.GetField(1), fields, data);
}

NmeaDecoder::ParseResult NmeaDecoder::receiveGga(
    QByteArrayView sentence, const Fields &fields, const PositionContext &circumstances, G2Data &data)
{
    if (!isCompleteGga(fields))
        return Nothing;
    // Some receivers send the same position for several talkers.
    const QByteArrayView time = fields.GetField(2);
    if (!time.isEmpty() && time == m_ggaTime)
        return Nothing;
    m_ggaTime = time.toByteArray();
    noteTime(time);
    // A position whose GST was lost is skipped: its deviations are unknown, and a newer position has arrived.
    if (!std::exchange(m_waitingGga, {}).isEmpty())
        m_deviations.missed();
    const std::optional<int> epoch = millisecondsOfDay(time);
    if (!epoch || !m_deviations.awaitsGst(*epoch) || fields.GetFieldInt(7).value_or(0) == 0)
        return decodeGga(fields, circumstances, data);
    m_waitingGga = sentence.toByteArray();
    return Information;
}

NmeaDecoder::ParseResult NmeaDecoder::decodeGga(
    const Fields &fields, const PositionContext &circumstances, G2Data &data)
{
    const QByteArrayView time = fields.GetField(2);
    G2DataPosition &position = data.Position;
    G2DataPosGeod &geodetic = position.Geodetic;
    if (!time.isEmpty())
        position.Time = timeOf(time, circumstances.todayUtc);
    const auto latitude = ParseNmeaAngle(fields.GetField(3), fields.GetField(4));
    const auto longitude = ParseNmeaAngle(fields.GetField(5), fields.GetField(6));
    const auto altitude = fields.GetFieldDouble(10), separation = fields.GetFieldDouble(12);
    const bool hasPlace = latitude && longitude && altitude && std::abs(*latitude) <= 90 && std::abs(*longitude) <= 180;
    if (hasPlace) {
        geodetic.Latitude = *latitude;
        geodetic.Longitude = *longitude;
        geodetic.Height = *altitude + separation.value_or(0) - circumstances.antennaHeight;
    }
    // If place or altitude is missing, the old ones must not be shown as new, whatever the quality.
    const Quality quality = qualityOf(hasPlace ? fields.GetFieldInt(7).value_or(0) : 0);
    position.SolutionType = quality.solution;
    m_lacksSeparation = quality.solution != SOLUTION_NONE && !separation;
    if (const auto count = fields.GetFieldInt(8)) {
        data.Satellites.SatellitesUsed = *count;
        m_hasGgaCount = true;
    }
    take(fields.GetFieldDouble(9), data.Satellites.HDOP);
    position.AntennaHeight = circumstances.antennaHeight;
    position.AntennaHeightType = HeightToPhaseCentre;
    // Without corrections there is no age. Keeping the last one would make all later solutions look outdated.
    data.Correction.CorrectionAge = fields.GetFieldDouble(14).value_or(noCorrections);
    if (const QByteArrayView station = fields.GetField(15); !station.isEmpty())
        data.Correction.ReferenceId = QString::fromLatin1(station);
    assignDeviations(millisecondsOfDay(time), quality.sigmaFactor, data);
    return NewPosition;
}

void NmeaDecoder::assignDeviations(std::optional<int> time, double sigmaFactor, G2Data &data)
{
    const G2DataSatelliteList &dilutions = data.Satellites;
    const double horizontal = dilutions.HDOP * sigmaFactor;
    const double vertical = dilutions.VDOP == 0 ? horizontal : dilutions.VDOP * sigmaFactor;
    const NmeaDeviations::Sigmas estimate = m_start == NeverEstimates
        ? NmeaDeviations::Sigmas()
        : NmeaDeviations::Sigmas{horizontal, horizontal, vertical};
    const auto sigmas = time ? m_deviations.of(*time, data.Position.SolutionType).value_or(estimate) : estimate;
    G2DataPosGeod &geodetic = data.Position.Geodetic;
    geodetic.SigmaLatitude = sigmas.north;
    geodetic.SigmaLongitude = sigmas.east;
    geodetic.SigmaHeight = sigmas.up;
}

NmeaDecoder::ParseResult NmeaDecoder::decodeRmc(const Fields &fields, G2Data &data)
{
    noteTime(fields.GetField(2));
    take(fields.GetFieldDouble(8), data.Position.Speed, knot);
    take(fields.GetFieldDouble(9), data.Position.Course);
    if (const QByteArrayView date = fields.GetField(10); date.size() == 6) {
        m_date = date.toByteArray();
        m_dateSeconds = secondsOfDay(fields.GetField(2));
    }
    return Information;
}

NmeaDecoder::ParseResult NmeaDecoder::decodeZda(const Fields &fields)
{
    noteTime(fields.GetField(2));
    const QByteArrayView day = fields.GetField(3), month = fields.GetField(4), year = fields.GetField(5);
    if (!day.isEmpty() && !month.isEmpty() && year.size() == 4) {
        m_date = day.toByteArray().rightJustified(2, '0') + month.toByteArray().rightJustified(2, '0')
            + year.last(2).toByteArray();
        m_dateSeconds = secondsOfDay(fields.GetField(2));
    }
    return Information;
}

NmeaDecoder::ParseResult NmeaDecoder::decodeVtg(const Fields &fields, G2Data &data)
{
    take(fields.GetFieldDouble(2), data.Position.Course);
    take(fields.GetFieldDouble(8), data.Position.Speed, kilometreAnHour);
    return Information;
}

NmeaDecoder::ParseResult NmeaDecoder::decodeGst(
    const Fields &fields, const PositionContext &circumstances, G2Data &data)
{
    const std::optional<int> time = millisecondsOfDay(fields.GetField(2));
    if (!time)
        return Information;
    const auto sigma = [&fields](int field) { return fields.GetFieldDouble(field).value_or(0); };
    const NmeaDeviations::Sigmas sigmas{sigma(7), sigma(8), sigma(9)};
    m_deviations.addGst(
        *time, sigmas.north > 0 && sigmas.east > 0 && sigmas.up > 0 ? std::optional(sigmas) : std::nullopt);
    if (m_waitingGga.isEmpty() || !NmeaDeviations::isSameEpoch(*time, *millisecondsOfDay(m_ggaTime)))
        return Information;
    const QByteArray gga = std::exchange(m_waitingGga, {});
    return decodeGga(MessageFields(gga), circumstances, data);
}

NmeaDecoder::ParseResult NmeaDecoder::decodeVector(const Fields &fields, G2Data &data)
{
    // After the vector come the standard deviations of X, Y and Z, then the correlations XY, XZ and YZ.
    const auto number = [&fields](size_t field) { return fields.GetFieldDouble(int(field)).value_or(0); };
    for (size_t row = 0; row < 3; ++row) {
        take(fields.GetFieldDouble(int(6 + row)), data.Position.Vector[row]);
        for (size_t column = 0; column < 3; ++column)
            data.Position.VectorCovariance[3 * row + column]
                = number(9 + row) * number(9 + column) * (row == column ? 1 : number(11 + row + column));
    }
    return Information;
}

NmeaDecoder::ParseResult NmeaDecoder::decodeSatellites(QByteArrayView name, const Fields &fields, G2Data &data)
{
    if (name.size() != 6 || name[0] != '$')
        return Nothing;
    const QByteArrayView talker = name.sliced(1, 2);
    if (name.endsWith("GSA"))
        return decodeGsa(fields, talker, data);
    return name.endsWith("GSV") ? decodeGsv(fields, talker, data) : Nothing;
}

/// Returns system and number of a satellite. If the talker does not tell the system, the range of the number does.
NmeaDecoder::SatelliteId NmeaDecoder::identify(int number, int system)
{
    if (system == SYSTEM_GLONASS)
        return {SYSTEM_GLONASS, number >= 1 && number <= 32 ? number + 64 : number};
    if (system == SYSTEM_GALILEO)
        return {SYSTEM_GALILEO, number > 100 ? number % 100 : number};
    if (system == SYSTEM_BDS)
        return {SYSTEM_BDS, number > 400 ? number - 400 : number > 200 ? number - 200 : number};
    if (system == quasiZenith)
        return {SYSTEM_UNKNOWN, number < 193 ? number + 192 : number};
    if (system)
        return {system, number};
    if (number >= 1 && number <= 32)
        return {SYSTEM_GPS, number};
    if (number >= 33 && number <= 64)
        return {SYSTEM_SBAS, number + 87};
    if (number >= 65 && number <= 96)
        return {SYSTEM_GLONASS, number};
    if (number >= 120 && number <= 158)
        return {SYSTEM_SBAS, number};
    if (number >= 301 && number <= 336)
        return {SYSTEM_GALILEO, number - 300};
    if ((number >= 201 && number <= 263) || (number >= 401 && number <= 463))
        return {SYSTEM_BDS, number % 100};
    return {SYSTEM_UNKNOWN, number};
}

NmeaDecoder::ParseResult NmeaDecoder::decodeGsa(const Fields &fields, QByteArrayView talker, G2Data &data)
{
    if (m_beginsGsa)
        m_used.clear();
    m_beginsGsa = false;
    // 18 fields and the checksum; newer sentences have the system between them.
    const int system = fields.CountFields() >= 20 ? systemOfId(fields.GetFieldInt(19).value_or(0)) : systemOf(talker);
    for (int field = 4; field <= 15; ++field) {
        const auto number = fields.GetFieldInt(field);
        if (!number)
            continue;
        const SatelliteId satellite = identify(*number, system);
        if (std::find(m_used.begin(), m_used.end(), satellite) == m_used.end())
            m_used.push_back(satellite);
    }
    take(fields.GetFieldDouble(16), data.Satellites.PDOP);
    take(fields.GetFieldDouble(17), data.Satellites.HDOP);
    take(fields.GetFieldDouble(18), data.Satellites.VDOP);
    if (!m_hasGgaCount)
        data.Satellites.SatellitesUsed = int(m_used.size());
    for (G2DataSatellite &satellite : data.Satellites.List)
        satellite.Used = isUsed(satellite);
    return Information;
}

/// Returns the series that a GSV sentence belongs to; nullptr if its first sentence was lost. The signal is only
/// checked in the first one, because some receivers put satellites with another signal into the later ones.
NmeaDecoder::Cycle *NmeaDecoder::cycleOf(QByteArrayView talker, int signal, int sentence)
{
    for (Cycle &cycle : m_cycles) {
        if (talker != QByteArrayView(cycle.talker, 2) || (sentence == 1 ? cycle.signal != signal : !cycle.isArriving))
            continue;
        return &cycle;
    }
    if (sentence != 1)
        return nullptr;
    m_cycles.push_back({.talker = {talker[0], talker[1]}, .signal = signal});
    return &m_cycles.back();
}

/// Returns the series that a GSV sentence continues under another talker, because some receivers number the sentences
/// of all talkers consecutively. Returns nullptr if there is none.
NmeaDecoder::Cycle *NmeaDecoder::continuedCycle(int sentences, int sentence, int inView)
{
    const auto goesOn = [=](const Cycle &cycle) {
        return cycle.isArriving && cycle.nextSentence == sentence && cycle.sentences == sentences
            && cycle.inView == inView;
    };
    const auto cycle = std::ranges::find_if(m_cycles, goesOn);
    return cycle == m_cycles.end() ? nullptr : &*cycle;
}

NmeaDecoder::ParseResult NmeaDecoder::decodeGsv(const Fields &fields, QByteArrayView talker, G2Data &data)
{
    const auto sentences = fields.GetFieldInt(2), sentence = fields.GetFieldInt(3), inView = fields.GetFieldInt(4);
    if (!sentences || !sentence || !inView)
        return Nothing;
    // Four fields for each satellite. Newer sentences end with the signal, and each signal has its own series.
    const int fieldsBeforeCheck = fields.CountFields() - m_hasCheckValues;
    const bool hasSignal = fieldsBeforeCheck % 4 == 1 && fieldsBeforeCheck > 4;
    const QByteArrayView signal = hasSignal ? fields.GetField(fieldsBeforeCheck) : QByteArrayView();
    Cycle *known = cycleOf(talker, signal.isEmpty() ? 0 : signal[0], *sentence);
    if (!known)
        known = continuedCycle(*sentences, *sentence, *inView);
    if (!known)
        return Nothing;
    Cycle &cycle = *known;
    if (*sentence == 1) {
        for (Cycle &other : m_cycles)
            other.isArriving &= talker != QByteArrayView(other.talker, 2);
        cycle.isArriving = true;
        cycle.arriving.clear();
        cycle.nextSentence = 1;
        cycle.sentences = *sentences;
        cycle.inView = *inView;
    }
    if (*sentence != cycle.nextSentence)
        return Nothing; // a sentence was lost: keep the last complete series
    ++cycle.nextSentence;
    const int system = systemOf(talker);
    for (int block = 5; block <= 17; block += 4) {
        const auto number = fields.GetFieldInt(block), elevation = fields.GetFieldInt(block + 1),
                   azimuth = fields.GetFieldInt(block + 2);
        if (block + 2 > fieldsBeforeCheck || !number || !elevation || !azimuth)
            continue;
        const SatelliteId id = identify(*number, system);
        G2DataSatellite satellite;
        satellite.Number = id.number;
        satellite.System = id.system;
        satellite.Elevation = *elevation;
        satellite.Azimuth = *azimuth;
        if (block + 3 <= fieldsBeforeCheck)
            satellite.SNR[0] = fields.GetFieldDouble(block + 3).value_or(0);
        cycle.arriving.push_back(satellite);
    }
    if (*sentence != *sentences)
        return Nothing;
    cycle.isArriving = false;
    cycle.complete = std::move(cycle.arriving);
    cycle.arriving.clear();
    // Forget systems that are no longer reported: their satellites have set, or they were switched off.
    constexpr int maxMissed = 30;
    for (Cycle &other : m_cycles)
        ++other.missed;
    cycle.missed = 0;
    std::erase_if(m_cycles, [](const Cycle &other) { return other.missed > maxMissed; });
    showSatellites(data);
    return Information;
}

bool NmeaDecoder::isUsed(const G2DataSatellite &satellite) const
{
    return std::find(m_used.begin(), m_used.end(), SatelliteId{satellite.System, satellite.Number}) != m_used.end();
}

void NmeaDecoder::showSatellites(G2Data &data) const
{
    std::vector<G2DataSatellite> &list = data.Satellites.List;
    list.clear();
    for (const Cycle &cycle : m_cycles) {
        for (const G2DataSatellite &satellite : cycle.complete) {
            const auto known = std::find_if(list.begin(), list.end(), [&satellite](const G2DataSatellite &other) {
                return other.Number == satellite.Number && other.System == satellite.System;
            });
            if (known != list.end()) {
                known->SNR[0] = std::max(known->SNR[0], satellite.SNR[0]); // another signal of the same satellite
                continue;
            }
            list.push_back(satellite);
            list.back().Used = isUsed(satellite);
        }
    }
}

/// A new time starts a new epoch, in whatever sentence it appears.
void NmeaDecoder::noteTime(QByteArrayView time)
{
    if (time.isEmpty() || time == m_epochTime)
        return;
    m_epochTime = time.toByteArray();
    m_beginsGsa = true;
}

QDateTime NmeaDecoder::timeOf(QByteArrayView time, QDate todayUtc) const
{
    const QDateTime read = ParseNmeaDateTime(m_date, time, todayUtc);
    if (m_date.isEmpty())
        return read;
    // The date is reported once an epoch, so around midnight it may be that of the previous day.
    const int since = secondsOfDay(time) - m_dateSeconds;
    return since < -halfADay ? read.addDays(1) : since > halfADay ? read.addDays(-1) : read;
}
