#pragma once

#include "link/workerthread.h"
#include <type_traits>

/// Runs a driver on its own thread. Only this thread uses the driver and its port. Requests run one after the other,
/// and between them the driver is idle. No function blocks, except for the destructor: it cancels the running request
/// and waits for the thread. Declare the object as the last member, so that it is destroyed before everything that the
/// driver calls.
template <class Driver> class InstrumentThread : public WorkerThread {
public:
    struct Steps {
        /// Handles incoming data and polls the instrument. Blocks for a while, but returns when it is interrupted.
        std::function<void(Driver &)> idle;
        /// Ends the driver's current or next wait. Called on the owner's thread.
        std::function<void(Driver &)> interrupt;
        /// Sends the last commands to the instrument, if any. After three seconds, isCancelled() tells the driver to
        /// stop.
        std::function<void(Driver &)> shutDown = {};
    };

    InstrumentThread() = default;
    ~InstrumentThread() { join(); }

    /// Call it only once. The driver may have received this object before, to call isCancelled() and tell().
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

    /// Runs `Result operation(Driver &)` on the driver's thread, and then `done(int request, std::optional<Result>)` on
    /// the owner's thread, after all callbacks that the operation passed to tell(). The result is nullopt if the
    /// request was cancelled before it began. Returns the number of the request, from 1.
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
