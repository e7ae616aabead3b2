#include "gnss/drivers/g2receiver.h"

#include <QElapsedTimer>
#include <QPointer>
#include <QThread>
#include <deque>
#include <mutex>

namespace {

// Half a minute at 20 Hz: a window that is busy longer gets the newest.
constexpr size_t mostUnreadPositions = 600;
constexpr int idleMs = 60000;
constexpr int longestFarewellMs = 3000;

/// What the driver's thread has to tell, in a mailbox that a signal announces.
struct News {
    std::deque<G2Data> positions;
    std::vector<G2DriverState> states;
    std::vector<std::pair<int, QString>> progress;
    std::vector<G2Result> results;
    QStringList notes;
};

} // namespace

class G2Receiver::Worker : public G2DriverHost {
public:
    Worker(G2Receiver &receiver, std::unique_ptr<G2Base> driver) : m_receiver(receiver), m_driver(std::move(driver))
    {
        m_state = m_driver->State();
        m_driver->SetHost(this);
        m_thread.reset(QThread::create([this] { work(); }));
        m_thread->start();
    }

    ~Worker() override
    {
        {
            const std::lock_guard lock(m_mutex);
            m_isStopping = true;
            m_driver->Interrupt();
        }
        m_thread->wait();
    }

    int request(Operation operation)
    {
        const std::lock_guard lock(m_mutex);
        m_waiting.push_back({++m_lastNumber, std::move(operation)});
        m_driver->Interrupt();
        return m_lastNumber;
    }

    void cancel(int number)
    {
        const std::lock_guard lock(m_mutex);
        if (number == m_running)
            m_isCancelled = true;
        for (Waiting &request : m_waiting)
            if (request.number == number)
                request.operation = nullptr;
        m_driver->Interrupt();
    }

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

    News takeNews()
    {
        const std::lock_guard lock(m_mutex);
        m_isAnnounced = false;
        return std::exchange(m_news, {});
    }

private:
    struct Waiting {
        int number = 0;
        Operation operation; // none: cancelled before it began
    };

    void work()
    {
        for (;;) {
            Waiting request;
            {
                const std::lock_guard lock(m_mutex);
                if (m_isStopping)
                    break;
                if (!m_waiting.empty()) {
                    request = std::move(m_waiting.front());
                    m_waiting.pop_front();
                    m_running = request.number;
                    m_isCancelled = !request.operation;
                }
            }
            if (request.number)
                run(request);
            else
                m_driver->Attend(idleMs);
        }
        if (m_driver->IsConnected() && m_driver->State().Responding) {
            {
                const std::lock_guard lock(m_mutex);
                m_isCancelled = false;
                m_farewell.start();
            }
            m_driver->Shutdown(false);
        }
        // The port belongs to this thread, so the driver ends here, when nothing of it runs any more.
        std::unique_ptr<G2Base> driver;
        const std::lock_guard lock(m_mutex);
        driver = std::move(m_driver);
    }

    void run(Waiting &request)
    {
        const G2Verdict verdict = request.operation ? request.operation(*m_driver) : G2Verdict::Cancelled;
        const std::lock_guard lock(m_mutex);
        m_state = m_driver->State();
        m_news.states.push_back(m_state);
        m_news.results.push_back({request.number, verdict, std::exchange(m_message, {})});
        m_running = 0;
        m_isCancelled = false;
        announce();
    }

    void announce() // with the mutex held
    {
        if (!m_isAnnounced && !m_isStopping)
            QMetaObject::invokeMethod(
                &m_receiver, [&receiver = m_receiver] { receiver.deliver(); }, Qt::QueuedConnection);
        m_isAnnounced = true;
    }

    void published(const G2Data &data, bool isNewPosition) override
    {
        const std::lock_guard lock(m_mutex);
        m_data = data;
        if (!isNewPosition)
            return;
        m_news.positions.push_back(data);
        if (m_news.positions.size() > mostUnreadPositions)
            m_news.positions.pop_front();
        announce();
    }

    void stateChanged(const G2DriverState &state) override
    {
        const std::lock_guard lock(m_mutex);
        m_state = state;
        m_news.states.push_back(state);
        announce();
    }

    void progressed(const QString &text) override
    {
        const std::lock_guard lock(m_mutex);
        m_news.progress.emplace_back(m_running, text);
        announce();
    }

    void failed(const QString &message) override
    {
        const std::lock_guard lock(m_mutex);
        if (m_message.isEmpty())
            m_message = message;
    }

    void noted(const QString &line) override
    {
        const std::lock_guard lock(m_mutex);
        m_news.notes += line;
        announce();
    }

    bool isCancelled() override
    {
        const std::lock_guard lock(m_mutex);
        if (m_farewell.isValid())
            return m_farewell.hasExpired(longestFarewellMs);
        return m_isCancelled || m_isStopping;
    }

    G2Receiver &m_receiver;
    std::unique_ptr<G2Base> m_driver;
    std::unique_ptr<QThread> m_thread;

    mutable std::mutex m_mutex; // for all below
    std::deque<Waiting> m_waiting;
    int m_lastNumber = 0;
    int m_running = 0;
    bool m_isCancelled = false;
    bool m_isStopping = false;
    QElapsedTimer m_farewell; // since the receiver was asked to stop its output
    QString m_message;
    G2Data m_data;
    G2DriverState m_state;
    News m_news;
    bool m_isAnnounced = false;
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

void G2Receiver::deliver()
{
    const News news = m_worker->takeNews();
    // A listener may disconnect the receiver, and with it end this object.
    const QPointer<G2Receiver> self(this);
    const auto tell = [&self](const auto &list, const auto &emitOne) {
        for (const auto &item : list)
            if (self)
                emitOne(item);
    };
    tell(news.progress, [this](const auto &progress) { emit progressed(progress.first, progress.second); });
    tell(news.states, [this](const G2DriverState &state) { emit stateChanged(state); });
    tell(news.positions, [this](const G2Data &data) { emit dataPublished(data); });
    tell(news.notes, [this](const QString &line) { emit noted(line); });
    tell(news.results, [this](const G2Result &result) { emit finished(result); });
}
