#pragma once

#include "gnss/drivers/g2base.h"
#include <QObject>

/// How a request ended. The message says why, in the surveyor's words, where the driver knows.
struct G2Result {
    int Request = 0;
    G2Verdict Verdict = G2Verdict::NoAnswer;
    QString Message;
};

/// The connected receiver as the rest of the program sees it: a driver on its own thread. Everything here returns at
/// once, and its signals come on the thread that made it.
class G2Receiver : public QObject {
    Q_OBJECT
public:
    explicit G2Receiver(std::unique_ptr<G2Base> driver, QObject *parent = nullptr);
    ~G2Receiver() override; // cancels what runs, waits for the thread, then destroys the driver

    using Operation = std::function<G2Verdict(G2Base &driver)>;
    /// Has the operation run on the driver's thread, after those asked for before; finished() tells its number.
    int Request(Operation operation);
    void Cancel(int request);

    G2Data GetDataSnapshot() const;
    G2DriverState State() const;

signals:
    void dataPublished(const G2Data &data); // once for each new position
    void stateChanged(const G2DriverState &state);
    void progressed(int request, const QString &text);
    void finished(const G2Result &result);
    void reported(const G2Report &report);
    void noted(const QString &line); // belongs into the job's raw data file

private:
    class Worker;
    std::unique_ptr<Worker> m_worker;
};
