#include "simulatedmodem.h"

namespace {

const QByteArray ok = "\r\nOK\r\n";
const QByteArray error = "\r\nERROR\r\n";

} // namespace

std::optional<QByteArray> SimulatedModem::answer(const QByteArray &bytes)
{
    if (bytes == "+++")
        return std::exchange(m_isOnline, false) ? std::optional(ok) : std::nullopt;
    if (m_isOnline)
        return serve(bytes);
    if (bytes.trimmed().isEmpty())
        return std::nullopt;
    const QByteArray echo = m_echoes ? bytes : QByteArray();
    return echo + command(bytes.trimmed());
}

QByteArray SimulatedModem::command(const QByteArray &line)
{
    const bool isReady = m_isUnlocked || m_world.simPin.isEmpty();
    if (line == "ate0") {
        m_echoes = false;
        return ok;
    }
    if (line == "at+cpin?")
        return (isReady ? "\r\n+CPIN: READY\r\n" : "\r\n+CPIN: SIM PIN\r\n") + ok;
    if (line.startsWith("at+cpin=")) {
        if (isReady)
            return error;
        m_isUnlocked = line == "at+cpin=\"" + m_world.simPin + '"';
        m_world.wrongPins += !m_isUnlocked;
        return m_isUnlocked ? ok : error;
    }
    if (line == "at+csq")
        return "\r\n+CSQ: " + QByteArray::number(isReady ? m_world.signalQuality : 99) + ",0\r\n" + ok;
    return m_kind == E2 ? e2Command(line) : g24Command(line);
}

QByteArray SimulatedModem::e2Command(const QByteArray &line)
{
    if (line == "at*e2ipa=0,1")
        return std::exchange(m_hasSession, false) ? ok : error;
    if (line == "at*e2ipa=1,1") {
        m_hasSession = true;
        return ok;
    }
    if (line == "at*e2ipc") {
        m_isServed = false;
        return ok;
    }
    if (line.startsWith("at*e2ipo=1,\""))
        return (m_isOnline = m_hasSession) ? "\r\nCONNECT\r\n" : error;
    for (const char *setting : {"at*e2est=", "at*e2ips=", "at+cgdcont=", "at*enad="})
        if (line.startsWith(setting))
            return ok;
    return error;
}

QByteArray SimulatedModem::g24Command(const QByteArray &line)
{
    if (line == "ati7")
        return "\r\nG24 OEM Module\r\n";
    if (line == "at+mipclose=1") {
        m_isServed = false;
        return ok;
    }
    if (line == "at+mipcall=0")
        return std::exchange(m_hasSession, false) ? ok + "\r\n+MIPCALL: 0\r\n" : error;
    if (line.startsWith("at+mipcall=1,\"")) {
        m_hasSession = true;
        return ok + "\r\n+MIPCALL: 10.0.0.7\r\n";
    }
    if (line.startsWith("at+mipodm=1,0,\""))
        return (m_isOnline = m_hasSession) ? ok + "\r\n+MIPODM: 1,1\r\n" : error;
    return error;
}

QByteArray SimulatedModem::serve(const QByteArray &request)
{
    const QByteArrayList login = m_world.casterLogin.split(':');
    if (request.startsWith("$GPUID,")) {
        m_isServed = request.contains(login[0] + ',' + login[1]);
        return "";
    }
    if (request.startsWith("SOURCE ")) {
        m_isServed = request.startsWith("SOURCE " + login[1] + " /");
        return m_isServed ? "ICY 200 OK\r\n" : "ERROR - Bad Password\r\n";
    }
    if (!request.startsWith("GET /HILL ") && !request.startsWith("GET /VALE "))
        return request.startsWith("GET /") ? m_world.sourceTable() : "";
    m_isServed = request.contains("Basic " + m_world.casterLogin.toBase64());
    return m_isServed ? "ICY 200 OK\r\n" + stationMessage({}) : "HTTP/1.0 401 Unauthorized\r\n\r\n";
}
