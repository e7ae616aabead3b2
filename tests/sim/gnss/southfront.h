#pragma once

#include "receiverfront.h"
#include <QSet>

/// A simulated South receiver, which takes "#sic" lines, with its radio and its modem. It starts in static mode without
/// a data link.
class SouthFront : public ReceiverFront {
public:
    using ReceiverFront::ReceiverFront;

    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override;
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

private:
    std::optional<QByteArray> get(const QByteArray &item) const;
    bool set(const QByteArray &item, const QByteArray &value);
    QByteArray modemReport(const QByteArray &item);

    QSet<QByteArray> m_logs;
    QByteArray m_mode = "static";
    QByteArray m_link;
    QByteArray m_channel = "3";
    QByteArrayList m_modem;
    bool m_isStreaming = false;
    WorldFormat m_format = WorldFormat::None;
    std::optional<WorldPlace> m_base;
};
