#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// GSI online: commands such as "GET/M/WI21", answered by one data word, by "?" or by an error such as "@E139".
class Gsi : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseGSI(answer, state); }
    PartRole roleOf(const QByteArray &part, const DriverState &state) const override;
    Outcome InitRadioModem(Driver &driver) override;
    Outcome turn(Driver &driver, double horizontal, double zenith, bool isPrecise) override;
    Outcome setCircle(Driver &driver, double angle) override;
    Outcome planSearch(Driver &driver, SearchKind kind, SearchPlan &plan) override;
    Outcome afterPrismFound(Driver &driver) override { return driver.SetATR(true); }

    enum ErrorNumber { Busy = 100, UnknownCommand = 127, NoDistance = 139, NotLevel = 158, OutOfPosition = 182 };

private:
    Verdict ParseGSI(const Answer &answer, DriverState &state);
    Verdict takeError(int number, const QByteArray &command, DriverState &state);
    void takeUnknownCommand(const QByteArray &command, ModelRecord &record);
    Verdict takeWord(const Answer &answer, int wantedIndex, DriverState &state) const;

    bool m_refusesPassword = false;
    // The instrument knows only the second of the two sets of guide-light commands.
    bool m_lacksFirstLightCommands = false;
    bool m_refusesToClearDistance = false;
};

/// The protocol of the older GSI instruments, which answer "p" and "u" with a line of data words.
class Gsi8 : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseGSI8(answer, state); }

private:
    static Verdict ParseGSI8(const Answer &answer, DriverState &state);
};

} // namespace t2
