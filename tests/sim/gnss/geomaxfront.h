#pragma once

#include "receiverfront.h"

/// A simulated Geomax receiver, which takes "SET", "GET" and "LOG". It stores the antenna height, but does not subtract
/// it. Its modem finds a base at the number 5550117 and at 10.9.8.7, port 5017.
class GeomaxFront : public ReceiverFront {
public:
    explicit GeomaxFront(ReceiverWorld &world);

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override { return command.startsWith("GET"); }
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

private:
    QByteArray set(const QByteArray &key, const QByteArray &value); // returns what follows the reply
    QByteArray get(const QByteArray &key) const;
    QByteArray message(const QByteArray &name) const;
    QByteArray binaryLog(int id, const QByteArray &body) const;
    bool reachesCorrections() const;
    bool isFixed() const;

    QMap<QByteArray, QByteArray> m_settings;
    QByteArrayList m_logs;
    bool m_isBaseStarted = false;
};
