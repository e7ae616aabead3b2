#pragma once

#include "receiverfront.h"
#include "simulatedmodem.h"

/// A simulated Altus receiver: an engine with keyword commands and SBF blocks, in a housing. The handheld is on COM3
/// and a power board on COM1. COM2 leads to the modem, the radio or the data port, as three output pins choose.
class AltusFront : public ReceiverFront {
public:
    AltusFront(ReceiverWorld &world, SimulatedModem::Kind modem);

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override;
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

private:
    using Words = QByteArrayList;

    QByteArray bridgedPort() const; // where the handheld's bytes go; empty while the engine reads them
    std::optional<QByteArray> passOn(const QByteArray &bytes);
    std::optional<QByteArray> set(const QByteArray &name, Words values);
    std::optional<QByteArray> get(const QByteArray &name, const Words &values) const;
    std::optional<QByteArray> list(const QByteArray &name, const Words &values) const;
    std::optional<QByteArray> execute(const QByteArray &name, const Words &values);
    QByteArray setting(const QByteArray &key, int index) const { return m_settings.value(key).value(index); }

    bool isModemOnPort() const { return setting("GPIOFunctionality GP1", 2) == "LevelLow" && m_isModemPowered; }
    bool isStatic() const { return setting("PVTMode", 0) == "Static"; }
    bool isFixed() const;
    WorldPlace staticPlace() const;
    QByteArray block(int number, QByteArray body) const;
    QByteArray namedBlock(const QByteArray &name) const;
    QByteArray positionBlock() const;

    /// The settings by name. If a setting exists for each port or stream, that is part of the name: "DataInOut COM2".
    QMap<QByteArray, Words> m_settings;
    SimulatedModem m_modem;
    bool m_isModemPowered = false;
    QByteArray m_afterPrompt;
};
