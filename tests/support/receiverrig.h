#pragma once

#include "gnss/driverfactory.h"
#include "gnss/simulatedreceiver.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

/// A driver on the test's own thread, connected to a simulated receiver. Pauses take no time, and a time-out ends as
/// soon as the receiver is known to stay silent, so nothing depends on the load of the machine.
class ReceiverRig : public G2DriverHost {
public:
    explicit ReceiverRig(
        quint32 model, InstrumentKind role = InstrumentKind::GnssRover, SimulatedLine::Kind line = SimulatedLine::Tcp)
        : receiver(model, line, 50)
    {
        const ReceiverModelRecord *record = findReceiverModel(model);
        setup.Model = record ? *record : ReceiverModelRecord();
        setup.Model.ModelCode = setup.Profile.GNSSModel = model;
        setup.InstrumentType = setup.Profile.GNSSMode = role;
        setup.SkipModemSetting = false;
        setup.Profile.CorrectionMode = LinkDevice;
        setup.Profile.CorrectionPort.Port = 1;
        setup.Profile.InternetDataPort = 2;
        setup.PortNames = [this](int port) { return port == 2 ? receiver.dataPortName() : receiver.portName(); };
        setup.TraceFile = m_folder.filePath("trace.txt");
        setup.Clock.speedUpPauses(1e6);
        setup.Antenna = G2Antenna();
        setup.Antenna->PhaseCentreL1 = 113.5;
        setup.Antenna->AddOffset("Bottom", 0, 0);
        setup.Antenna->AddOffset("Rim", -60.6, 89);
        setup.Profile.Antenna.AntHeight = 2;
    }
    ~ReceiverRig() override { receiver.setSilenceListener({}); }

    /// Returns the driver. The first call creates it from the current `setup`.
    G2Base &driver()
    {
        if (!m_driver) {
            m_driver = G2DriverFactory().CreateDriver(setup);
            m_driver->SetHost(this);
            receiver.setSilenceListener([this] {
                m_isSilent = true;
                m_driver->Interrupt();
            });
        }
        return *m_driver;
    }
    G2Verdict connect() { return driver().ConnectReceiver(); }
    /// Destroys the driver. The next one starts without its state, but the receiver keeps its own.
    void destroyDriver()
    {
        m_driver->Shutdown(false);
        receiver.setSilenceListener({});
        m_driver.reset();
    }

    /// Returns the request to start a base on the mark of the simulated world.
    G2LinkRequest baseRequest() const
    {
        const WorldPlace mark = receiver.world().mark;
        return {G2LinkTask::Reference, {}, mark.latitude, mark.longitude, mark.height, 17};
    }

    /// Processes messages until the condition holds. Returns false if it does not hold in time.
    bool processUntil(const std::function<bool()> &condition, int milliseconds = 15000)
    {
        const QDeadlineTimer deadline(milliseconds);
        // Only the first few epochs are requested early. Otherwise a slow driver would fall further and further behind.
        int hastened = 0;
        for (QDeadlineTimer next(0); !condition() && !deadline.hasExpired();) {
            if (hastened < 4 && next.hasExpired()) {
                receiver.sendEpochNow();
                next = QDeadlineTimer(++hastened, Qt::PreciseTimer);
            }
            driver().ProcessMessages(hastened < 4 ? hastened : 20);
        }
        return condition();
    }
    /// Returns the next position with one of these solutions that the receiver measures from now on, or nullopt after a
    /// time-out.
    std::optional<G2Data> nextPosition(int solutions = ~(SOLUTION_NONE | SOLUTION_UNAVAILABLE))
    {
        const QDateTime now = receiver.world().utc;
        const size_t known = positions.size();
        const auto isThere = [&] {
            return positions.size() > known && positions.back().Position.Time > now
                && positions.back().Position.SolutionType & solutions;
        };
        return processUntil(isThere) ? std::optional(positions.back()) : std::nullopt;
    }
    /// Succeeds if the next position with one of these solutions lies on the mark of the simulated world.
    testing::AssertionResult measuresMark(
        int solutions = ~(SOLUTION_NONE | SOLUTION_UNAVAILABLE), double metres = 0.001)
    {
        const std::optional<G2Data> measured = nextPosition(solutions);
        if (!measured)
            return testing::AssertionFailure() << "no position came";
        const G2DataPosGeod &place = measured->Position.Geodetic;
        const double misfit = receiver.world().mark.metresTo({place.Latitude, place.Longitude, place.Height});
        return misfit <= metres ? testing::AssertionSuccess() : testing::AssertionFailure() << misfit << " m off";
    }
    int timesSent(const QByteArray &text) const
    {
        const QByteArrayList all = receiver.commands();
        return int(std::count_if(all.begin(), all.end(), [&](const QByteArray &each) { return each.contains(text); }));
    }

    SimulatedReceiver receiver;
    G2Setup setup;
    std::function<bool()> cancels; // returns true when the surveyor cancels
    G2Data data; // published last
    std::vector<G2Data> positions;
    QStringList messages; // all texts that the surveyor could read
    QStringList failures;

private:
    void published(const G2Data &published, bool isNewPosition) override
    {
        data = published;
        if (isNewPosition)
            positions.push_back(published);
    }
    void stateChanged(const G2DriverState &) override { }
    void progressed(const QString &text) override { messages << text; }
    void failed(const QString &message) override { messages << message, failures << message; }
    void noted(const QString &line) override { messages << line; }
    void reported(const G2Report &report) override
    {
        if (const auto *notice = std::get_if<G2Notice>(&report))
            messages << notice->text;
    }
    /// The driver calls this during every wait. If the receiver stays silent, the clock skips the longest time-out.
    bool isCancelled() override
    {
        constexpr int maxTimeoutMs = 200'000;
        if (m_isSilent.exchange(false))
            setup.Clock.skip(maxTimeoutMs);
        return cancels && cancels();
    }

    QTemporaryDir m_folder;
    std::atomic<bool> m_isSilent = false;
    std::unique_ptr<G2Base> m_driver;
};
