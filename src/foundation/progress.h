#pragma once

#include <cstddef>
#include <functional>
#include <utility>

/// Work on so many points or records takes long enough for the surveyor to be told at once, not when it has gone on for
/// a while.
constexpr bool isLongWork(std::size_t items) { return items > 50'000; }

/// How far long work is, for whoever shows that to the surveyor. The work need not know who.
class Progress {
public:
    /// Hears the share that is done: 0 as soon as anything begins, 1 when all is over. It must not run events.
    std::function<void(double done)> tell;
    /// What is going on has been expected to take long.
    bool isLong() const { return m_isLong; }

    /// A piece of work for as long as it lives. One within another moves on by its share of what is left there.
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
        /// For loops: tells it at every few hundredth step only.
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
