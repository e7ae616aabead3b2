#pragma once

#include "receiverfront.h"

/// A simulated Navcom receiver, with commands in brackets. It subtracts the antenna height that was set, and reports
/// heights above the geoid until that is switched off. Its StarFire demodulator never locks, but packets of that
/// service give a StarFire solution. While its radio is on, it receives a base only on 461.025 MHz.
class NavcomFront : public ReceiverFront {
public:
    explicit NavcomFront(ReceiverWorld &world);

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override { return command.endsWith(']'); }
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

private:
    QByteArray output(const QByteArrayList &values);
    std::optional<QByteArray> fileCommand(const QByteArray &name, const QByteArray &values);
    QByteArray message(const QByteArray &name) const;
    QByteArray block(const QByteArray &name, const QByteArray &data, int status = 3) const;
    QByteArray positionBlock() const;
    QByteArray baselineBlock() const;
    QByteArray setting(const QByteArray &key, int index = 0) const { return m_settings[key].split(',').value(index); }
    bool isFixed() const;

    QMap<QByteArray, QByteArray> m_settings;
    QByteArrayList m_outputs;
    bool m_hasServicePackets = false;
};
