#pragma once

#include "receiverfront.h"
#include <QSet>

/// A simulated Leica receiver, which takes "$PLEI" sentences. It subtracts the antenna's offset and height as they were
/// set, and starts with those of another day's work.
class LeicaFront : public ReceiverFront {
public:
    enum Generation { Polled, Streaming };
    /// What precedes the code in an acknowledgement. Only for a position is this known to be the keyword.
    enum Naming { ByKeyword, ByNumber };
    LeicaFront(ReceiverWorld &world, Generation generation, Naming naming)
        : ReceiverFront(world),
          m_generation(generation),
          m_naming(naming)
    {
    }

    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override;
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

private:
    QByteArray acknowledgement(const QByteArray &kind, int code) const;
    std::optional<QString> query(const QByteArrayList &fields);
    QString directory(const QByteArrayList &fields) const;
    bool set(const QByteArrayList &fields);
    bool setAntenna(const QByteArrayList &fields);
    bool setLink(const QByteArrayList &fields);
    bool setLogging(const QByteArrayList &fields);
    void setRtk(const QByteArrayList &fields);
    void tell(const QString &message);
    QString position() const;
    QString message() const;
    bool isFixed() const;
    double subtractedHeight() const { return m_height + m_hook + m_offset; }

    Generation m_generation;
    Naming m_naming;
    QSet<QByteArray> m_streams;
    double m_height = 1.234;
    double m_offset = 0.36;
    double m_userOffset = 0;
    double m_hook = 0; // height of the tripod's hook below the reference point
    bool m_usesSbas = false;
    bool m_isRover = false;
    bool m_hasDevice = false;
    bool m_isOnline = false;
    bool m_hasLogin = false;
    bool m_isStreaming = false;
    bool m_isRinex = false;
    QByteArray m_channel = "7";
    QByteArray m_systems = "1";
    QString m_message;
    QByteArray m_furtherReplies;
    std::optional<Broadcast> m_base;
    bool m_isBaseOn = false;
};
