#pragma once

#include "gnss/drivers/g2base.h"
#include <QObject>

/// The outcome of a request. `Message` tells the surveyor why it failed, if the driver knows.
struct G2Result {
    int Request = 0;
    G2Verdict Verdict = G2Verdict::NoAnswer;
    QString Message;
};

/// A receiver as the rest of the program sees it: a driver on its own thread. All functions return at once, except the
/// destructor. Signals are emitted on the thread that created this object.
class G2Receiver : public QObject {
    Q_OBJECT
public:
    explicit G2Receiver(std::unique_ptr<G2Base> driver, QObject *parent = nullptr);
    ~G2Receiver() override; // cancels the running request and waits until the thread has ended

    using Operation = std::function<G2Verdict(G2Base &driver)>;
    /// Queues an operation for the driver's thread. Returns the number with which finished() reports the outcome.
    int Request(Operation operation);
    void Cancel(int request);

    G2Data GetDataSnapshot() const;
    G2DriverState State() const;

signals:
    void dataPublished(const G2Data &data); // for each new position, and when the solution is lost
    void stateChanged(const G2DriverState &state);
    void progressed(int request, const QString &text);
    void finished(const G2Result &result);
    void reported(const G2Report &report);
    void noted(const QString &line); // a line for the job's raw data file

private:
    class Worker;
    std::unique_ptr<Worker> m_worker;
};
