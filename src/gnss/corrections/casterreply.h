#pragma once

#include "gnss/corrections/ntriprequests.h"

/// Takes the data out of a chunked transfer, wherever the reads cut it.
class ChunkReader {
public:
    QByteArray feed(QByteArrayView bytes);
    /// True after the last chunk, or when the sizes make no sense.
    bool hasEnded() const { return m_hasEnded; }

private:
    void readSize();

    QByteArray m_sizeLine;
    qsizetype m_left = 0; // of the present chunk
    bool m_hasEnded = false;
};

/// Reads what a caster answers to a request: its header, then its data.
class CasterReply {
public:
    enum Verdict {
        Undecided,
        Accepted,
        SourceTable, // to a request for a mountpoint this means that the caster does not know it
        LoginRefused,
        Refused, // see status() and statusLine()
        NoCaster, // something else answered
    };

    /// Returns the data among these bytes.
    QByteArray feed(QByteArrayView bytes);

    Verdict verdict() const { return m_verdict; }
    int status() const { return m_status; } // of HTTP; 0 when there is none
    const QByteArray &statusLine() const { return m_statusLine; }
    const std::optional<ntrip::DigestChallenge> &challenge() const { return m_challenge; }
    bool hasEnded() const { return m_chunks.hasEnded(); }
    /// The other side has closed: a refusal counts even when its header is not whole.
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
    Verdict m_announced = Undecided; // until the header is whole
    Verdict m_verdict = Undecided;
    int m_status = 0;
    QByteArray m_statusLine;
    std::optional<ntrip::DigestChallenge> m_challenge;
    ChunkReader m_chunks;
};
