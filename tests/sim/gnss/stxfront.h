#pragma once

#include "oemfront.h"

/// A simulated board that takes packets between STX and ETX. Its port 1 is for corrections.
class StxFront : public ReceiverFront {
public:
    explicit StxFront(ReceiverWorld &world, int ownPort = 2) : ReceiverFront(world), m_port(ownPort) { }

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &packet) override;
    std::optional<QByteArray> refusal(const QByteArray &) override { return "\x15"; }
    bool isQuestion(const QByteArray &packet) const override { return packet.size() == 6; }
    QByteArray epoch() override { return pages().join(); }
    std::optional<Broadcast> broadcast() const override;
    QByteArrayList pages();

protected:
    /// Removes corrections that arrive on the handheld's port before a command. Returns false if the last of them is
    /// incomplete.
    bool takeCorrections(QByteArray &input);
    virtual WorldFormat arriving() const { return m_world.arriving(); }

    Broadcast m_base; // what a base sends; the format is None if it sends nothing

private:
    bool apply(int type, const QByteArray &record);
    QByteArray packet(int type, const QByteArray &data) const;
    QByteArray report(int type) const;
    QByteArray directory() const;
    bool isFixed() const { return m_base.format == WorldFormat::None && arriving() != WorldFormat::None; }

    const int m_port;
    QList<int> m_reports;
    double m_antennaHeight = 1.5; // set by the previous user
    quint8 m_counter = 0;
};

/// A simulated STX board behind a controller that takes '^' packets.
class StxControllerFront : public StxFront {
public:
    using StxFront::StxFront;

    std::optional<QByteArray> cut(QByteArray &input) override { return m_controller.cut(input); }
    std::optional<QByteArray> answer(const QByteArray &packet) override;
    std::optional<QByteArray> refusal(const QByteArray &packet) override;
    bool isQuestion(const QByteArray &packet) const override { return packet.size() <= 11; }

private:
    WorldFormat arriving() const override { return m_controller.arriving(); }

    OemControllerFront m_controller{m_world, '^'};
    WorldFormat m_baseFormat = WorldFormat::None;
};

/// A simulated STX board beside a GPRS modem.
class StxModemFront : public StxFront {
public:
    using StxFront::StxFront;

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    QByteArray epoch() override { return m_isAtDevice ? QByteArray() : StxFront::epoch(); }

private:
    WorldFormat arriving() const override;

    OemModemFront m_modem{m_world};
    bool m_isAtDevice = false;
    int m_input = 0; // source of the corrections
};

/// A simulated STX board behind a control board with a GSM module.
class StxControlBoardFront : public StxFront {
public:
    using StxFront::StxFront;

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    std::optional<Broadcast> broadcast() const override
    {
        return m_config[0] == 0 ? StxFront::broadcast() : std::nullopt;
    }

private:
    WorldFormat arriving() const override;

    QByteArray m_config{"\1\0\xFF\3\2\1\xFF", 7};
    QByteArray m_connection = QByteArray(160, 'k');
    bool m_isServed = false;
};

/// A simulated controller that takes "$$" packets, and forwards the output of its STX or OEM board in pieces.
class ChcFront : public ReceiverFront {
public:
    ChcFront(ReceiverWorld &world, bool hasStxBoard) : ReceiverFront(world), m_hasStxBoard(hasStxBoard) { }

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &packet) override;
    std::optional<QByteArray> refusal(const QByteArray &) override { return std::nullopt; }
    bool isQuestion(const QByteArray &packet) const override { return !packet.startsWith("$$RZ"); }
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override
    {
        return m_hasStxBoard ? m_stx.broadcast() : m_oem.broadcast();
    }

private:
    void handToBoard(const QByteArray &piece);
    QByteArray radio(int command, const QByteArray &data);
    QByteArray system() const;

    const bool m_hasStxBoard;
    StxFront m_stx{m_world, 1};
    OemFront m_oem{m_world};
    QByteArray m_boardInput;
    int m_framesLeft = 0;
    QMap<int, QByteArray> m_radio{{96, "\5"}, {109, "\xEA\x88"}, {117, "\3"}, {120, "\1"}, {130, "\1"}, {134, "\2"}};
};
