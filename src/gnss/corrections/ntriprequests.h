#pragma once

#include "gnss/corrections/internetrecords.h"
#include "gnss/data/g2data.h"
#include "link/markedbytes.h"

/// The logins and addresses that are agreed with correction services. All are empty until someone enters them.
struct CorrectionServices;

/// What is sent to casters and network servers, by the handheld or through a receiver's modem. A builder returns
/// nothing when one of its texts could change the request around it.
namespace ntrip {

/// What a caster asks for in a Digest login (RFC 2617).
struct DigestChallenge {
    QByteArray DigestRealm;
    QByteArray DigestQop; // the first of those offered; it may be empty
    QByteArray DigestNonce;
    QByteArray DigestOpaque;
    QByteArray DigestAlgorithm;
};

/// The value of one name=value in the list after "Digest", without its quotes.
std::optional<QByteArray> GetDigestDirective(QByteArrayView challenge, QByteArrayView name);
/// Returns nothing without a realm or a nonce, and for other algorithms than MD5.
std::optional<DigestChallenge> readDigestChallenge(QByteArrayView challenge);
QByteArray HexDigest(QByteArrayView bytes); // MD5
QByteArray DigestHashA1(const DigestChallenge &challenge, const QByteArray &user, const QByteArray &password,
    const QByteArray &clientNonce);
QByteArray DigestResponse(
    const DigestChallenge &challenge, const QByteArray &hashA1, const QByteArray &uri, const QByteArray &clientNonce);

QByteArray BuildSourceTableRequest();
/// A Digest login needs the caster's challenge.
std::optional<MarkedBytes> BuildNtripRequest(NtripAuthorisation authorisation, const QString &mountpoint,
    const QString &user, const QString &password, const DigestChallenge &challenge = {});
/// The request for a mountpoint with the login of the correction service.
std::optional<MarkedBytes> BuildPlaceholderAuthRequest(const QString &mountpoint, const CorrectionServices &services);
std::optional<MarkedBytes> BuildNtripServerRequest(const QString &mountpoint, const QString &password);
/// The server's request with the caster password of the correction service.
std::optional<MarkedBytes> BuildBuiltInServerRequest(const QString &mountpoint, const CorrectionServices &services);
std::optional<MarkedBytes> BuildUidSentence(const QString &user, const QString &password);

/// What a caster learns of the rover.
struct RoverPosition {
    G2DataPosGeod geodetic;
    int solutionType = SOLUTION_NONE;
    double correctionAge = noCorrections;
    QString referenceId;
};
QByteArray BuildGgaSentence(const RoverPosition &rover, QTime utc);

} // namespace ntrip
