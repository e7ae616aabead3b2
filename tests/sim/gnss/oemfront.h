#pragma once

#include "receiverfront.h"
#include <QSet>

/// A simulated OEM4 board, with the handheld on COM1 and corrections on COM2.
class OemFront : public ReceiverFront {
public:
    using ReceiverFront::ReceiverFront;

    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override { return command.contains(" once"); }
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

protected:
    /// Returns the format of the corrections that arrive at COM2.
    virtual WorldFormat arriving() const { return m_world.arriving(); }

    std::optional<WorldPlace> m_fix; // position that was set for a base; its height is above the undulation in use
    QByteArray m_takes = "novatel"; // protocol that COM2 accepts; `m_gives` is the one that it sends
    QByteArray m_gives = "novatel";
    QSet<QByteArray> m_correctionLogs;
    int m_station = 0;
    bool m_usesRtk = true;

private:
    using Words = QByteArrayList;
    bool set(const Words &words);
    bool setMemory(const Words &words);
    std::optional<QByteArray> startLog(Words words);
    std::optional<QByteArray> log(const QByteArray &name) const;
    QByteArray text(const QByteArray &name, const QString &fields, int sequence = 0) const;
    QByteArray binary(int id, const QByteArray &data) const;
    QByteArray position(bool isBinary) const;
    QByteArray directory() const;
    bool isFixed() const;
    double undulation() const { return m_undulation.value_or(m_world.geoid); }

    QByteArrayList m_logs; // sent to the handheld every second
    std::optional<double> m_undulation;
    bool m_usesGlonass = true;
    bool m_passesThrough = false;
};

/// A simulated OEM4 board behind a controller. The controller takes packets that begin with '^' or '#'.
class OemControllerFront : public OemFront {
public:
    OemControllerFront(ReceiverWorld &world, char mark) : OemFront(world), m_mark(mark) { }

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &packet) override;
    std::optional<QByteArray> refusal(const QByteArray &packet) override;
    std::optional<Broadcast> broadcast() const override;
    WorldFormat arriving() const override;

private:
    QByteArray reply(int command, const QByteArray &data = {}) const;
    void setLink(const QByteArray &data);

    char m_mark;
    int m_link = 0;
    std::optional<Broadcast> m_base; // as it was set; setting the link starts it
    int m_channel = 3;
    bool m_isRadioOn = false;
    bool m_isModemOn = false;
    bool m_isServed = false;
};

/// A simulated OEM4 board beside a GPRS modem. "$" packets switch the handheld's port between the two.
class OemModemFront : public OemFront {
public:
    using OemFront::OemFront;

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    QByteArray epoch() override { return m_isAtModem ? QByteArray() : OemFront::epoch(); }
    WorldFormat arriving() const override;

private:
    QByteArray modem(const QByteArray &command);

    bool m_isAtModem = false;
    bool m_isServed = false;
    int m_input = 3;
    QByteArray m_mountpoint;
    QByteArray m_login;
};

/// A simulated OEM3 board, which answers every command with its prompt.
class Oem3Front : public ReceiverFront {
public:
    using ReceiverFront::ReceiverFront;

    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &) override { return std::nullopt; }
    bool isQuestion(const QByteArray &command) const override { return command.contains(",once"); }
    QByteArray epoch() override { return {}; }
    std::optional<Broadcast> broadcast() const override;

private:
    QByteArrayList log(const QByteArray &name) const;

    std::optional<Broadcast> m_fix;
    std::optional<double> m_undulation;
    WorldFormat m_takes = WorldFormat::None;
    QSet<QByteArray> m_correctionLogs;
};
