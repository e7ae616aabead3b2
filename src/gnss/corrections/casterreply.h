#pragma once

#include "gnss/corrections/ntriprequests.h"

/// Decodes the data of a chunked HTTP transfer that arrives in arbitrary pieces.
class ChunkReader {
public:
    QByteArray feed(QByteArrayView bytes);
    /// Returns true after the last chunk, or if a chunk has an invalid size.
    bool hasEnded() const { return m_hasEnded; }

private:
    void readSize();

    QByteArray m_sizeLine;
    qsizetype m_left = 0; // remaining bytes of the current chunk
    bool m_hasEnded = false;
};

/// Parses a caster's reply to a request: its header, then its data.
class CasterReply {
public:
    enum Verdict {
        Undecided,
        Accepted,
        SourceTable, // in reply to a request for a mountpoint: the caster does not have it
        LoginRefused,
        Refused, // see status() and statusLine()
        NoCaster, // the reply does not come from a caster
    };

    /// Parses received bytes and returns the data among them, without the header.
    QByteArray feed(QByteArrayView bytes);

    Verdict verdict() const { return m_verdict; }
    int status() const { return m_status; } // HTTP status; 0 if there is none
    const QByteArray &statusLine() const { return m_statusLine; }
    const std::optional<ntrip::DigestChallenge> &challenge() const { return m_challenge; }
    bool hasEnded() const { return m_chunks.hasEnded(); }
    /// Call when the connection was closed. If the header is incomplete, its status line decides.
    void close();

private:
    void readHeader();
    void readLine(const QByteArray &line);
    void readStatus(const QByteArray &line);
    void readField(const QByteArray &line);
    void endHeader(Verdict verdict);

    QByteArray m_unread;
    qsizetype m_headerBytes = 0;
    bool m_isInHeader = true;
    bool m_needsBlankLine = true;
    bool m_isChunked = false;
    Verdict m_announced = Undecided; // verdict of the status line, until the header is complete
    Verdict m_verdict = Undecided;
    int m_status = 0;
    QByteArray m_statusLine;
    std::optional<ntrip::DigestChallenge> m_challenge;
    ChunkReader m_chunks;
};
