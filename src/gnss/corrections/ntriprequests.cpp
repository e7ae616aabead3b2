#include "gnss/corrections/ntriprequests.h"

#include "gnss/drivers/messagehelpers.h"
#include "gnss/profile/g2profile.h"
#include <QRandomGenerator>
#include <algorithm>
#include <cmath>
#include <md5.h>

namespace {

const QByteArray userAgent = "User-Agent: NTRIP Tarvesta\r\n";
const QByteArray acceptAndClose = "Accept: */*\r\nConnection: close\r\n";
const QByteArray nonceCount = "00000001";

/// Returns whether the text contains no control character and none of the separators.
bool isFreeOf(const QString &text, QStringView separators)
{
    return std::none_of(text.begin(), text.end(),
        [separators](QChar c) { return c.category() == QChar::Other_Control || separators.contains(c); });
}

bool isMountpoint(const QString &text) { return !text.isEmpty() && isFreeOf(text, u" \""); }
bool isSame(QByteArrayView a, QByteArrayView b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

QByteArray md5(QByteArrayView bytes)
{
    QByteArray digest(MD5_DIGEST_LENGTH, 0);
    MD5_CTX context;
    MD5Init(&context);
    MD5Update(&context, reinterpret_cast<const uint8_t *>(bytes.data()), size_t(bytes.size()));
    MD5Final(reinterpret_cast<uint8_t *>(digest.data()), &context);
    return digest;
}

MarkedBytes beginRequest(const QString &mountpoint)
{
    return MarkedBytes("GET /" + mountpoint.toUtf8() + " HTTP/1.0\r\n" + userAgent);
}

void addBasicLogin(MarkedBytes &request, const QString &user, const QString &password)
{
    request.plain("Authorization: Basic ").secret((user + u':' + password).toUtf8().toBase64()).plain("\r\n");
}

void addDigestLogin(MarkedBytes &request, const ntrip::DigestChallenge &challenge, const QByteArray &uri,
    const QByteArray &user, const QByteArray &password)
{
    const QByteArray clientNonce
        = QByteArray::number(QRandomGenerator::system()->generate(), 16).rightJustified(8, '0');
    request.plain("Authorization: Digest username=\"" + user + "\", realm=\"" + challenge.DigestRealm + "\", nonce=\""
        + challenge.DigestNonce + "\", uri=\"" + uri + "\", ");
    if (!challenge.DigestQop.isEmpty())
        request.plain("qop=" + challenge.DigestQop + ", nc=" + nonceCount + ", cnonce=\"" + clientNonce + "\", ");
    const QByteArray hashA1 = ntrip::DigestHashA1(challenge, user, password, clientNonce);
    request.plain("response=\"").secret(ntrip::DigestResponse(challenge, hashA1, uri, clientNonce)).plain("\"");
    if (!challenge.DigestOpaque.isEmpty())
        request.plain(", opaque=\"" + challenge.DigestOpaque + '"');
    if (isSame(challenge.DigestAlgorithm, "md5-sess")) // if omitted, casters assume plain MD5
        request.plain(", algorithm=" + challenge.DigestAlgorithm);
    request.plain("\r\n");
}

/// Removes the first value from a list of directives and returns it without quotes.
QByteArrayView takeValue(QByteArrayView &list)
{
    const bool isQuoted = list.startsWith('"');
    list = list.sliced(isQuoted);
    const qsizetype found = list.indexOf(isQuoted ? '"' : ',');
    const qsizetype end = found < 0 ? list.size() : found;
    const QByteArrayView value = list.first(end);
    const qsizetype comma = list.indexOf(',', end);
    list = comma < 0 ? QByteArrayView() : list.sliced(comma + 1);
    return isQuoted ? value : value.trimmed();
}

QString ggaAngle(double degrees, int width, const char *hemispheres)
{
    // Rounded as a whole, so that the minutes never become 60.
    constexpr qint64 perMinute = 100000000, perDegree = 60 * perMinute;
    const qint64 units = std::llround(std::abs(degrees) * perDegree);
    return QString::asprintf("%0*lld%02lld.%08lld,%c", width, units / perDegree, units % perDegree / perMinute,
        units % perMinute, hemispheres[degrees < 0]);
}

int ggaQuality(int solutionType)
{
    return QHash<int, int>{{SOLUTION_NONE, 0}, {SOLUTION_DGPS, 2}, {SOLUTION_FIXED, 4}, {SOLUTION_FLOAT, 5}}.value(
        solutionType, 1);
}

} // namespace

std::optional<QByteArray> ntrip::GetDigestDirective(QByteArrayView challenge, QByteArrayView name)
{
    for (qsizetype equals; (equals = challenge.indexOf('=')) >= 0;) {
        const bool isWanted = isSame(challenge.first(equals).trimmed(), name);
        challenge = challenge.sliced(equals + 1).trimmed();
        const QByteArrayView value = takeValue(challenge);
        if (isWanted)
            return value.toByteArray();
    }
    return std::nullopt;
}

std::optional<ntrip::DigestChallenge> ntrip::readDigestChallenge(QByteArrayView challenge)
{
    const auto directive = [challenge](const char *name) { return GetDigestDirective(challenge, name); };
    const auto realm = directive("realm"), nonce = directive("nonce");
    const QByteArray algorithm = directive("algorithm").value_or("MD5");
    if (!realm || !nonce || !(isSame(algorithm, "md5") || isSame(algorithm, "md5-sess")))
        return std::nullopt;
    const QByteArray qop = directive("qop").value_or("").split(',').first().trimmed();
    return DigestChallenge{*realm, qop, *nonce, directive("opaque").value_or(""), algorithm};
}

QByteArray ntrip::HexDigest(QByteArrayView bytes) { return md5(bytes).toHex(); }

QByteArray ntrip::DigestHashA1(
    const DigestChallenge &challenge, const QByteArray &user, const QByteArray &password, const QByteArray &clientNonce)
{
    const QByteArray login = md5(user + ':' + challenge.DigestRealm + ':' + password);
    if (isSame(challenge.DigestAlgorithm, "md5-sess"))
        return HexDigest(login + ':' + challenge.DigestNonce + ':' + clientNonce);
    return login.toHex();
}

QByteArray ntrip::DigestResponse(
    const DigestChallenge &challenge, const QByteArray &hashA1, const QByteArray &uri, const QByteArray &clientNonce)
{
    const QByteArray &qop = challenge.DigestQop;
    const QByteArray body = isSame(qop, "auth-int") ? ':' + HexDigest("") : QByteArray();
    const QByteArray counted = qop.isEmpty() ? QByteArray() : nonceCount + ':' + clientNonce + ':' + qop + ':';
    return HexDigest(hashA1 + ':' + challenge.DigestNonce + ':' + counted + HexDigest("GET:" + uri + body));
}

QByteArray ntrip::BuildSourceTableRequest() { return beginRequest({}).bytes + acceptAndClose + "\r\n"; }

std::optional<MarkedBytes> ntrip::BuildNtripRequest(NtripAuthorisation authorisation, const QString &mountpoint,
    const QString &user, const QString &password, const DigestChallenge &challenge)
{
    const bool isDigest = authorisation == NtripAuthorisation::Digest;
    if (!isMountpoint(mountpoint) || (isDigest && !isFreeOf(user, u"\"\\")))
        return std::nullopt;
    MarkedBytes request = beginRequest(mountpoint);
    if (isDigest)
        addDigestLogin(request, challenge, '/' + mountpoint.toUtf8(), user.toUtf8(), password.toUtf8());
    else if (authorisation == NtripAuthorisation::Basic)
        addBasicLogin(request, user, password);
    return request.plain(acceptAndClose + "\r\n");
}

std::optional<MarkedBytes> ntrip::BuildPlaceholderAuthRequest(
    const QString &mountpoint, const CorrectionServices &services)
{
    if (!isMountpoint(mountpoint))
        return std::nullopt;
    MarkedBytes request = beginRequest(mountpoint).plain(acceptAndClose);
    addBasicLogin(request, services.ServiceUsername, services.ServicePassword);
    return request.plain("\r\n");
}

std::optional<MarkedBytes> ntrip::BuildNtripServerRequest(const QString &mountpoint, const QString &password)
{
    if (!isMountpoint(mountpoint) || !isFreeOf(password, u" "))
        return std::nullopt;
    return MarkedBytes("SOURCE ")
        .secret(password.toUtf8())
        .plain(" /" + mountpoint.toUtf8() + "\r\nSource-Agent: NTRIP Tarvesta\r\n\r\n");
}

std::optional<MarkedBytes> ntrip::BuildBuiltInServerRequest(
    const QString &mountpoint, const CorrectionServices &services)
{
    return BuildNtripServerRequest(mountpoint, services.ServiceCasterPassword);
}

std::optional<MarkedBytes> ntrip::BuildUidSentence(const QString &user, const QString &password)
{
    if (!isFreeOf(user + password, u",*"))
        return std::nullopt;
    MarkedBytes sentence = MarkedBytes("$GPUID," + user.toUtf8() + ',').secret(password.toUtf8());
    AppendNmeaChecksum(sentence.bytes);
    return sentence;
}

QByteArray ntrip::BuildGgaSentence(const RoverPosition &rover, QTime utc)
{
    const bool hasCorrections = rover.correctionAge != noCorrections && !rover.referenceId.isEmpty();
    const int station = MessageFields(rover.referenceId.toLatin1()).GetFieldInt(1).value_or(0);
    const QStringList fields{QStringLiteral("$GPGGA"), utc.toString(u"HHmmss") + QStringLiteral(".00"),
        ggaAngle(rover.geodetic.Latitude, 2, "NS"), ggaAngle(rover.geodetic.Longitude, 3, "EW"),
        QString::asprintf("%d,06,2.0,%.3f,M,0.000,M", ggaQuality(rover.solutionType), rover.geodetic.Height),
        hasCorrections ? QString::asprintf("%.1f,%04d", rover.correctionAge, station) : QStringLiteral(",")};
    QByteArray sentence = fields.join(u',').toLatin1();
    AppendNmeaChecksum(sentence);
    return sentence;
}
