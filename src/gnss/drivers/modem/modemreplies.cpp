#include "gnss/drivers/modem/modemreplies.h"

#include "gnss/drivers/messagehelpers.h"
#include "link/framing.h"

using enum Reply;

namespace {

constexpr int noSignal = 99;

Reply parsePacketReply(ModemReplies &modem, const QByteArray &packet, const QByteArray &reply)
{
    const MessageFields fields(reply);
    switch (quint8(packet[1])) {
    case ModemPacketIdentity: {
        if (!reply.startsWith("$GPXXX,"))
            return None;
        size_t place = 0;
        for (const int field : {2, 4, 8, 10, 7})
            modem.hardware.IdentTexts[place++] = QString::fromLatin1(fields.GetField(field));
        modem.hardware.IdentTexts[0].remove(0, 4);
        return Accepted;
    }
    case ModemPacketBattery:
        if (!reply.startsWith("$GPYYY,") || !fields.GetFieldDouble(2))
            return None;
        modem.hardware.PowerTexts[0] = QString::asprintf("%.0f%%", *fields.GetFieldDouble(2));
        return Accepted;
    case ModemPacketTextCommands:
    case ModemPacketCorrectionInput:
    case ModemPacketWorkMode: {
        modem.echo = modem.echo.right(longestFrame) + reply;
        const qsizetype start = modem.echo.indexOf(packet.left(3));
        return start >= 0 && start + packet.size() <= modem.echo.size() ? Accepted : None;
    }
    }
    return None;
}

} // namespace

Reply ModemReplies::ParseModemReply(const QByteArray &command, const QByteArray &reply)
{
    if (command.startsWith('$') && command.size() > 5)
        return parsePacketReply(*this, command, reply);
    if (!command.startsWith("SOUTH"))
        return None;
    if (ModemSourceTablePending) {
        if (reply.contains("ENDSOURCETABLE"))
            return Accepted;
        if (const qsizetype start = reply.indexOf("STR;"); start >= 0)
            sourceTable.feed(QByteArray(reply.mid(start) + "\r\n"));
        else if (reply.contains("SOURCETABLE") && reply.contains("OK"))
            sourceTable = {};
    }
    if (ModemNtripPending && reply.contains("ICY 200 OK"))
        return Accepted;
    if (!reply.contains("SOUTH"))
        return None;
    if (reply.contains("SOUTH,CLOSE,")) { // if it arrives unasked, the caster has closed the connection
        const bool isOpening = ModemSourceTablePending || ModemNtripPending;
        return command.startsWith("SOUTH,CLOSE") ? Accepted : isOpening ? Refused : None;
    }
    const MessageFields fields(reply);
    if (command.startsWith("SOUTH,CSQ") && reply.contains("CSQ"))
        return fields.GetFieldInt(3).value_or(noSignal) < noSignal ? Accepted : Refused;
    if (command.startsWith("SOUTH,READALL") && reply.contains("ALL")) {
        const bool isSame = fields.GetField(9).toByteArray() == wanted.host && fields.GetFieldInt(10) == wanted.port
            && fields.GetField(15).toByteArray() == wanted.accessPoint;
        return isSame ? Accepted : Refused;
    }
    return reply.contains(",OK") && !ModemSourceTablePending && !ModemNtripPending ? Accepted : None;
}
