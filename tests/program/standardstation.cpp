#include "standardstation.h"

#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "support/stationrig.h"
#include "survey/setup/ui/setupmanager.h"
#include "totalstation/ui/totalstationtools.h"

StandardStation::StandardStation(Program &program, t2::ModelId model, std::unique_ptr<StationFront> front)
    : sim(front ? std::move(front) : StationRig::geoCom(model)),
      m_program(program)
{
    tools().clock().speedUpPauses(25);
    station().SelectModel(model, true);
    EXPECT_TRUE(station().GetProfile().Devices.setAddress(1, sim.name()));
    station().GetProfile().Ports[0].Port = 1;
    station().SelectForModel();
    station().profiles().StoreWorkingProfile();
    setTargetHeight(2);
}

TotalStationTools &StandardStation::tools() const { return m_program.bench().subjects.get<TotalStationTools>(); }

CSetupManager &StandardStation::manager() const { return m_program.bench().subjects.get<CSetupManager>(); }

T2 &StandardStation::station() const { return tools().station(); }

void StandardStation::connect()
{
    tools().instruments().setKind(InstrumentKind::TotalStation);
    if (!station().IsConnected()) {
        const T2Result result = tools().wait({}, [this](T2::Done done) { return station().Connect(done); });
        ASSERT_TRUE(result.isGood()) << result.message.toStdString();
    }
    tools().instruments().noteConnected();
}

void StandardStation::setUp()
{
    Workbench &bench = m_program.bench();
    if (!bench.points.PointExists("1"))
        m_program.addPoint("1", inProject({1000, 2000, 100}));
    bench.project.nextPointId().SetNextPointIdText({});
    SetupRecord setup{.orientation = COrientate(&bench.points), .isByAzimuth = true};
    setup.orientation.SetOccupiedPoint("1");
    setup.orientation.backsightAzimuth = 45;
    setup.orientation.backsightShot = {0, 90};
    setup.orientation.instrumentHeight = bench.units.fromMetres(1.5);
    ASSERT_TRUE(manager().CommitSetup(setup));
}

void StandardStation::setTargetHeight(double metres)
{
    for (const T2::Sight sight : {T2::Foresight, T2::Backsight})
        station().GetCurrentTarget(sight)->SetHeight(metres);
    station().ApplyTargetEDMMode();
}

void StandardStation::measureExactly()
{
    sim.change([](StationWorld &world) { world.measureExactly(); });
}

void StandardStation::sight(double circle, double zenith, double slopeMetres)
{
    sim.change([&](StationWorld &world) { world.sightPrism(circle, zenith, slopeMetres); });
}

void StandardStation::aimAt(const PntXYZ &place, int face)
{
    const JobState &job = m_program.bench().job;
    const auto metres = [&](double length) { return job.units.toMetres(length); };
    const double scale = job.scale.cogoCalc_getScaleFactor();
    const StationWorld::Place prism{1000 + (metres(place.x) - origin.x) / scale,
        2000 + (metres(place.y) - origin.y) / scale, 100 + metres(place.z) - origin.z + station().GetTargetHeight()};
    sim.change([&](StationWorld &world) {
        world.prisms = {{prism}};
        world.aimAt(prism, face);
    });
}

PntXYZ StandardStation::inProject(const PntXYZ &metres) const
{
    const JobState &job = m_program.bench().job;
    const auto length = [&](double value) { return job.units.fromMetres(value); };
    const double scale = job.scale.cogoCalc_getScaleFactor();
    return {length(origin.x + (metres.x - 1000) * scale), length(origin.y + (metres.y - 2000) * scale),
        length(origin.z + metres.z - 100)};
}
