#pragma once

#include "receiverfront.h"
#include <QSet>

/// A simulated Hemisphere receiver, which takes "$J" lines: the Crescent, or a later one with modem, radio and card
/// behind its port C. It starts in its second application, and does not answer commands that it does not take.
class HemisphereFront : public ReceiverFront {
public:
    HemisphereFront(ReceiverWorld &world, bool isCrescent) : ReceiverFront(world), m_isCrescent(isCrescent) { }

    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override;
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

private:
    bool set(const QByteArrayList &fields);
    std::optional<QByteArray> engine(const QByteArrayList &fields);
    std::optional<QByteArray> modem(const QByteArrayList &fields);
    std::optional<QByteArray> radio(const QByteArrayList &fields);
    std::optional<QByteArray> storage(const QByteArrayList &fields);
    int quality() const;
    QByteArray positionBlock() const;

    bool m_isCrescent;
    int m_application = 2;
    int m_decimals = 5;
    QSet<QByteArray> m_outputs;
    QByteArray m_source = "NONE";
    double m_kilohertz = 1557855;
    bool m_isBase = false;
    bool m_isBaseOn = false;
    Broadcast m_base;
    bool m_isModemOn = false;
    bool m_isStreaming = false;
    bool m_isRadioOn = false;
};
