#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The Non-Robotic protocol. Commands have a checksum and are acknowledged by "006". "C067" requests a record, which
/// the program acknowledges in turn.
class NonRobotic : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseNonRobotic(answer, state); }
    Outcome turn(Driver &driver, double horizontal, double zenith, bool isPrecise) override;
    Outcome setCircle(Driver &driver, double angle) override;

private:
    static Verdict ParseNonRobotic(const Answer &answer, DriverState &state);
};

/// Like NonRobotic, but commands end with a line break, and records are not acknowledged.
class Nts : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseNTS(answer, state); }
    Outcome setCircle(Driver &driver, double angle) override;

private:
    Verdict ParseNTS(const Answer &answer, DriverState &state);

    enum class Information { NotAsked, Model, Serial } m_nextInformation = Information::NotAsked;
};

} // namespace t2
