#include "gnss/drivers/altus/altusreplies.h"

#include "gnss/drivers/messagehelpers.h"
#include <cmath>

namespace {

constexpr size_t maxEntries = 10000; // of any list that a receiver fills

/// Returns a field without quotes and surrounding blanks.
QByteArray word(const MessageFields &fields, int field)
{
    return fields.GetField(field).toByteArray().replace('"', "").trimmed();
}

/// Returns the value of a tag's attribute; `number` counts from 1.
QByteArray attribute(const QByteArray &tag, int number) { return tag.split('"').value(2 * number - 1); }

int kilobytes(const QByteArray &bytes) { return int(std::min<qulonglong>(bytes.toULongLong() / 1024, INT_MAX)); }

bool endsWithPrompt(const QByteArray &line)
{
    const QByteArray prompt = line.right(5);
    return prompt.size() == 5 && prompt.endsWith('>')
        && (prompt.startsWith("COM") || prompt.startsWith("USB") || prompt.startsWith("IP1"));
}

void readBeam(const QByteArray &command, const MessageFields &fields, G2DataLBandConfig &band)
{
    const QByteArray description = word(fields, 2);
    const bool isOwn = description == "User1" || description == "User2" || description == "User3";
    const bool isWanted = command.startsWith("lstLBandBeams") ? description.contains("LBAS1|")
                                                              : command.startsWith("getLBandBeams") && isOwn;
    if (isWanted && fields.CountFields() == 7 && band.Beams.size() < maxEntries)
        band.AddBeam(QString::fromLatin1(word(fields, 5)), fields.GetFieldDouble(3).value_or(0),
            word(fields, 4).replace("baud", "").toInt(), QString::fromLatin1(description));
}

void readServiceSetting(const QByteArray &name, const MessageFields &fields, G2DataLBandConfig &band)
{
    const QByteArray choice = word(fields, 2).toLower();
    if (name == "LBandSelectMode") {
        for (int i = 0; i < band.GetBeamCount(); ++i)
            if (band.GetBeamAt(i)->Description.toLatin1() == word(fields, 4))
                band.SelectedBeam = i;
    } else if (name == "LBAS1PPPConfig") {
        band.PppService = choice == "apex" ? 1 : choice == "standard" ? 2 : 0;
    } else if (name == "PPPDatumOffset") {
        band.DatumOffsetMode = choice == "auto" ? 1 : choice == "manual" ? 2 : 0;
        for (size_t i = 0; i < band.DatumOffset.size(); ++i)
            band.DatumOffset[i] = fields.GetFieldDouble(3 + int(i)).value_or(band.DatumOffset[i]);
    } else if (name == "PPPAutoSeed") {
        const bool isBoth = choice == "all" || choice == "dgps+rtkfixed";
        band.AutoSeed = isBoth ? 3 : choice == "rtkfixed" ? 2 : choice == "dgps" ? 1 : 0;
    } else if (name == "LBAS1AccessCtrl") {
        band.AccessText = QString::fromLatin1(word(fields, 2));
    }
}

void readDisk(const QByteArray &line, G2DataFileList &files)
{
    if (line.contains("<Disk ")) {
        files.MemoryTotal = kilobytes(attribute(line, 2));
        files.MemoryFree = kilobytes(attribute(line, 3));
        files.RemoveAllFiles();
    } else if (line.contains("<File ") && files.List.size() < maxEntries) {
        files.AddFile({.Name = QString::fromLatin1(attribute(line, 1)),
            .Size = kilobytes(attribute(line, 2)),
            .Current = attribute(line, 3) == "yes"});
    }
}

QString stateText(int state) { return state == 1 ? QStringLiteral("In Use") : QStringLiteral("Stand By"); }

QString batteryText(const MessageFields &fields)
{
    const int state = fields.GetFieldInt(6).value_or(0);
    if (state == 0)
        return QStringLiteral("Not Present");
    const double full = fields.GetFieldDouble(2).value_or(0), left = fields.GetFieldDouble(3).value_or(0);
    return QString::asprintf(
               "%.1f V (%.0f%%) ", fields.GetFieldDouble(4).value_or(0) * 0.001, full > 0 ? left / full * 100 : 0)
        + stateText(state);
}

QString supplyText(const MessageFields &fields)
{
    const int state = fields.GetFieldInt(3).value_or(0);
    return state == 0 ? QStringLiteral("Not Present")
                      : QString::asprintf("%.1f V ", fields.GetFieldDouble(2).value_or(0) * 0.001) + stateText(state);
}

} // namespace

Reply AltusReplies::read(
    const QByteArray &command, const QByteArray &line, G2DataLBandConfig &band, G2DataFileList &files)
{
    if (endsWithPrompt(line)) {
        const Reply verdict = std::exchange(m_verdict, Reply::None);
        return command.startsWith(commandModeSequence) ? Reply::Accepted : verdict;
    }
    readVerdict(command, line);
    readSetting(command, line, band);
    readDisk(line, files);
    if (command.startsWith("lstAntennaInfo"))
        readAntenna(line);
    if (command.startsWith("lstInternalFile, Identification") && line.contains("augm_data_dec")) {
        if (const qsizetype at = line.indexOf("userid="); at >= 0)
            band.SubscriberId = QString::fromLatin1(attribute(line.mid(at), 1));
    }
    return Reply::None;
}

void AltusReplies::readVerdict(const QByteArray &command, const QByteArray &line)
{
    if (line.contains("$R?")) {
        m_verdict = Reply::Refused;
    } else if (line.contains("$R:") || line.contains("$R;")) {
        // The engine repeats the command, which distinguishes its reply from a late one. For an antenna, the verdict
        // follows at the end of the reply.
        const QByteArray name = command.split(',')[0].trimmed().toLower();
        if (line.toLower().contains(name))
            m_verdict = replyOf(name != "lstantennainfo");
    }
}

void AltusReplies::readSetting(const QByteArray &command, const QByteArray &line, G2DataLBandConfig &band)
{
    const MessageFields fields(line);
    const QByteArray name = word(fields, 1);
    if (name == "LBandBeams")
        return readBeam(command, fields, band);
    if ((name == "VeriposAccess" || name == "-LBAS1-Access") && command.startsWith("lstInternalFile, LBAS1Access")) {
        hasServiceAccess = true;
        band.AccessText = QString::fromLatin1(word(fields, 2));
        band.AccessText2 = QString::fromLatin1(word(fields, 3).contains("/cpx") ? "None" : word(fields, 3));
    }
    if (name.isEmpty() || !command.startsWith("get" + name))
        return;
    if (name == "DataInOut" && QByteArrayList{"COM1", "COM2", "COM3"}.contains(word(fields, 2))) {
        ports[word(fields, 2)] = {word(fields, 3), word(fields, 4)};
    } else if (name == "PVTMode") {
        roverModes = word(fields, 3);
        band.PppEnabled = roverModes.toUpper().contains("PPP");
    } else if (name == "StaticPosGeodetic") {
        const auto latitude = fields.GetFieldDouble(3), longitude = fields.GetFieldDouble(4),
                   height = fields.GetFieldDouble(5);
        if (latitude && longitude && height)
            basePosition = G2DataPosGeod{*latitude, *longitude, *height};
    } else if (name == "SatelliteTracking") {
        trackingList = word(fields, 2);
    } else if (name == "FileNaming") {
        savedNamingKind = word(fields, 3);
        savedNamingText = word(fields, 4);
    } else {
        readServiceSetting(name, fields, band);
    }
}

void AltusReplies::readAntenna(const QByteArray &line)
{
    if (line.contains("<AntennaInfo")) {
        receiverAntennaName.clear();
        antennaOffsets.clear();
    } else if (line.contains("Antenna ID=")) {
        receiverAntennaName = attribute(line, 1);
    } else if (line.contains("<offset north")) {
        // A phase centre is between a millimetre and a metre above the reference point, so the number tells its unit.
        const double up = toNumber(attribute(line, 3)).value_or(0);
        if (antennaOffsets.size() < 2)
            antennaOffsets.push_back(std::abs(up) < 1 ? up * 1000 : up);
        else
            antennaOffsets.clear();
    } else if (line.contains("</AntennaInfo>")) {
        m_verdict = replyOf(!receiverAntennaName.isEmpty() && antennaOffsets.size() == 2);
    }
}

bool readPowerBoard(const QByteArray &line, G2DataHardware &hardware)
{
    const QByteArray reply = line.mid(std::max<qsizetype>(0, line.indexOf('@')));
    const MessageFields fields(reply);
    const QByteArrayView name = fields.GetField(1);
    if (name == "@BA" || name == "@BB" || name == "@BS")
        hardware.PowerTexts[name == "@BA" ? 0 : name == "@BB" ? 1 : 2] = batteryText(fields);
    else if (name == "@BD")
        hardware.PowerTexts[2] = supplyText(fields);
    else
        return name == "@PS";
    return true;
}
