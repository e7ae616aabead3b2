#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The Robotic protocol. Commands have a checksum and are acknowledged by "006" or refused by "021". Records begin with
/// "Q" and are told apart by their length. A remote-control unit, whose commands begin with STX, may carry the link or
/// have a port of its own.
class Robotic : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseRobotic(answer, state); }
    PartRole roleOf(const QByteArray &part, const DriverState &state) const override;
    bool isAnswered(const QByteArray &part) const override { return part != "\x03"; }
    QByteArray syncRequest(const ModelRecord &record) override;
    Outcome InitRadioLink(Driver &driver) override;

    Outcome turn(Driver &driver, double horizontal, double zenith, bool isPrecise) override;
    Outcome setCircle(Driver &driver, double angle) override;
    Outcome fineAdjust(Driver &driver) override;
    Outcome tryToLock(Driver &driver) override;
    Outcome planSearch(Driver &driver, SearchKind kind, SearchPlan &plan) override;
    Outcome joystick(Driver &driver, Direction direction, int speed) override;

private:
    Outcome startRemoteControl(Driver &driver);
    Outcome planRemoteSearch(Driver &driver, SearchPlan &plan);
    /// Returns `command`. Through the remote-control unit, where the instrument sends records by itself, commands that
    /// stop and restart this output are put around it.
    QByteArray withoutOutput(const QByteArray &command) const;

    Verdict ParseRobotic(const Answer &answer, DriverState &state);
    Verdict takeRecord(const Answer &answer, DriverState &state);
    Verdict takeSearchResult(const Answer &answer, DriverState &state) const;
    Verdict takeRemoteLock(const QByteArray &record, DriverState &state);
    Verdict takeRemoteAnswer(const Answer &answer, DriverState &state);
    Verdict takeRemoteSearch(const QByteArray &text, qint64 nowMs, DriverState &state);

    bool m_isRemote = false;
    bool m_isIndicatorOn = false;
    std::optional<qint64> m_searchSentMs;
    std::optional<qint64> m_remoteSearchMs;
};

} // namespace t2
