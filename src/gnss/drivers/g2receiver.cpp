#include "gnss/drivers/g2receiver.h"

#include "link/instrumentthread.h"

namespace {

constexpr int idleMs = 60000;

void stopOutput(G2Base &driver)
{
    if (driver.IsConnected() && driver.State().Responding)
        driver.Shutdown(false);
}

} // namespace

/// Stores the data and state that the driver published last, and turns its reports into signals of the receiver.
class G2Receiver::Worker : public G2DriverHost {
public:
    Worker(G2Receiver &receiver, std::unique_ptr<G2Base> driver) : m_receiver(receiver), m_state(driver->State())
    {
        driver->SetHost(this);
        m_thread.setProgressListener(
            [&receiver](int request, const QString &text) { emit receiver.progressed(request, text); });
        m_thread.start(std::move(driver),
            {.idle = [](G2Base &idler) { idler.ProcessMessages(idleMs); },
                .interrupt = &G2Base::Interrupt,
                .shutDown = stopOutput});
    }

    int request(Operation operation)
    {
        const auto run = [this, operation](G2Base &driver) {
            m_message.clear(); // it may be left over from work between requests
            const G2Verdict verdict = operation(driver);
            stateChanged(driver.State());
            return G2Result{.Verdict = verdict, .Message = std::exchange(m_message, {})};
        };
        return m_thread.request(run, [this](int number, const std::optional<G2Result> &ran) {
            G2Result result = ran.value_or(G2Result{.Verdict = G2Verdict::Cancelled, .Message = {}});
            result.Request = number;
            emit m_receiver.finished(result);
        });
    }

    void cancel(int number) { m_thread.cancel(number); }

    G2Data data() const
    {
        const std::lock_guard lock(m_mutex);
        return m_data;
    }

    G2DriverState state() const
    {
        const std::lock_guard lock(m_mutex);
        return m_state;
    }

private:
    void published(const G2Data &data, bool isNewPosition) override
    {
        const std::lock_guard lock(m_mutex);
        m_data = data;
        if (isNewPosition)
            m_thread.tell([this, data] { emit m_receiver.dataPublished(data); });
    }

    void stateChanged(const G2DriverState &state) override
    {
        const std::lock_guard lock(m_mutex);
        m_state = state;
        m_thread.tell([this, state] { emit m_receiver.stateChanged(state); });
    }

    void failed(const QString &message) override
    {
        if (m_message.isEmpty())
            m_message = message;
    }

    void noted(const QString &line) override
    {
        m_thread.tell([this, line] { emit m_receiver.noted(line); });
    }

    void reported(const G2Report &report) override
    {
        m_thread.tell([this, report] { emit m_receiver.reported(report); });
    }

    void progressed(const QString &text) override { m_thread.progress(text); }
    bool isCancelled() override { return m_thread.isCancelled(); }

    G2Receiver &m_receiver;
    QString m_message; // used on the driver's thread only

    mutable std::mutex m_mutex; // protects the next two members
    G2Data m_data;
    G2DriverState m_state;

    InstrumentThread<G2Base> m_thread;
};

G2Receiver::G2Receiver(std::unique_ptr<G2Base> driver, QObject *parent)
    : QObject(parent),
      m_worker(std::make_unique<Worker>(*this, std::move(driver)))
{
}

G2Receiver::~G2Receiver() = default;

int G2Receiver::Request(Operation operation) { return m_worker->request(std::move(operation)); }
void G2Receiver::Cancel(int request) { m_worker->cancel(request); }
G2Data G2Receiver::GetDataSnapshot() const { return m_worker->data(); }
G2DriverState G2Receiver::State() const { return m_worker->state(); }
