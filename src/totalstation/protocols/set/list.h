#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// An answer of the SET, SRX and RTS families: ACK, NAK, or a list that begins with the name of its command.
class ListAnswer {
public:
    explicit ListAnswer(const Answer &answer);

    bool isAck() const { return m_text.startsWith('\x06'); }
    bool isNak() const { return m_text.startsWith('\x15'); }
    /// Returns whether this is an ACK that ends the waiting command. An ACK that comes before a requested measurement
    /// does not.
    bool acknowledges() const;
    bool startsWith(const char *name) const { return m_text.startsWith(name); }
    /// Returns whether this is the list `name`, with at least `minFields` fields, and the waiting command has the
    /// same name.
    bool answers(const char *name, int minFields) const;

    int count() const;
    QString text(int field) const;
    double number(int field) const;
    std::optional<int> whole(int field) const;
    double packed(int field) const;
    /// Reads the zenith angle from `zenithField` and the circle reading from the next field. If one cannot be read,
    /// both are undefined.
    Shot angles(int zenithField) const;
    /// Reads the angles of a list without a name. The bytes NUL and DC1 request such a list, and it may also come
    /// unrequested.
    Shot plainAngles() const;

    /// Handles the answer to "Ea": distance and angles. With `reportsUnit`, its first field tells feet from metres.
    Verdict takeObservation(DriverState &state, bool reportsUnit) const;
    /// Handles the answer to "Ee": angles and tilts. `crossSense` is the sign to apply to the cross tilt, 1 or -1.
    Verdict takeTilts(DriverState &state, double crossSense) const;
    /// Handles the answer to "A": model, serial number and versions.
    Verdict takeInformation(DriverState &state) const;
    /// Returns the command that writes the settings in this answer to "B" back, with a prism constant of 0; empty if
    /// one is missing.
    QByteArray settingsWithoutConstant() const;

private:
    const Answer &m_answer;
    QByteArray m_text;
};

} // namespace t2
