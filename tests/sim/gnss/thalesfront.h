#pragma once

#include "receiverfront.h"

/// A simulated ProMark receiver. It sends nothing unless asked, and subtracts the antenna height until that is switched
/// off. Its modem finds a server at 10.9.8.7, port 5017.
class ThalesFront : public ReceiverFront {
public:
    using ReceiverFront::ReceiverFront;

    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override { return command.startsWith("$PASHQ"); }
    QByteArray epoch() override { return {}; }
    std::optional<Broadcast> broadcast() const override;

private:
    std::optional<QByteArray> set(const QByteArray &text);
    std::optional<QByteArray> ask(const QByteArray &text) const;
    QByteArray position() const;
    QByteArray setting(const QByteArray &key, int index = 0) const { return m_settings.value(key).value(index); }
    bool isBase() const { return setting("CPD,MOD") == "BAS"; }
    bool isFixed() const;
    WorldPlace basePlace() const;

    QMap<QByteArray, QByteArrayList> m_settings;
    QByteArrayList m_messages; // sent by a base
    bool m_isOnline = false;
    bool m_isStreaming = false;
};
