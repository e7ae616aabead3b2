#pragma once

#include <QtGlobal>
#include <memory>

/// The clock that drivers use for their waits. All copies share one clock, so a test that keeps a copy can speed up a
/// driver at any moment. Thread-safe.
class InstrumentClock {
public:
    InstrumentClock();

    qint64 nowMs() const;

    /// Makes all time pass faster by `factor` from now on. This also shortens time-outs, which may then expire too
    /// early on a busy machine.
    void speedUp(double factor);
    /// Makes pauses shorter by `factor`, while time-outs keep their length.
    void speedUpPauses(double factor);
    /// Moves the clock forward, as if the time had passed.
    void skip(qint64 milliseconds);

private:
    friend class Deadline;
    struct State;
    std::shared_ptr<State> m_state;
};

/// The time at which a wait ends, for loops such as
///     while (!deadline.hasExpired()) port.TakeMessage(deadline.nextWaitMs());
class Deadline {
public:
    /// A deadline for a wait that normally ends earlier, such as one for an answer.
    static Deadline timeout(const InstrumentClock &clock, qint64 milliseconds);
    /// A deadline for a plain delay, which no answer ends early.
    static Deadline pause(const InstrumentClock &clock, qint64 milliseconds);

    bool hasExpired() const;
    /// Returns for how many real milliseconds to block before checking again: not beyond the deadline, and short enough
    /// to notice when the clock is sped up.
    int nextWaitMs() const;

private:
    Deadline(InstrumentClock clock, qint64 milliseconds);

    InstrumentClock m_clock;
    qint64 m_endMs;
};
