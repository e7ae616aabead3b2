#include "altusfront.h"

#include <cmath>

namespace {

const QByteArray prompt = "COM3>";
const QByteArray escape = "SSSSSSSSSS";
constexpr char builtInAntenna[] = "APS_APS-3       NONE";

/// The settings that the engine knows. The value is true if their first argument selects a port, stream or message.
const QMap<QByteArray, bool> knownSettings{{"AntennaOffset", false}, {"CMRv2Formatting", false},
    {"CMRv2Interval", true}, {"CMRv2Output", true}, {"CMRv2Usage", false}, {"COMSettings", true}, {"DataInOut", true},
    {"DiffCorrMaxAge", false}, {"DiffCorrUsage", false}, {"ElevationMask", true}, {"FileNaming", false},
    {"GPIOFunctionality", true}, {"GeodeticDatum", false}, {"GeoidUndulation", false}, {"LBAS1AccessCtrl", false},
    {"LBAS1RefStations", false}, {"LBandBeams", true}, {"LBandSelectMode", false}, {"MarkerParameters", false},
    {"NMEAOutput", true}, {"NMEATalkerID", false}, {"ObserverComment", false}, {"PPPAutoSeed", false},
    {"PPPDatumOffset", false}, {"PVTMode", false}, {"RTCMv2Formatting", false}, {"RTCMv2Interval", true},
    {"RTCMv2IntervalObs", true}, {"RTCMv2Output", true}, {"RTCMv2Usage", false}, {"RTCMv3Formatting", false},
    {"RTCMv3Interval", true}, {"RTCMv3Output", true}, {"RTCMv3Usage", false}, {"SBFOutput", true},
    {"SatelliteTracking", false}, {"SatelliteUsage", false}, {"SmoothingInterval", false}, {"StaticPosGeodetic", true}};

const QMap<QByteArray, WorldFormat> formats{
    {"RTCMv2", WorldFormat::Rtcm2}, {"RTCMv3", WorldFormat::Rtcm3}, {"CMRv2", WorldFormat::Cmr}};

QByteArray properName(const QByteArray &name)
{
    for (auto known = knownSettings.keyBegin(); known != knownSettings.keyEnd(); ++known)
        if (known->compare(name, Qt::CaseInsensitive) == 0)
            return *known;
    return {};
}

QByteArrayList wordsOf(const QByteArray &command)
{
    QByteArrayList words{{}};
    bool isQuoted = false;
    for (const char c : command) {
        isQuoted ^= c == '"';
        if (c == ',' && !isQuoted)
            words.emplaceBack();
        else
            words.last() += c;
    }
    for (QByteArray &word : words)
        word = word.trimmed();
    return words;
}

QByteArray unquoted(QByteArray word) { return word.replace('"', ""); }

} // namespace

AltusFront::AltusFront(ReceiverWorld &world, SimulatedModem::Kind modem) : ReceiverFront(world), m_modem(world, modem)
{
    for (const QByteArray port : {"COM1", "COM2", "COM3"})
        m_settings["DataInOut " + port] = {"CMD", "SBF+NMEA"};
    for (const QByteArray beam : {"User1", "User2", "User3"})
        m_settings["LBandBeams " + beam] = {"1525000000", "baud1200", "\"Unknown\"", "\"Unknown\"", "Disabled"};
    m_settings["PVTMode"] = {"Rover", "StandAlone+SBAS+RTKFloat+RTKFixed", "auto"};
    m_settings["SatelliteTracking"] = {"G01+G02+R01"};
    m_settings["FileNaming"] = {"DSK1", "IGS24H", "\"log\""};
    m_settings["LBandSelectMode"] = {"auto", "LBAS1", "User1"};
    m_settings["PPPDatumOffset"] = {"auto", "0.000", "0.000", "0.000"};
    m_settings["PPPAutoSeed"] = {"none"};
    m_settings["LBAS1AccessCtrl"] = {"\"\""};
}

QByteArray AltusFront::bridgedPort() const
{
    if (setting("DataInOut COM3", 0) != "DC2")
        return {};
    for (const QByteArray port : {"COM1", "COM2"})
        if (setting("DataInOut " + port, 0) == "DC1")
            return port;
    return "nowhere";
}

std::optional<QByteArray> AltusFront::cut(QByteArray &input)
{
    if (bridgedPort().isEmpty() || input.startsWith(escape))
        return ReceiverFront::cut(input);
    const QByteArray bytes = input.left(input.contains(escape) ? input.indexOf(escape) : input.size());
    input.remove(0, bytes.size());
    return bytes.isEmpty() ? std::nullopt : std::optional(bytes);
}

bool AltusFront::isQuestion(const QByteArray &command) const
{
    return command.startsWith("get") || command.startsWith("lst");
}

std::optional<QByteArray> AltusFront::refusal(const QByteArray &command)
{
    if (command == escape)
        return std::nullopt;
    if (!bridgedPort().isEmpty())
        return bridgedPort() == "COM2" && command.startsWith("at") ? std::optional("\r\nERROR\r\n") : std::nullopt;
    return "$R? " + wordsOf(command)[0] + ": Invalid command!\r\n" + prompt;
}

std::optional<QByteArray> AltusFront::answer(const QByteArray &command)
{
    if (command == escape) {
        m_settings["DataInOut COM3"][0] = "CMD";
        return prompt;
    }
    if (!bridgedPort().isEmpty())
        return passOn(command);
    Words values = wordsOf(command);
    const QByteArray word = values.takeFirst(), verb = word.left(3).toLower(), name = word.mid(3);
    const std::optional<QByteArray> lines = verb == "set" ? set(properName(name), values)
        : verb == "get"                                   ? get(name, values)
        : verb == "lst"                                   ? list(name, values)
        : verb == "exe"                                   ? execute(name, values)
                                                          : std::nullopt;
    if (!lines)
        return refusal(command);
    return (verb == "lst" ? "$R; " : "$R: ") + command + "\r\n" + *lines + prompt + std::exchange(m_afterPrompt, {});
}

std::optional<QByteArray> AltusFront::passOn(const QByteArray &bytes)
{
    if (bridgedPort() == "COM2" && isModemOnPort())
        return m_modem.answer(bytes);
    if (bridgedPort() == "COM2" && m_world.radio)
        return m_world.radio(bytes);
    if (bridgedPort() != "COM1" || setting("COMSettings COM1", 0) != "baud2400")
        return std::nullopt;
    if (bytes.startsWith("#PSPO,")) {
        m_isModemPowered = bytes == "#PSPO,1\n";
        if (!m_isModemPowered)
            m_modem.powerOff();
        return "@PS,1\n";
    }
    const QMap<QByteArray, QByteArray> answers{
        {"#BAFG\n", "@BA,2400,1800,7900,25,1\n"}, {"#BBFG\n", "@BB,0,0,0,0,0\n"}, {"#BEFG\n", "@BD,12400,2\n"}};
    return answers.contains(bytes) ? std::optional(answers[bytes]) : std::nullopt;
}

std::optional<QByteArray> AltusFront::set(const QByteArray &name, Words values)
{
    if (name.isEmpty() || values.isEmpty())
        return std::nullopt;
    QByteArrayList keys{name};
    if (knownSettings[name]) {
        keys = values.takeFirst().split('+');
        for (QByteArray &key : keys)
            key.prepend(name + ' ');
    }
    for (const QByteArray &key : keys) {
        Words &kept = m_settings[key];
        kept.resize(std::max(kept.size(), values.size()));
        for (qsizetype i = 0; i < values.size(); ++i) // arguments that are left out keep their values, and "+" appends
            if (!values[i].isEmpty())
                kept[i] = values[i].startsWith('+') ? kept[i] + values[i] : values[i];
    }
    if (name == "AntennaOffset")
        m_world.hasOtherAntennaSetting = unquoted(setting(name, 4)) != builtInAntenna;
    if (name == "ObserverComment")
        m_world.logComments << unquoted(values[0]);
    if (keys.contains("SBFOutput Stream7")) {
        m_world.loggingFile = values.value(0) == "DSK1" ? unquoted(setting("FileNaming", 2)) + ".sbf" : QByteArray();
        if (!m_world.loggingFile.isEmpty())
            m_world.files[m_world.loggingFile] += 1024;
    }
    return get(name, knownSettings[name] ? Words{keys[0].mid(name.size() + 1)} : Words());
}

std::optional<QByteArray> AltusFront::get(const QByteArray &name, const Words &values) const
{
    if (name == "ReceiverCapabilities")
        return "  ReceiverCapabilities, Main, GPSL1CA+GPSL2PY+GLOL1CA, COM1+COM2+COM3+USB1, RTKRover+RTKBase\r\n";
    if (!knownSettings.contains(name))
        return std::nullopt;
    QByteArray lines;
    for (auto kept = m_settings.begin(); kept != m_settings.end(); ++kept) {
        const Words key = kept.key().split(' ');
        if (key[0] == name && (values.isEmpty() || key.value(1) == values[0]))
            lines += "  " + (key + kept.value()).join(", ") + "\r\n";
    }
    return lines;
}

std::optional<QByteArray> AltusFront::list(const QByteArray &name, const Words &values) const
{
    QByteArray text;
    if (name == "AntennaInfo") {
        text = QString::asprintf(
            "<AntennaInfo version=\"0.1\">\r\n<Antenna ID=\"%s\"/>\r\n"
            "<L1>\r\n  <offset north=\"0.4\" east=\"-0.2\" up=\"%.1f\"/>\r\n</L1>\r\n"
            "<L2>\r\n  <offset north=\"0.1\" east=\"0.3\" up=\"94.1\"/>\r\n</L2>\r\n</AntennaInfo>\r\n",
            m_world.isCalibrated() ? builtInAntenna : "Unknown", m_world.isCalibrated() * m_world.phaseCentre * 1000)
                   .toLatin1();
    } else if (name == "DiskInfo") {
        text = "<Disk name=\"DSK1\" total=\"8000000000\" free=\"6000000000\">\r\n";
        for (auto file = m_world.files.begin(); file != m_world.files.end(); ++file)
            text += "  <File name=\"" + file.key() + "\" size=\"" + QByteArray::number(file.value()) + "\" locked=\""
                + (file.key() == m_world.loggingFile ? "yes" : "no") + "\"/>\r\n";
        text += "</Disk>\r\n";
    } else if (name == "InternalFile") {
        text = values.value(0) == "Identification" ? "<augm_data_dec type=\"LBAS1\" userid=\"70412\" level=\"2\"/>\r\n"
                                                   : "-LBAS1-Access,AB12,/cpx/access\r\n";
    } else if (name == "LBandBeams") {
        text = "  LBandBeams, LBAS1|1, 1539982500, baud1200, \"AORE\", \"E\", Enabled\r\n"
               "  LBandBeams, LBAS1|2, 1539892500, baud1200, \"AORW\", \"A\", Enabled\r\n";
    } else {
        return std::nullopt;
    }
    return "---->\r\n$-- BLOCK 1 / 1\r\n" + text;
}

std::optional<QByteArray> AltusFront::execute(const QByteArray &name, const Words &values)
{
    const QByteArray what = values.value(1);
    const bool withGlonass = setting("SatelliteTracking", 0) == "all";
    if (name == "SBFOnce") {
        m_afterPrompt = namedBlock(what);
    } else if (name == "NMEAOnce") {
        // The requested talker GN also stands for GPS alone.
        m_afterPrompt = checked(
            what == "GSA" ? m_world.usedSentences(true).first(withGlonass ? 2 : 1) : m_world.skySentences(withGlonass));
    } else if (name == "RemoveFile") {
        const auto removed = m_world.files.removeIf([&](const QMap<QByteArray, int>::iterator &file) {
            return (what == "all" || file.key() == what) && file.key() != m_world.loggingFile;
        });
        if (removed == 0 && what != "all")
            return std::nullopt;
    } else if (name == "LBAS1AccessCtrl") {
        m_settings[name] = {'"' + values.value(0) + '"'};
    } else if (name != "ResetNavFilter" && name != "PPPSetSeedGeod") {
        return std::nullopt;
    }
    return "";
}

bool AltusFront::isFixed() const
{
    const WorldFormat arriving = !isModemOnPort() ? m_world.arriving()
        : m_modem.isStreaming()                   ? WorldFormat::Rtcm3
                                                  : WorldFormat::None;
    return !isStatic() && setting("PVTMode", 1).toLower().contains("rtkfixed") && arriving != WorldFormat::None
        && formats.value(setting("DataInOut COM2", 0)) == arriving;
}

WorldPlace AltusFront::staticPlace() const
{
    const Words place = m_settings.value("StaticPosGeodetic " + setting("PVTMode", 2));
    return {place.value(0).toDouble(), place.value(1).toDouble(), place.value(2).toDouble()};
}

std::optional<Broadcast> AltusFront::broadcast() const
{
    const QByteArray format = setting("DataInOut COM2", 1);
    if (!isStatic() || !formats.contains(format) || setting(format + "Output COM2", 0).isEmpty())
        return std::nullopt;
    return Broadcast{formats[format], staticPlace(), setting(format + "Formatting", 0).toInt()};
}

QByteArray AltusFront::epoch()
{
    QByteArray blocks;
    for (int number = 1; number <= 10 && setting("DataInOut COM3", 1).contains("SBF"); ++number) {
        const Words stream = m_settings.value("SBFOutput Stream" + QByteArray::number(number));
        if (stream.value(0) == "COM3" && stream.value(2) != "off")
            for (const QByteArray &name : stream[1].split('+'))
                blocks += namedBlock(name);
    }
    return blocks;
}

QByteArray AltusFront::block(int number, QByteArray body) const
{
    putAt(body, 8, quint32(m_world.gpsSeconds()) * 1000);
    putAt(body, 12, quint16(m_world.gpsWeek()));
    body = body.leftJustified((body.size() + 3) / 4 * 4, '\0').replace(0, 2, "$@");
    putAt(body, 4, quint16(number | 2 << 13)); // with a revision number
    putAt(body, 6, quint16(body.size()));
    quint16 crc = 0;
    for (const char byte : body.mid(4)) {
        crc ^= quint16(quint8(byte) << 8);
        for (int bit = 0; bit < 8; ++bit)
            crc = quint16(crc & 0x8000 ? crc << 1 ^ 0x1021 : crc << 1);
    }
    putAt(body, 2, crc);
    return checked(body);
}

QByteArray AltusFront::positionBlock() const
{
    const WorldPlace marker
        = (isStatic() ? staticPlace() : m_world.solution(isFixed())).raised(-setting("AntennaOffset", 3).toDouble());
    QByteArray body(96, '\0');
    putAt(body, 14, quint8(isStatic() ? 3 : isFixed() ? 4 : 1));
    putAt(body, 16, marker.latitude * M_PI / 180);
    putAt(body, 24, marker.longitude * M_PI / 180);
    putAt(body, 32, marker.height);
    putAt(body, 56, -2e10f); // no course while standing
    putAt(body, 78, quint16(isFixed() ? 150 : 65535));
    return block(4007, body);
}

QByteArray AltusFront::namedBlock(const QByteArray &name) const
{
    QByteArray body;
    if (name == "PVTGeodetic")
        return positionBlock();
    if (name == "EndOfPVT")
        return block(5921, body);
    if (name == "PosCovGeodetic") {
        for (const int at : {16, 20, 24})
            putAt(body, at, isFixed() ? 1e-4f : 2.25f);
        return block(5906, body.leftJustified(56, '\0'));
    }
    if (name == "PosCart") {
        const bool hasVector = isFixed() && m_world.receivedBasePosition;
        for (size_t i = 0; i < 3; ++i)
            putAt(body, 40 + 8 * int(i),
                hasVector
                    ? m_world.solution(true).earthCentred()[i] - m_world.receivedBasePosition->antenna.earthCentred()[i]
                    : -2e10);
        for (const int at : {64, 68, 72})
            putAt(body, at, 1e-4f);
        putAt(body, 88, std::array<quint16, 3>{200, 120, 160});
        putAt(body, 98, quint8(m_world.usedSatellites()));
        return block(4044, body.leftJustified(108, '\0'));
    }
    if (name == "ReceiverStatus") {
        putAt(body, 16, quint32(m_world.uptimeSeconds));
        return block(4014, body.leftJustified(32, '\0'));
    }
    if (name == "ReceiverSetup")
        return block(
            5902, QByteArray(268, '\0').replace(156, 7, "3001234").replace(176, 6, "Engine").replace(196, 5, "2.5.1"));
    if (name == "DiffCorrIn" && isFixed())
        return block(5919, QByteArray(16, '\0'));
    if (name == "BaseStation" && isFixed() && m_world.receivedBasePosition) {
        putAt(body, 14, quint16(m_world.receivedBasePosition->station));
        putAt(body, 17, quint8(8));
        putAt(body, 20, m_world.receivedBasePosition->antenna.earthCentred());
        return block(5949, body);
    }
    return {};
}
