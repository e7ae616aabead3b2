#pragma once

#include "gnss/drivers/g2verdict.h"
#include "gnss/drivers/radio/radiotypes.h"

/// Parses a radio's answers into its settings, during one exchange.
class RadioReplies {
public:
    /// Borrows `radio`.
    RadioReplies(int radioType, G2DataRadioConfig &radio) : m_type(radioType), m_radio(radio) { }

    Reply ParseRadioReply(const QByteArray &command, const QByteArray &message);

private:
    Reply parseSoh(const QByteArray &command, const QByteArray &message);
    Reply parseAdl(const QByteArray &command, const QByteArray &answer);
    Reply parseSatel(const QByteArray &command, const QByteArray &answer);
    Reply parseWrappedSatel(const QByteArray &command, const QByteArray &message);
    Reply parsePacificCrest(const QByteArray &command, const QByteArray &line);
    Reply takePacificCrestValue(const QByteArray &question, double value);
    void takeMapLine(const QByteArray &question, const QByteArray &line);
    void takeProtocolLine(const QByteArray &line);
    Reply parseEightChannels(const QByteArray &command, const QByteArray &message);

    int m_type;
    G2DataRadioConfig &m_radio;
    QByteArray m_unfinished; // text of the radio that is still incomplete, from earlier messages of the receiver
    bool m_isInProtocolList = false;
};

/// Pacific Crest radios number their channels in steps from the lower end of the band, which is channel 1.
inline constexpr double pacificCrestLowestHertz = 410000000, pacificCrestStepHertz = 6250;
inline constexpr int pacificCrestLastChannel = 9601;
/// Spacings in hertz; the index is the code of "link space".
inline constexpr int pacificCrestSpacings[] = {25000, 12500, 6250, 20000};
/// Returns whether a Pacific Crest radio answers this command with a value.
bool asksPacificCrestValue(const QByteArray &command);

enum SohCommand {
    SohSetChannel = 0x03,
    SohReadChannel = 0x04,
    SohSetLinkRate = 0x05,
    SohReadLinkRate = 0x06,
    SohSetProtocol = 0x07,
    SohReadProtocol = 0x08,
    SohSetScrambling = 0x0B,
    SohReadScrambling = 0x0C,
    SohLeave = 0x1D,
    SohStore = 0x1E,
    SohSetSquelch = 0x29,
    SohReadSquelch = 0x2A,
    SohReadVersion = 0x33,
    SohReadModel = 0x34,
    SohReadBandwidth = 0x36,
    SohReadFrequency = 0x38,
    SohSetRepeater = 0x58,
    SohReadRepeater = 0x59,
    SohSetOption = 0x70,
};
QByteArray sohCommand(SohCommand command, std::initializer_list<int> values = {});
