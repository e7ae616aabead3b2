#pragma once

#include "totalstation/geocomfront.h"
#include "totalstation/simulatedstation.h"
#include "totalstation/t2.h"
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTimer>

/// A driver on port 1, connected to a simulated total station. Pauses are shortened; a time-out takes its full time,
/// unless the test skips the clock.
struct StationRig {
    static constexpr int delayMs = 60000;

    StationRig(
        t2::ModelId model, std::unique_ptr<StationFront> front, SimulatedStation::Line line = SimulatedStation::Tcp)
        : sim(std::move(front), line, t2::findModel(model)->baud),
          station(
              {.clock = clock, .portNames = [this](int) { return sim.name(); }, .tracePath = {}, .isTraceWanted = {}})
    {
        // Without random errors, because drivers are checked to the last digit.
        sim.change([](StationWorld &world) { world.measureExactly(); });
        clock.speedUpPauses(25);
        station.SelectModel(model, true);
        station.GetProfile().Ports[0].Port = 1;
        QObject::connect(&station, &T2::notice, [this](const QString &, const QString &text) { notices += text; });
    }
    explicit StationRig(t2::ModelId model = t2::model::TpsRobot, GeoComFront::Build build = {})
        : StationRig(model, geoCom(model, std::move(build)))
    {
    }

    static std::unique_ptr<StationFront> geoCom(t2::ModelId model, GeoComFront::Build build = {})
    {
        build.isRobot = t2::isGeoComRobot(model);
        return std::make_unique<GeoComFront>(std::move(build));
    }

    /// A request in progress.
    struct Pending {
        int request = 0;
        std::shared_ptr<std::optional<T2Result>> result = std::make_shared<std::optional<T2Result>>();
    };
    template <class Request, class... Arguments> Pending begin(Request request, Arguments... arguments)
    {
        Pending pending;
        pending.request
            = (station.*request)(arguments..., [result = pending.result](const T2Result &got) { *result = got; });
        return pending;
    }
    T2Result wait(const Pending &pending)
    {
        if (!waitUntil([&] { return pending.result->has_value(); }))
            qFatal("The total station's request never ended");
        return **pending.result;
    }
    /// Makes a request and waits for its end, as in run(&T2::SetLockMode, true).
    template <class Request, class... Arguments> T2Result run(Request request, Arguments... arguments)
    {
        return wait(begin(request, arguments...));
    }
    T2Result connect() { return run(&T2::Connect); }
    T2Result measure() { return run(&T2::Measure, t2::MeasureKind::AnglesAndDistance); }

    template <class Condition> static bool waitUntil(Condition condition)
    {
        const QDeadlineTimer end(delayMs);
        QTimer tick; // wakes the loop for conditions that no event announces
        tick.start(5);
        for (; !end.hasExpired(); QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents))
            if (condition())
                return true;
        return false;
    }

    /// Selects a target for the foresight: the first one with this name that suits the model.
    void useTarget(const QString &name)
    {
        for (int index = 0; const CTarget &target : station.targets().all()) {
            if (target.GetName() == name && target.suits(station.GetGeoComFamily()))
                return station.SetCurrentTarget(T2::Foresight, index);
            ++index;
        }
        qFatal("There is no target %s", qPrintable(name));
    }
    void sightPrism(double circle, double zenith, double slope, double constantMm = StationWorld::roundPrismMm)
    {
        sim.change([&](StationWorld &world) { world.sightPrism(circle, zenith, slope, constantMm); });
    }

    InstrumentClock clock;
    SimulatedStation sim;
    T2 station;
    QStringList notices;
};
