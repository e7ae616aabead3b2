#pragma once

#include <cstddef>
#include <functional>
#include <utility>

/// Returns whether work on this number of points or records takes so long that its progress is shown at once.
constexpr bool isLongWork(std::size_t items) { return items > 50'000; }

/// Receives the progress of work that can be cancelled, in per cent; 100 means that the work is complete. Returns false
/// to cancel the work.
using PercentCallback = std::function<bool(int percent)>;

/// The progress of long work. The functions that do the work report to this object, and the code that shows the
/// progress to the surveyor sets `tell`.
class Progress {
public:
    /// Receives the completed share: 0 when work begins, 1 when all of it is finished. Must not process events.
    std::function<void(double done)> tell;
    /// Returns whether the present work is expected to take long.
    bool isLong() const { return m_isLong; }

    /// A part of the work, which lasts as long as this object. A part inside another one covers `share` of what is left
    /// of the outer part.
    class Part {
    public:
        explicit Part(Progress &progress, double share = 1)
            : m_progress(progress),
              m_outerEnd(progress.m_end),
              m_isWhole(!std::exchange(progress.m_isWorking, true))
        {
            progress.m_end = progress.m_begin + share * (progress.m_end - progress.m_begin);
            reach(0);
        }
        ~Part()
        {
            m_progress.m_begin = m_isWhole ? 0 : m_progress.m_end;
            m_progress.m_end = m_outerEnd;
            if (!m_isWhole)
                return;
            m_progress.report(1);
            m_progress.m_isWorking = m_progress.m_isLong = false;
        }
        Part(const Part &) = delete;
        Part &operator=(const Part &) = delete;

        void expect(std::size_t items)
        {
            m_progress.m_isLong |= isLongWork(items);
            reach(0);
        }
        void reach(double share)
        {
            m_progress.report(m_progress.m_begin + share * (m_progress.m_end - m_progress.m_begin));
        }
        /// For loops: reports only every 1024th step.
        void step(std::size_t step, std::size_t steps)
        {
            constexpr std::size_t stepsBetweenReports = 1024;
            if (step % stepsBetweenReports == 0)
                reach(double(step) / double(steps));
        }

    private:
        Progress &m_progress;
        double m_outerEnd;
        bool m_isWhole;
    };

private:
    void report(double done) const
    {
        if (tell)
            tell(done);
    }

    double m_begin = 0, m_end = 1;
    bool m_isWorking = false;
    bool m_isLong = false;
};
