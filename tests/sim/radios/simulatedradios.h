#pragma once

#include <QByteArray>
#include <QMap>

/// A correction radio on a line. It takes bytes in any pieces and returns its answers.
class SimulatedRadio {
public:
    enum Make {
        Soh, // binary commands, 16 channels
        Adl, // the same with a table of frequencies
        Satel, // SL commands
        SatelInReceiver, // the same behind a receiver's "send" command
        PacificCrest, // "link" commands, and a map of its channels
        PacificCrestUnmapped, // it has five channels but does not list them
        PacificCrestDirect, // entered with four plus signs; it takes the nearest power that it has
        EightChannels, // 0x55 0xAA packets
        FrequencyPackets, // '^' packets
        Hopping,
    };
    explicit SimulatedRadio(Make make);

    QByteArray take(const QByteArray &bytes);

    /// By the words of the "link" commands: chan, prot, pwrw (milliwatts), scram and so on, and hertz.
    QMap<QByteArray, int> settings;
    QMap<QByteArray, int> stored; // what it would come back with after a restart
    bool isInCommandMode = false;
    QByteArray refuses; // commands that hold these bytes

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
