#include "gnss/corrections/casterconnection.h"

#include "foundation/text.h"
#include "gnss/corrections/sourcetablereader.h"
#include "link/waker.h"
#include "text_gnss_corrections.h"

namespace {

constexpr int longestAnswerMs = 20000;
constexpr int longestTableMs = 180000;
constexpr int longestQuote = 100;

/// Returns the caster's status line for a message to the surveyor, without the password that it may repeat.
QString quoted(const CasterReply &reply, const QString &password)
{
    QString line = QString::fromLatin1(reply.statusLine()).remove(QLatin1String("ERROR - "));
    if (!password.isEmpty())
        line.replace(password, QLatin1String("***"));
    return line.left(longestQuote);
}

QString refusalText(const CasterReply &reply, const QString &password)
{
    const QHash<int, int> reasons{{404, text::CasterMountpointUnknown}, {409, text::CasterMountpointInUse},
        {500, text::CasterInternalError}, {501, text::CasterCannotDo}, {503, text::CasterUnavailable}};
    return reasons.contains(reply.status()) ? CLoadStr(reasons[reply.status()])
                                            : CLoadStr(text::CasterRefused).arg(quoted(reply, password));
}

CasterFailure unsafeText() { return {CLoadStr(text::CasterTextNotAllowed), CasterFailure::Lasting}; }

} // namespace

std::optional<CasterFailure> CasterConnection::ConnectSocket(const QString &host, quint16 port)
{
    CloseSocket();
    m_reply.reset();
    m_early.clear();
    if (host.isEmpty() || port == 0)
        return CasterFailure{CLoadStr(text::CasterAddressMissing), CasterFailure::Lasting};
    Opened<ByteLink> opened = openTcpLink(host, port, m_wait);
    if (const auto *failure = std::get_if<Failure>(&opened))
        return CasterFailure{failure->text, CasterFailure::Unreachable};
    m_link = std::get<std::unique_ptr<ByteLink>>(std::move(opened));
    return std::nullopt;
}

void CasterConnection::CloseSocket() { m_link.reset(); }

bool CasterConnection::send(QByteArrayView bytes)
{
    if (m_link && !m_link->write(bytes, m_wait.waker()))
        CloseSocket();
    return IsSocketOpen();
}

QByteArray CasterConnection::read(int timeoutMs)
{
    QByteArray bytes;
    const bool isLost = !m_link || m_link->read(bytes, timeoutMs, m_wait.waker()) == ByteLink::Lost;
    if (m_reply)
        bytes = m_reply->feed(bytes);
    if (m_reply && isLost)
        m_reply->close();
    if (isLost || (m_reply && m_reply->hasEnded()))
        CloseSocket();
    return bytes;
}

QByteArray CasterConnection::receive(int timeoutMs)
{
    return m_early.isEmpty() ? read(timeoutMs) : std::exchange(m_early, {});
}

/// Connects, sends a request and reads the header of the reply. Returns nullopt once a caster has replied; m_reply then
/// has its verdict.
std::optional<CasterFailure> CasterConnection::ask(
    const QString &host, quint16 port, const QByteArray &request, int timeoutMs)
{
    if (const auto failure = ConnectSocket(host, port))
        return failure;
    m_reply.emplace();
    const Deadline deadline = Deadline::timeout(m_clock, timeoutMs);
    send(request);
    while (m_reply->verdict() == CasterReply::Undecided) {
        if (!IsSocketOpen() || deadline.hasExpired() || m_wait.isCancelled())
            return CasterFailure{CLoadStr(text::CasterSilent)};
        m_early += read(deadline.nextWaitMs());
    }
    if (m_reply->verdict() == CasterReply::NoCaster)
        return CasterFailure{CLoadStr(text::CasterIsNone).arg(host, QString::number(port))};
    return std::nullopt;
}

std::optional<CasterFailure> CasterConnection::askForMountpoint(
    const G2InternetNTRIPClient &client, NtripAuthorisation authorisation, ntrip::DigestChallenge challenge)
{
    const auto request
        = ntrip::BuildNtripRequest(authorisation, client.Mountpoint, client.User, client.Password, challenge);
    if (!request)
        return unsafeText();
    return ask(client.Host, client.Port, request->bytes, int(client.DataInterval * 1000) + longestAnswerMs);
}

std::optional<CasterFailure> CasterConnection::SendNtripRequest(const G2InternetNTRIPClient &client)
{
    const bool isBasic = client.AuthType == NtripAuthorisation::Basic;
    auto failure = askForMountpoint(client, isBasic ? NtripAuthorisation::Basic : NtripAuthorisation::None, {});
    if (!failure && m_reply->verdict() == CasterReply::LoginRefused && m_reply->challenge()
        && client.AuthType != NtripAuthorisation::None)
        failure = askForMountpoint(client, NtripAuthorisation::Digest, *m_reply->challenge());
    if (!failure && m_reply->verdict() == CasterReply::Accepted)
        return std::nullopt;
    CloseSocket();
    if (failure)
        return failure;
    if (m_reply->verdict() == CasterReply::LoginRefused)
        return CasterFailure{CLoadStr(text::CasterLoginRefused), CasterFailure::Lasting};
    if (m_reply->verdict() == CasterReply::SourceTable)
        return CasterFailure{CLoadStr(text::CasterMountpointUnknown)};
    return CasterFailure{refusalText(*m_reply, client.Password)};
}

std::optional<CasterFailure> CasterConnection::SendServerRequest(const G2InternetNTRIPServer &server)
{
    const auto request = ntrip::BuildNtripServerRequest(server.Mountpoint, server.Password);
    if (!request)
        return unsafeText();
    const auto failure = ask(server.Host, server.Port, request->bytes, longestAnswerMs);
    if (!failure && m_reply->verdict() == CasterReply::Accepted)
        return std::nullopt;
    CloseSocket();
    if (failure)
        return failure;
    return CasterFailure{CLoadStr(text::CasterRefused).arg(quoted(*m_reply, server.Password)),
        m_reply->verdict() == CasterReply::LoginRefused ? CasterFailure::Lasting : CasterFailure::Passing};
}

std::variant<G2DataNTRIPSourcetable, CasterFailure> CasterConnection::RequestSourceTable(
    const QString &host, quint16 port)
{
    if (const auto failure = ask(host, port, ntrip::BuildSourceTableRequest(), longestAnswerMs))
        return *failure;
    if (m_reply->verdict() != CasterReply::SourceTable && m_reply->verdict() != CasterReply::Accepted)
        return CasterFailure{CLoadStr(text::CasterRefused).arg(quoted(*m_reply, {}))};
    SourceTableReader reader;
    reader.feed(std::exchange(m_early, {}));
    const Deadline whole = Deadline::timeout(m_clock, longestTableMs);
    for (Deadline silence = Deadline::timeout(m_clock, longestAnswerMs); !reader.isComplete();) {
        if (!IsSocketOpen() || reader.isEndless() || silence.hasExpired() || whole.hasExpired() || m_wait.isCancelled())
            return CasterFailure{CLoadStr(text::CasterTableNotWhole)};
        if (const QByteArray bytes = read(silence.nextWaitMs()); !bytes.isEmpty()) {
            reader.feed(bytes);
            silence = Deadline::timeout(m_clock, longestAnswerMs);
        }
    }
    return reader.table();
}
