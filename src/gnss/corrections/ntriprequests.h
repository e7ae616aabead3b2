#pragma once

#include "gnss/corrections/internetrecords.h"
#include "gnss/data/g2data.h"
#include "link/markedbytes.h"

struct CorrectionServices;

/// Builds the requests to casters and network servers, which the handheld or a receiver's modem sends. The Build
/// functions return nullopt if a text contains characters that could alter the request.
namespace ntrip {

/// A caster's challenge for a Digest login (RFC 2617).
struct DigestChallenge {
    QByteArray DigestRealm;
    QByteArray DigestQop; // the first one offered; may be empty
    QByteArray DigestNonce;
    QByteArray DigestOpaque;
    QByteArray DigestAlgorithm;
};

/// Returns the value of `name` in a Digest challenge, without quotes; nullopt if it is missing.
std::optional<QByteArray> GetDigestDirective(QByteArrayView challenge, QByteArrayView name);
/// Returns nullopt if the realm or nonce is missing, or if the algorithm is neither MD5 nor MD5-sess.
std::optional<DigestChallenge> readDigestChallenge(QByteArrayView challenge);
QByteArray HexDigest(QByteArrayView bytes); // MD5
QByteArray DigestHashA1(const DigestChallenge &challenge, const QByteArray &user, const QByteArray &password,
    const QByteArray &clientNonce);
QByteArray DigestResponse(
    const DigestChallenge &challenge, const QByteArray &hashA1, const QByteArray &uri, const QByteArray &clientNonce);

QByteArray BuildSourceTableRequest();
/// Returns the request for a mountpoint. Only a Digest login needs `challenge`.
std::optional<MarkedBytes> BuildNtripRequest(NtripAuthorisation authorisation, const QString &mountpoint,
    const QString &user, const QString &password, const DigestChallenge &challenge = {});
/// Returns the request for a mountpoint, with the login of the correction service.
std::optional<MarkedBytes> BuildPlaceholderAuthRequest(const QString &mountpoint, const CorrectionServices &services);
std::optional<MarkedBytes> BuildNtripServerRequest(const QString &mountpoint, const QString &password);
/// Returns the request of an NTRIP server, with the caster password of the correction service.
std::optional<MarkedBytes> BuildBuiltInServerRequest(const QString &mountpoint, const CorrectionServices &services);
std::optional<MarkedBytes> BuildUidSentence(const QString &user, const QString &password);

/// What a GGA sentence tells a caster about the rover.
struct RoverPosition {
    G2DataPosGeod geodetic;
    int solutionType = SOLUTION_NONE;
    double correctionAge = noCorrections;
    QString referenceId;
};
QByteArray BuildGgaSentence(const RoverPosition &rover, QTime utc);

} // namespace ntrip
