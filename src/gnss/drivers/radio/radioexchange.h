#pragma once

#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/radio/radioreplies.h"

/// Reads or writes the settings of a radio, once. A sequence ends at its first failure. Settings that were changed for
/// a test are always restored.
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
    /// Sends a command that restores a setting, even after a cancel.
    G2Verdict restoreSetting(const QByteArray &command);
    /// Returns the first of these powers that the radio accepts; nullopt if there is none. Leaves the radio at that
    /// power.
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
    QByteArray m_chunk; // answer received so far, from a radio without end marks
    bool m_hasClosingCode = false; // "@00" has arrived since the last value
    QByteArrayList m_unclosedQuestions; // queries that this radio answers without "@00"
    G2Bridge m_bridge;
};
