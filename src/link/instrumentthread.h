#pragma once

#include "link/workerthread.h"
#include <type_traits>

/// A driver on its own thread, which alone touches it and its port. Requests run one after the other; between them
/// the driver idles. Nothing here blocks, except that the destructor cancels what runs and waits for the thread.
/// Declare it as the last member, so that it ends before all that the driver calls.
template <class Driver> class InstrumentThread : public WorkerThread {
public:
    struct Steps {
        /// Takes what arrives and polls. It blocks for a while, and returns when interrupted.
        std::function<void(Driver &)> idle;
        /// Ends the driver's present or next wait. It is called on the owner's thread.
        std::function<void(Driver &)> interrupt;
        /// The last words to the instrument, if any; they count as cancelled after three seconds.
        std::function<void(Driver &)> shutDown = {};
    };

    InstrumentThread() = default;
    ~InstrumentThread() { join(); }

    /// Once. The driver may have been handed this object before, to ask isCancelled() and to tell() its news.
    void start(std::unique_ptr<Driver> driver, Steps steps)
    {
        m_driver = std::move(driver);
        m_steps = std::move(steps);
        WorkerThread::start({.idle = [this] { m_steps.idle(*m_driver); },
            .interrupt = [this] { m_steps.interrupt(*m_driver); },
            .shutDown =
                [this] {
                    if (m_steps.shutDown)
                        m_steps.shutDown(*m_driver);
                },
            .destroyDriver = [this] { m_driver.reset(); }});
    }

    /// Runs `Result operation(Driver &)` on the driver's thread, then `done(int request, std::optional<Result>)` on the
    /// owner's, after all news that the operation told. There is no result when the request was cancelled before it
    /// began. Returns the number of the request, from 1.
    template <class Operation, class Done> int request(Operation operation, Done done)
    {
        return enqueue([this, operation, done](int number, bool isCancelled) mutable -> Callback {
            std::optional<std::invoke_result_t<Operation &, Driver &>> result;
            if (!isCancelled)
                result = operation(*m_driver);
            return [done = std::move(done), number, result = std::move(result)] { done(number, result); };
        });
    }

private:
    std::unique_ptr<Driver> m_driver;
    Steps m_steps;
};
