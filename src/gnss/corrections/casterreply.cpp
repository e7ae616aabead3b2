#include "gnss/corrections/casterreply.h"

#include <algorithm>
#include <utility>

namespace {

constexpr qsizetype longestHeader = 16384;
constexpr qsizetype longestFieldName = 40;
constexpr qsizetype longestSizeLine = 256;
constexpr int statusOk = 200, statusUnauthorised = 401, statusForbidden = 403;

bool isText(QByteArrayView bytes)
{
    return std::none_of(bytes.begin(), bytes.end(), [](char c) { return quint8(c) < ' ' && c != '\r' && c != '\t'; });
}

/// Returns whether a line, or its beginning if not `isComplete`, can be a header field ("Name: value") or a blank line.
bool mayBeField(QByteArrayView line, bool isComplete)
{
    if (line.isEmpty() || line == "\r")
        return true;
    const qsizetype colon = line.indexOf(':');
    const QByteArrayView name = colon < 0 ? line : line.first(colon);
    const auto isOfName = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-'; };
    return (colon > 0 || (colon < 0 && !isComplete)) && name.size() <= longestFieldName && isText(line)
        && std::all_of(name.begin(), name.end(), isOfName);
}

} // namespace

QByteArray ChunkReader::feed(QByteArrayView bytes)
{
    QByteArray data;
    while (!bytes.isEmpty() && !m_hasEnded) {
        if (const qsizetype count = std::min(m_left, bytes.size())) {
            data += bytes.first(count);
            bytes = bytes.sliced(count);
            m_left -= count;
            continue;
        }
        m_sizeLine += bytes.front();
        bytes = bytes.sliced(1);
        if (m_sizeLine.endsWith('\n'))
            readSize();
        else if (m_sizeLine.size() > longestSizeLine)
            m_hasEnded = true;
    }
    return data;
}

void ChunkReader::readSize()
{
    const QByteArray line = std::exchange(m_sizeLine, {}).trimmed();
    if (line.isEmpty())
        return; // end of the line after a chunk
    m_left = std::max(0, line.split(';').first().trimmed().toInt(nullptr, 16));
    m_hasEnded = m_left == 0;
}

QByteArray CasterReply::feed(QByteArrayView bytes)
{
    m_unread += bytes;
    if (m_isInHeader)
        readHeader();
    if (m_isInHeader)
        return {};
    const QByteArray body = std::exchange(m_unread, {});
    if (m_verdict != Accepted && m_verdict != SourceTable)
        return {};
    return m_isChunked ? m_chunks.feed(body) : body;
}

void CasterReply::close()
{
    if (m_isInHeader)
        endHeader(m_announced);
}

void CasterReply::readHeader()
{
    while (m_isInHeader) {
        const qsizetype end = m_unread.indexOf('\n');
        const QByteArray line = end < 0 ? m_unread : m_unread.left(end);
        if (!m_needsBlankLine && !mayBeField(line, end >= 0))
            return endHeader(m_announced);
        if (!isText(line) || m_headerBytes + line.size() > longestHeader)
            return endHeader(NoCaster);
        if (end < 0)
            return;
        m_headerBytes += end + 1;
        m_unread.remove(0, end + 1);
        readLine(line.trimmed());
    }
}

void CasterReply::readLine(const QByteArray &line)
{
    if (m_announced == Undecided)
        readStatus(line);
    else if (line.isEmpty())
        endHeader(m_announced);
    else
        readField(line);
}

void CasterReply::readStatus(const QByteArray &line)
{
    m_statusLine = line;
    const QByteArrayList words = line.toUpper().simplified().split(' ');
    const QByteArray &protocol = words.first();
    m_status = words.value(1).toInt();
    if (protocol == "OK" || (protocol == "ICY" && m_status == statusOk)) {
        // Some casters continue with header fields and a blank line, others with the data, immediately or much later.
        m_verdict = m_announced = Accepted;
        m_needsBlankLine = false;
    } else if (protocol == "SOURCETABLE") {
        m_verdict = m_announced = SourceTable;
        m_needsBlankLine = false;
    } else if (protocol.startsWith("HTTP") || protocol == "ICY") {
        const bool isLogin = m_status == statusUnauthorised || m_status == statusForbidden;
        m_announced = m_status == statusOk ? Accepted : isLogin ? LoginRefused : Refused;
    } else if (protocol.startsWith("ERROR")) {
        endHeader(words.contains("PASSWORD") ? LoginRefused : Refused);
    } else if (!line.isEmpty()) {
        endHeader(NoCaster);
    }
}

void CasterReply::readField(const QByteArray &line)
{
    const qsizetype colon = line.indexOf(':');
    const QByteArray name = line.left(colon).trimmed().toLower();
    const QByteArray value = line.mid(colon + 1).trimmed();
    const QByteArray lowered = value.toLower();
    constexpr QByteArrayView digest = "digest ";
    if (name == "transfer-encoding") {
        m_isChunked = lowered.contains("chunked");
    } else if (name == "www-authenticate" && lowered.startsWith(digest) && !m_challenge) {
        m_challenge = ntrip::readDigestChallenge(value.mid(digest.size()).replace('\r', ' '));
    } else if (name == "content-type" && m_announced == Accepted && m_needsBlankLine) {
        if (lowered.startsWith("gnss/sourcetable"))
            m_announced = SourceTable;
        else if (lowered.startsWith("text/html")) // for instance the login page of a Wi-Fi network
            m_announced = NoCaster;
    }
}

void CasterReply::endHeader(Verdict verdict)
{
    m_verdict = verdict;
    m_isInHeader = false;
}
