#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The SET protocol, with short commands such as "Ea", answered by ACK, NAK or a list. The SRX and RTS families extend
/// it.
class Set : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseSET(answer, state); }
    QByteArray syncRequest(const ModelRecord &) override { return "A\r\n"; }
    Outcome finishConnecting(Driver &driver) override;
    Outcome setCircle(Driver &driver, double angle) override;

protected:
    static QByteArray circleCommand(double angle);

private:
    static Verdict ParseSET(const Answer &answer, DriverState &state);
};

/// The protocol of instruments that know only the bytes NUL (angles), DC1 (distance) and DC2 (stop).
class SetBasic : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseSETBasic(answer, state); }
    bool isAnswered(const QByteArray &part) const override { return part != "\x12"; }

private:
    static Verdict ParseSETBasic(const Answer &answer, DriverState &state);
};

} // namespace t2
