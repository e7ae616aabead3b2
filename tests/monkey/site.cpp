#include "site.h"

#include "document/landxml.h"
#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "monkey.h"
#include "project/projectdesign.h"
#include "support/referenceroad.h"
#include "totalstation/plainfront.h"
#include "totalstation/ui/totalstationtools.h"

namespace {

enum Crew { GeoComStation, OtherStation, PlainRover, CommandedReceiver, CrewCount };

t2::ModelId stationModel(int seed)
{
    using namespace t2::model;
    constexpr t2::ModelId others[] = {Robotic, Srx, Robot5600, TpsGsi, R300, Rts350, Zoom80, FlexLine};
    return seed % CrewCount == OtherStation ? others[seed / CrewCount % std::size(others)] : TpsRobot;
}

} // namespace

Site::Site(Program &program, int seed)
    : m_program(program),
      m_seed(seed),
      m_station(program, stationModel(seed), makeFront(t2::GetModelName(stationModel(seed)).toLatin1())),
      m_rover(program, {.rate = 50})
{
}

void Site::addWork()
{
    const PntXYZ marks[] = {{1000, 2000, 100}, {1035, 2035, 100.25}, {1080, 2010, 102}, {1060, 1950, 99},
        {990, 1940, undefined}, {960, 1990, 98}};
    for (int number = 0; const PntXYZ &mark : marks)
        m_program.addPoint(QString::number(++number), m_station.inProject(mark), "KERB");
    m_program.addFigure({{"2", Straight}, {"3", Straight}, {"4", Straight}, {"6", Straight}, {"2", Straight}});

    CQuillmarkDoc &project = m_program.bench().project;
    QFile file(project.place().file("_office.xml"));
    const PntXYZ start{m_station.origin.x + 20, m_station.origin.y - 100, m_station.origin.z};
    if (!file.open(QIODevice::WriteOnly) || file.write(referenceRoad({}, start)) < 0 || !file.flush()
        || LandXML().Load(file.fileName(), project.design()) || project.design().SaveDesign())
        qFatal("The road does not come in.");
    emit project.designChanged();
}

bool Site::begin()
{
    const int crew = m_seed % CrewCount;
    if (crew >= PlainRover)
        m_station.origin = {614924.579, 5661002.867, 1308};
    constexpr ProjectKind trials[]
        = {ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings, ProjectKind::Plain, ProjectKind::Awkward};
    m_program.newProject("Site", trials[m_seed % 5]);
    addWork();
    if (crew < PlainRover) {
        m_station.connect();
        m_station.setUp();
        return true;
    }
    m_rover.useSystem();
    crew == CommandedReceiver ? offerCommandedReceiver() : m_rover.connectByTaps();
    return m_program.run();
}

// Prepares a receiver that is controlled by commands. The monkey connects it and answers the questions that follow.
void Site::offerCommandedReceiver()
{
    const auto &models = ReceiverModelTable();
    const ReceiverModelRecord &model = models[std::size_t(m_seed / CrewCount * 7) % models.size()];
    constexpr quint32 plainNmea = 0x400001, builtInNmea = 0x200002;
    if (model.ModelCode == plainNmea || model.ModelCode == builtInNmea)
        return;
    constexpr int baseMode = 16;
    const bool isBase = m_seed % 3 == 0 && (model.Modes & baseMode);
    const InstrumentKind kind = isBase ? InstrumentKind::GnssReference : InstrumentKind::GnssRover;
    std::fprintf(stderr, "%s %s\n", qPrintable(model.Maker), qPrintable(model.Name));
    m_receiver.emplace(model.ModelCode);
    G2 &gnss = m_rover.gnss();
    gnss.Clock.speedUpPauses(100);
    gnss.SetPlaces([main = m_receiver->portName(), data = m_receiver->dataPortName()](
                       int port) { return port == 2 ? data : main; },
        m_program.bench().folders.data, [] { return false; });
    gnss.Config.FillProfileCombo(kind);
    gnss.Config.SetModel(gnss.Config.Profile.GNSSModel = model.ModelCode);
    gnss.Config.Profile.Tolerance = 0;
    gnss.Config.NormaliseProfile(kind);
    gnss.Config.StoreCurrentProfile();
    m_station.tools().instruments().setKind(kind);
}

void Site::addEvents(Monkey &monkey)
{
    const auto movePrism
        = [this, &monkey] { m_station.sight(monkey.pick(360), 85 + monkey.pick(10), 5 + monkey.pick(100)); };
    const auto haveMishap = [this, &monkey] {
        const int mishap = monkey.pick(12);
        m_station.sim.setSilent(mishap == 0);
        if (mishap == 1)
            m_station.sim.restart();
        if (mishap == 2) {
            m_station.sim.pullLine();
            m_station.sim.plugIn();
            m_station.station().GetProfile().Devices.setAddress(1, m_station.sim.name());
        }
        if (!m_receiver)
            return;
        m_receiver->setCorruptsOutput(mishap == 0);
        if (mishap == 1)
            m_receiver->restart();
        if (mishap == 2)
            m_receiver->fail(1, SimulatedReceiver::Refuse);
    };
    if (m_receiver)
        monkey.beginWith({"tap Connect", "tap Connect"});
    monkey.addEvent({"the prism moves", movePrism});
    monkey.addEvent({"a mishap", haveMishap});
    monkey.addEvent({"time passes", [this] { m_station.tools().clock().skip(3000); }});
}
