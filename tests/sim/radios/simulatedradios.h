#pragma once

#include <QByteArray>
#include <QMap>

/// A simulated correction radio. It takes bytes in pieces of any size, and returns its answers.
class SimulatedRadio {
public:
    enum Make {
        Soh, // binary commands, 16 channels
        Adl, // like Soh, with a table of frequencies
        Satel, // SL commands
        SatelInReceiver, // like Satel, behind a receiver's "send" command
        PacificCrest, // "link" commands, and a table of its channels
        PacificCrestUnmapped, // like PacificCrest, but does not list its five channels
        PacificCrestDirect, // entered with four plus signs; uses the nearest power that it supports
        EightChannels, // 0x55 0xAA packets
        FrequencyPackets, // '^' packets
        Hopping,
    };
    explicit SimulatedRadio(Make make);

    QByteArray take(const QByteArray &bytes);

    /// Settings by the words of the "link" commands, such as chan, prot, pwrw (in milliwatts) and scram. "hertz" is the
    /// frequency.
    QMap<QByteArray, int> settings;
    QMap<QByteArray, int> stored; // the settings after a restart
    bool isInCommandMode = false;
    QByteArray refuses; // commands that contain these bytes are refused

private:
    QByteArray nextCommand();
    QByteArray answer(const QByteArray &command);
    QByteArray answerSoh(const QByteArray &command);
    QByteArray answerSatel(const QByteArray &command);
    QByteArray answerLink(const QByteArray &command);
    QByteArray setLink(const QByteArray &name, int value);
    QByteArray answerPacket(const QByteArray &command);
    bool isRefused(const QByteArray &command) const { return !refuses.isEmpty() && command.contains(refuses); }

    Make m_make;
    QByteArray m_input;
};
