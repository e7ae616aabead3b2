#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// An answer of the SET, SRX and RTS families: ACK, NAK, or a list that begins with the name of its command.
class ListAnswer {
public:
    explicit ListAnswer(const Answer &answer);

    bool isAck() const { return m_text.startsWith('\x06'); }
    bool isNak() const { return m_text.startsWith('\x15'); }
    /// An ACK that ends the waiting command; one that comes before a requested measurement does not.
    bool acknowledges() const;
    bool startsWith(const char *name) const { return m_text.startsWith(name); }
    /// The list of this name, with at least so many fields, for the waiting command of the same name.
    bool answers(const char *name, int leastFields) const;

    int count() const;
    QString text(int field) const;
    double number(int field) const;
    std::optional<int> whole(int field) const;
    double packed(int field) const;
    /// The zenith angle stands in this field and the circle reading in the next; both or neither are read.
    Shot angles(int zenithField) const;
    /// The angles of the list without a name, which the bytes NUL and DC1 ask for and which may come unasked.
    Shot plainAngles() const;

    /// "Ea": distance and angles. With reportsUnit, its first field tells feet from metres.
    Verdict takeObservation(DriverState &state, bool reportsUnit) const;
    /// "Ee": angles and tilts.
    Verdict takeTilts(DriverState &state, double crossSense) const;
    /// "A": model, serial number and versions.
    Verdict takeInformation(DriverState &state) const;
    /// From "B", the command that writes the settings back with the prism constant at 0; empty when one is missing.
    QByteArray settingsWithoutConstant() const;

private:
    const Answer &m_answer;
    QByteArray m_text;
};

} // namespace t2
