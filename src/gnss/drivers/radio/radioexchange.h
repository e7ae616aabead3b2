#pragma once

#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/radio/radioreplies.h"

/// One reading or writing of a radio's settings. A sequence ends at its first failure, and whatever was changed to
/// find something out is put back on every way out.
class RadioExchange {
public:
    RadioExchange(G2Base &driver, int radioType, QByteArray prefix);

    G2Verdict query();
    G2Verdict apply(const G2DataRadioConfig &radio, int hoppingType);
    const G2DataRadioConfig &settings() const { return m_radio; }

private:
    Reply parse(const QByteArray &message);
    G2Verdict ask(const QByteArray &command, int timeoutSeconds = -1);
    G2Verdict askInChunks(const QByteArray &command);
    G2Verdict askAll(const QByteArrayList &commands);
    /// Also after a cancel.
    G2Verdict restoreSetting(const QByteArray &command);
    /// The first of the powers that the radio accepts.
    std::optional<int> firstPower(std::initializer_list<int> powers);
    QByteArray powerCommand(int milliwatts) const;

    // radioexchange.cpp
    G2Verdict enterSoh();
    G2Verdict querySoh();
    G2Verdict applySoh(const G2DataRadioConfig &radio);
    QByteArray satel(const QByteArray &command) const;
    G2Verdict querySatel();
    G2Verdict queryWrappedSatel();
    G2Verdict applySatel(const G2DataRadioConfig &radio);
    G2Verdict applyHopping(int base, int hoppingType);
    G2Verdict queryPacketRadio();
    G2Verdict applyPacketRadio(const G2DataRadioConfig &radio);
    G2Verdict askEightChannels(const QByteArray &body);

    // pacificcrest.cpp
    G2Verdict inCommandMode(const std::function<G2Verdict()> &steps);
    G2Verdict enterPacificCrest();
    void awaitClosingCode(const QByteArray &question);
    G2Verdict queryPacificCrest();
    G2Verdict probePowers();
    G2Verdict scanChannels();
    G2Verdict queryDirectChannels();
    G2Verdict applyPacificCrest(const G2DataRadioConfig &radio);

    G2Base &m_driver;
    int m_type;
    QByteArray m_prefix;
    G2DataRadioConfig m_radio;
    RadioReplies m_replies{m_type, m_radio};
    QByteArray m_chunk; // of a radio whose answers have no end mark
    bool m_hasClosingCode = false; // "@00" has come since the last command
    QByteArrayList m_unclosedQuestions; // those that this radio answers without it
    G2Bridge m_bridge;
};
