#pragma once

#include <QtGlobal>
#include <memory>

/// The time that a driver waits by. Copies share one clock, so a test that keeps a copy can hurry its driver, from any
/// thread and at any moment.
class InstrumentClock {
public:
    InstrumentClock();

    qint64 nowMs() const;

    /// All time passes so many times faster from now on. Time-outs shrink too, which a busy machine may not survive.
    void speedUp(double factor);
    /// Pauses pass so many times faster, while time-outs keep their length.
    void speedUpPauses(double factor);
    /// Jumps ahead, as if the time had passed.
    void skip(qint64 milliseconds);

private:
    friend class Deadline;
    struct State;
    std::shared_ptr<State> m_state;
};

/// The end of a wait: `while (!deadline.hasExpired()) port.TakeMessage(deadline.nextWaitMs());`
class Deadline {
public:
    /// For a wait that should end early, such as that for an answer.
    static Deadline timeout(const InstrumentClock &clock, qint64 milliseconds);
    /// For time that is only let pass.
    static Deadline pause(const InstrumentClock &clock, qint64 milliseconds);

    bool hasExpired() const;
    /// Real milliseconds to block before asking again: never past the end, and short enough to notice a hurried clock.
    int nextWaitMs() const;

private:
    Deadline(InstrumentClock clock, qint64 milliseconds);

    InstrumentClock m_clock;
    qint64 m_endMs;
};
