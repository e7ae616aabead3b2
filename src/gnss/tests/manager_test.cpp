#include "coordsys/projectconverter.h"
#include "foundation/text.h"
#include "gnss/drivers/nmea/g2nmea.h"
#include "gnss/measure/gnssmeasure.h"
#include "gnss/viewmodels/gnssmenus.h"
#include "gnss/viewmodels/inforows.h"
#include "gnss/viewmodels/linkpage.h"
#include "gnss/viewmodels/profilepages.h"
#include "gnss/viewmodels/satelliteview.h"
#include "instrument/readingrecords.h"
#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"
#include "job/replay/projectpositionconverter.h"
#include "nmeasource.h"
#include "simulatedport.h"
#include "text_coordsys.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>
#include <thread>

namespace {

struct Answers : JobQuestions {
    bool confirmAction(const QString &, const QString &, JobQuestions::Answers) override { return true; }
    void tell(const QString &, const QString &text) override { ADD_FAILURE() << qPrintable(text); }
};

/// An open project in its own folder, in the grid zone of the simulated receiver.
struct Project : GnssHost {
    Project()
    {
        EXPECT_TRUE(dictionary.openFolder(folder.path()));
        const auto opened = ProjectConverter::open(dictionary, {"UTM83-11", CLoadStr(text::NoGeoidModel), {}});
        if (const auto *system = std::get_if<std::shared_ptr<const ProjectConverter>>(&opened))
            converter = *system;
        else
            ADD_FAILURE() << qPrintable(std::get<Failure>(opened).text);
        auto table = std::make_unique<CgPointsQM>();
        EXPECT_FALSE(table->OpenPointTable(folder.filePath("p.dbf")));
        EXPECT_FALSE(table->LoadPoints());
        points.Attach(std::move(table), folder.path() + '/');
        EXPECT_FALSE(points.raw().OpenFile(folder.filePath("p.raw")));
        job.coordinateSystem = "UTM83-11";
        job.geoid = CLoadStr(text::NoGeoidModel);
        job.scale.cogoCalc_setScaleFactor(1.0005);
        job.scale.dcalc_applyScaleFactor(true);
        nextId.SetNextPointIdText("1");
    }

    bool ApplyProjectSystem() override { return converter != nullptr; }
    std::shared_ptr<const ProjectConverter> Converter() const override { return converter; }
    const LocalTransformation &Localization() const override { return localization; }
    const CSurveyUtility &Units() const override { return job.units; }
    const CogoScale &Scale() const override { return job.scale; }
    QString GetNextPointId() const override { return nextId.GetNextPointIdString(); }
    QString GetTopoDescription() const override { return "TREE"; }
    void WriteLine(const QString &note) override { points.raw().WriteLine(note); }
    void SaveSettings() override { ++saves; }
    void PlaySoundEvent(int) override { ++sounds; }

    void store(const Reading &reading)
    {
        Pnt point(reading.place);
        point.name = GetNextPointId();
        RawRecords records = points.raw().records();
        writeReading(records, job, point, reading);
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::typed(), .position = positionOf(reading, job.units)}, records));
        nextId.SetNextPointIdText(point.name);
    }

    QByteArray raw() const
    {
        QFile file(folder.filePath("p.raw"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    QTemporaryDir folder;
    geodesy::Dictionary dictionary;
    std::shared_ptr<const ProjectConverter> converter;
    LocalTransformation localization;
    JobState job;
    Answers answers;
    CSvPnts points{job, answers};
    NextPointId nextId{points};
    int saves = 0;
    int sounds = 0;
};

struct Manager : testing::Test {
    explicit Manager(NmeaSource::Settings settings = {.rate = 20})
        : source(settings),
          port(
              SimulatedPort::Pty, [this] { return nextSentences(); }, settings.rate)
    {
        gnss.Config.AddProfile("Rover", InstrumentKind::GnssRover);
        gnss.Config.Profile.Antenna.AntHeight = 2;
        gnss.Config.Profile.Antenna.AntModel = 100;
        gnss.SetPlaces([this](int) { return port.name(); }, project.folder.path(), [] { return false; });
        QObject::connect(&gnss, &G2::notified, [this](const QString &, const QString &text) { notices += text; });
    }
    void connectReceiver()
    {
        QSignalSpy connected(&gnss, &G2::connected);
        ASSERT_TRUE(gnss.Connect());
        ASSERT_TRUE(connected.wait(10000));
        ASSERT_TRUE(connected[0][0].toBool());
    }
    QByteArray nextSentences() // called on the port's thread
    {
        if (isCarriedOn.exchange(false))
            source.moveTo(51.0900, -115.3590); // 111 m to the north
        QByteArray sentences = source.next().sentences;
        for (const char *withCourse : {"$GNRMC", "$GNVTG"})
            if (const qsizetype line = sentences.indexOf(withCourse); !reportsCourse && line >= 0)
                sentences.remove(line, sentences.indexOf('\n', line) + 1 - line);
        return sentences;
    }
    static bool waitFor(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, 15000); }

    Project project;
    NmeaSource source;
    std::atomic<bool> isCarriedOn = false, reportsCourse = true;
    SimulatedPort port;
    G2 gnss{project};
    QStringList notices;
};

struct WalkingManager : Manager {
    WalkingManager() : Manager({.rate = 50, .track = NmeaSource::Walking}) { }
};

} // namespace

TEST_F(Manager, ShowsTheReceiverAndItsLoss)
{
    EXPECT_EQ(gnss.FormatSatelliteCount(), "0");
    EXPECT_EQ(gnss.GetSolutionStatusText(), "");
    QList<PntXYZ> marker;
    QObject::connect(&gnss, &G2::newData, [&](const G2Data &data) {
        if (data.Position.SolutionType > SOLUTION_NONE)
            marker += readingOf(data.ToStatistics(), gnss.Config, project)->place;
    });
    connectReceiver();
    ASSERT_TRUE(waitFor([&] { return !marker.isEmpty(); }));
    // Position of the receiver, computed with cs2cs EPSG:4979 EPSG:26911.
    EXPECT_NEAR(marker[0].x, 614924.58, 0.1);
    EXPECT_NEAR(marker[0].y, 5661002.87, 0.1);
    EXPECT_NEAR(marker[0].z, 1308, 0.2); // ellipsoidal height, reduced to the ground
    EXPECT_EQ(gnss.GetSolutionStatusText(), CLoadStr(text::FixedSolution));
    EXPECT_EQ(gnss.FormatSatelliteCount(), "21");
    EXPECT_EQ(gnss.GetDopText(), "PDOP\n1.3");
    EXPECT_TRUE(gnss.IsMeasureAllowed());
    EXPECT_TRUE(gnss.IsReceiverResponding());

    port.vanish();
    ASSERT_TRUE(waitFor([&] { return !notices.isEmpty(); }));
    EXPECT_EQ(notices, QStringList(CLoadStr(text::ConnectionLost)));
    EXPECT_EQ(gnss.GetSolutionStatusText(), CLoadStr(text::SolutionUnavailable));
    EXPECT_FALSE(gnss.IsMeasureAllowed());
    gnss.Disconnect();
    EXPECT_FALSE(gnss.IsConnected());
}

// A busy driver applies a new antenna height late, but the point's record has it at once.
TEST_F(Manager, ReducesAPositionWithTheHeightThatTheSurveyorSees)
{
    connectReceiver();
    gnss.Config.Profile.Antenna.AntHeight = 1.8;
    std::optional<G2Data> next;
    QObject::connect(&gnss, &G2::newData, [&](const G2Data &data) { next = data; });
    ASSERT_TRUE(waitFor([&] { return next && next->Position.SolutionType == SOLUTION_FIXED; }));
    EXPECT_NEAR(next->Position.Geodetic.Height, gnss.GetDataCopy()->Position.Geodetic.Height + 0.2, 0.1);
    EXPECT_EQ(next->ToStatistics().AntennaHeight, 1.8);
}

struct CoarseManager : Manager {
    CoarseManager()
        : Manager({.rate = 20, .quality = 1, .sigmaNorth = 1.2, .sigmaEast = 1, .sigmaUp = 2.4, .noiseFactor = 0})
    {
    }
};

TEST_F(CoarseManager, SaysThatItsPositionIsRough)
{
    connectReceiver();
    GnssMeasure measure(gnss, project);
    QSignalSpy completed(&measure, &GnssMeasure::completed);
    measure.Begin();
    ASSERT_TRUE(completed.wait(10000));
    const GnssMeasure::View &view = measure.GetView();
    EXPECT_EQ(view.satellites.mark, MeasureValue::Good);
    EXPECT_TRUE(view.isRough);
}

TEST_F(Manager, MeasuresWhereThePoleIsAndNotWhereALateLineSaysItWas)
{
    connectReceiver();
    QTest::qWait(500);
    port.setStalled(true);
    QTest::qWait(1000);
    isCarriedOn = true;
    QTest::qWait(50); // lets the epoch pass that is just being sent
    GnssMeasure measure(gnss, project);
    QSignalSpy completed(&measure, &GnssMeasure::completed);
    measure.Begin();
    QTest::qWait(1000);
    port.setStalled(false);
    ASSERT_TRUE(completed.wait(10000));
    EXPECT_NEAR(measure.Result()->gnss->latitude, 51.0900, 1e-6);
}

TEST_F(Manager, MeasuresAPointAndAnotherByOffset)
{
    gnss.Config.Profile.Tolerance = 2;
    connectReceiver();
    {
        GnssMeasure measure(gnss, project);
        EXPECT_FALSE(measure.NeedsBefore().rawLogging);
        QSignalSpy completed(&measure, &GnssMeasure::completed);
        measure.Begin();
        EXPECT_FALSE(measure.Result());
        ASSERT_TRUE(completed.wait(10000));
        EXPECT_EQ(measure.GetView().solution.mark, MeasureValue::Good);
        EXPECT_EQ(measure.GetView().tolerance.text, CLoadStr(text::OccupationComplete));
        EXPECT_FALSE(measure.GetView().isRough);
        // The height shown is the one that will be stored.
        EXPECT_EQ(measure.GetView().average->place.z, measure.Result()->place.z);
        EXPECT_EQ(measure.GetView().antennaHeight, 2);

        project.store(*measure.Result());
    }
    const Pnt stored = *project.points.pointRecord("1");
    EXPECT_NEAR(stored.x, 614924.58, 0.05);
    const QByteArray raw = project.raw();
    EXPECT_TRUE(raw.contains("GNSS Profile Tolerance RT: Obs=5")) << raw.constData();
    EXPECT_TRUE(raw.contains("GNSS Statistics RT: Obs=5,Solution=RTK fixed"));
    // The receiver does not report the position of its base.
    EXPECT_TRUE(raw.contains("RefID=0123,RefLat=,RefLon=,RefHgt=,"));
    EXPECT_TRUE(raw.contains("AH,DC2,MA2.000,ME2,RA2.000"));
    EXPECT_TRUE(raw.contains("GS,PN1,"));

    GnssMeasure offset(gnss, project);
    QSignalSpy completed(&offset, &GnssMeasure::completed);
    offset.Begin();
    ASSERT_TRUE(completed.wait(10000));
    const auto point = withOffset(*offset.Result(), {90, 30, -1.5}, project);
    ASSERT_TRUE(point);
    project.store(*point);
    EXPECT_EQ(project.raw().count("GNSS Profile Tolerance RT"), 1) << "they have not changed";
    const Pnt beside = *project.points.pointRecord("2");
    EXPECT_NEAR(beside.x, stored.x + 30 * 1.0005, 0.05);
    EXPECT_NEAR(beside.z, stored.z - 1.5, 0.05);
    // The point has the position of the offset point; its record has the occupied position and the offset.
    EXPECT_NEAR(point->gnss->longitude - point->gnss->record.longitude, 30 / 70000.0, 1e-5);
    EXPECT_NEAR(point->gnss->height, point->gnss->record.height - 1.5, 1e-6);
    EXPECT_TRUE(project.raw().contains("GO,PN2,AZ90.0000")) << project.raw().constData();

    // Replaying the raw data file computes both points again, also through the coordinate system.
    ProjectPositionConverter converter(ProjectPositions(project.converter, project.localization, unit::Metre));
    ReplayResult replayed;
    RawRecords note = project.points.raw().records();
    note.WriteComment("Reprocessed,GS,All");
    ASSERT_FALSE(project.points.raw().Replay(ReplayMode::RecomputeAll, replayed, &converter, &note));
    ASSERT_EQ(replayed.points.size(), 2u);
    for (const ReplayedPoint &point : replayed.points) {
        const Pnt &again = point.record;
        const Pnt known = *project.points.pointRecord(again.name);
        EXPECT_NEAR(again.x, known.x, 0.0002) << qPrintable(again.name);
        EXPECT_NEAR(again.y, known.y, 0.0002) << qPrintable(again.name);
        EXPECT_NEAR(again.z, known.z, 0.0002) << qPrintable(again.name);
    }
    RecordedSystemConverter recorded(project.dictionary, {});
    ASSERT_FALSE(project.points.raw().Replay(ReplayMode::RecomputeAll, replayed, &recorded));
    ASSERT_EQ(replayed.points.size(), 2u);
    for (const ReplayedPoint &again : replayed.points) {
        const CgPointQM *known = project.points.FindPoint(again.record.name);
        ASSERT_TRUE(again.position);
        EXPECT_NEAR(again.position->latitude, known->getLatitude(), 2e-9) << qPrintable(again.record.name);
        EXPECT_NEAR(again.position->longitude, known->getLongitude(), 2e-9) << qPrintable(again.record.name);
        EXPECT_NEAR(again.position->height, known->getHeight(), 0.0002) << qPrintable(again.record.name);
    }
}

TEST_F(WalkingManager, RecordsPointsByItself)
{
    gnss.Config.Profile.AutoRecord.AutoRecordDistance = 0.5;
    gnss.Config.Profile.Tolerance = 2;
    connectReceiver();
    ASSERT_TRUE(waitFor([&] { return gnss.IsMeasureAllowed(); }));
    QObject::connect(&gnss, &G2::recordDue,
        [&](const G2Data &data) { project.store(*readingOf(data.ToStatistics(), gnss.Config, project)); });
    gnss.StartRecording();
    ASSERT_TRUE(waitFor([&] { return project.points.GetCount() >= 4; }));
    const Pnt first = *project.points.pointRecord("1"), second = *project.points.pointRecord("2");
    const double distance = std::hypot(second.x - first.x, second.y - first.y);
    EXPECT_GE(distance, 0.5);
    EXPECT_LT(distance, 0.6);
}

TEST_F(Manager, ShowsItsCourseWhereTheSiteIsTurned)
{
    project.localization.rotation = 90;
    reportsCourse = false;
    connectReceiver();
    std::optional<G2DataPosition> moving;
    QObject::connect(&gnss, &G2::newData, [&](const G2Data &data) {
        if (data.Position.Speed > 100)
            moving = data.Position;
    });
    ASSERT_TRUE(waitFor([&] { return gnss.GetSolutionStatus() > SOLUTION_NONE; }));
    isCarriedOn = true;
    ASSERT_TRUE(waitFor([&] { return moving.has_value(); }));
    EXPECT_NEAR(std::remainder(moving->Course, 360), 0, 0.1) << "true north";
    const auto at = [this](double latitude) { return positionsOf(project).toProject(latitude, -115.359, 0).point; };
    EXPECT_NEAR(courseInProject(*moving, project), azm(at(51.089), at(51.09)), 0.1);
}

TEST_F(Manager, PlaysTheDemoThatShipsWithTheProgram)
{
    gnss.Config.ResetProfile();
    gnss.Config.Profile.Antenna = {};
    gnss.Config.AddProfile("Demo", InstrumentKind::GnssDemo);
    gnss.Config.NormaliseProfile(InstrumentKind::GnssDemo);
    connectReceiver();
    ASSERT_TRUE(waitFor([&] { return gnss.GetDataCopy()->Position.SolutionType == SOLUTION_FIXED; }));
    EXPECT_EQ(gnss.FormatSatelliteCount(), "21");
}

TEST_F(Manager, ReachesTheReceiverOfTheChosenProfile)
{
    const QString first = gnss.DeviceOf(1);
    gnss.Config.AddProfile("Second", InstrumentKind::GnssRover);
    EXPECT_TRUE(gnss.Config.Profile.Devices.setAddress(1, "/dev/ttyUSB7"));
    gnss.Config.StoreCurrentProfile();
    gnss.Config.SelectProfile(gnss.Config.GetCount() - 2);
    EXPECT_EQ(gnss.DeviceOf(1), first);
    gnss.Config.SelectProfile(gnss.Config.GetCount() - 1);
    EXPECT_EQ(gnss.DeviceOf(1), "/dev/ttyUSB7");
}

TEST_F(Manager, RefusesWhatItCannotDrive)
{
    gnss.Config.Profile.GNSSModel = 0x400009;
    EXPECT_FALSE(gnss.Connect());
    EXPECT_EQ(notices.size(), 1);
    gnss.Config.Profile.GNSSModel = 0x400001;
    project.converter.reset();
    EXPECT_FALSE(gnss.Connect());
}

TEST_F(Manager, TellsEverythingInRows)
{
    connectReceiver();
    ASSERT_TRUE(waitFor([&] { return gnss.GetDataCopy()->Satellites.GetCount() == 21; }));
    // The satellites may be reported before the position.
    ASSERT_TRUE(waitFor([&] { return gnss.GetSolutionStatus() > SOLUTION_NONE; }));
    G2Data data = *gnss.GetDataCopy();
    const auto rows = positionInfo(data, gnss.Config, project);
    ASSERT_EQ(rows.size(), 17u);
    EXPECT_EQ(rows[3].value, "2.000m");
    EXPECT_EQ(rows[4].value, CLoadStr(text::NoBaseline));
    EXPECT_TRUE(rows[5].value.startsWith("5661002.")) << qPrintable(rows[5].value);
    EXPECT_EQ(rows[8].value, "UTM83-11");
    EXPECT_EQ(rows[14].value, "21");
    EXPECT_EQ(rows[15].value, "2026-06-01");
    const auto missing = positionInfo({}, gnss.Config, project);
    EXPECT_TRUE(missing[0].isMissing);
    EXPECT_EQ(missing[15].value, " ");

    const ObservationPages pages = observationValues(data, project);
    EXPECT_TRUE(pages[1][0].startsWith("5661002."));
    EXPECT_TRUE(pages[3][2].endsWith("(UTC)"));
    EXPECT_EQ(observationValues({}, project)[2][1], CLoadStr(text::WaitedForPosition));
    data.Position.Speed = 1;
    data.Position.Course = 45;
    project.job.units.SetAngleUnits(unit::Gon);
    EXPECT_TRUE(observationValues(data, project)[3][1].startsWith("50")) << "in the unit of all directions";

    const SatelliteTable table = satelliteTable(data.Satellites);
    EXPECT_EQ(table.headers.size(), 5);
    ASSERT_EQ(table.rows.size(), 21u);
    EXPECT_EQ(table.rows[0].cells[1], "GPS");
    EXPECT_TRUE(table.rows[0].isUsed);

    QStringList captions;
    for (const GnssMenuEntry &entry : gnssmenus::taskMenu(gnss))
        captions += entry.caption;
    EXPECT_EQ(captions.size(), 8);
    EXPECT_EQ(captions.last(), CLoadStr(text::Disconnect));

    // A plain NMEA receiver reports only its model and cannot select satellite systems.
    QSignalSpy finished(&gnss, &G2::taskFinished);
    ASSERT_TRUE(gnss.StartTask(g2tasks::queryReceiverInfo()));
    ASSERT_TRUE(finished.wait(5000));
    EXPECT_TRUE(finished[0][0].toBool());
    ASSERT_TRUE(gnss.StartTask(g2tasks::setConstellations(SYSTEM_GPS)));
    ASSERT_TRUE(finished.wait(5000));
    EXPECT_FALSE(finished[1][0].toBool());
    EXPECT_EQ(finished[1][1].toString(), CLoadStr(text::ConstellationsRefused));

    G2DataHardware hardware;
    hardware.IdentTexts[2] = "12345";
    const auto info = receiverInfo(hardware, *findReceiverModel(0x10001));
    ASSERT_EQ(info.size(), 7u);
    EXPECT_EQ(info[3].label, "Serial Number");
    EXPECT_EQ(info[3].value, "12345");
    EXPECT_EQ(info[4].label, "Battery A (Right)");
}

TEST(SkyPlot, PutsSatellitesIntoTheSky)
{
    const SkyPlot plot(400, 300);
    EXPECT_EQ(plot.radius, 120);
    const auto place = [&plot](int azimuth, int elevation) {
        G2DataSatellite satellite;
        satellite.Azimuth = azimuth;
        satellite.Elevation = elevation;
        return plot.place(satellite);
    };
    EXPECT_EQ(place(123, 90), QPointF(200, 150));
    EXPECT_NEAR(place(90, 0).x(), 320, 1e-9);
    EXPECT_NEAR(place(0, 45).y(), 90, 1e-9);
    EXPECT_EQ(systemsOf(38), (std::vector<int>{SYSTEM_GPS, SYSTEM_GLONASS, SYSTEM_SBAS}));
}

TEST_F(Manager, EditsItsProfile)
{
    ReceiverPage receiver(gnss);
    EXPECT_EQ(receiver.GetLists().ports.choices.size(), 11u);
    EXPECT_TRUE(receiver.GetLists().receiverPorts.choices.empty());
    receiver.SetManufacturer(0x100000);
    EXPECT_EQ(gnss.Config.Model.Name, "SmartRover");
    receiver.SetModel(0x100008);
    EXPECT_EQ(receiver.GetLists().receiverPorts.choices.size(), 4u);
    receiver.SetPort(-1);
    EXPECT_TRUE(receiver.GetLists().isBluetooth);
    EXPECT_EQ(receiver.GetLists().ports.choices.size(), 11u); // Bluetooth and ports 1 to 10

    AntennaPage antenna(gnss, project);
    antenna.SetAntenna(125);
    EXPECT_TRUE(antenna.GetView().takesOwnValues); // the catalogue does not have its dimensions
    EXPECT_FALSE(antenna.SetPhaseCentre("85.5"));
    EXPECT_FALSE(antenna.SetHeight("1.8"));
    for (const char *refused : {"abc", "-2", "2000"})
        EXPECT_TRUE(antenna.SetHeight(refused)) << refused;
    EXPECT_TRUE(antenna.SetHeight("2,00")->text.contains("as in 1.5")) << "the key pad has a comma, too";
    EXPECT_NEAR(gnss.Config.GetAntennaHeight(HeightToPhaseCentre), 1.8855, 1e-9);
    EXPECT_EQ(antenna.GetView().phaseCentre, "85.5");

    AutoRecordPage record(gnss.Config, project.job.units);
    EXPECT_TRUE(record.SetTime("10s"));
    EXPECT_FALSE(record.SetDistance("0"));
    EXPECT_EQ(record.GetTime(), "10s");
    const CSurveyUtility &units = project.job.units;
    // The text was not edited, so the exact length stays.
    EXPECT_EQ(typedLength(units, units.FormatDistance(0.03004), 0.03004), 0.03004);
    EXPECT_EQ(typedLength(units, "0.031", 0.03004), 0.031);

    TolerancePage tolerance(gnss.Config, 0);
    EXPECT_FALSE(tolerance.Validate());
    using T = structToleranceG2;
    const struct {
        std::function<void(T &)> change;
        TolerancePage::Item item;
        int message;
    } rows[] = {
        {[](T &t) { t.RealTime = false; }, TolerancePage::None, text::NoToleranceActive},
        {[](T &t) { t.SVMask = 90; }, TolerancePage::ElevationMask, text::ElevationMaskWrong},
        {[](T &t) { t.PDOP = 0.99; }, TolerancePage::Pdop, text::PdopLimitWrong},
        {[](T &t) { t.SVs = 2; }, TolerancePage::Satellites, text::SatelliteLimitWrong},
        {[](T &t) { t.StdDevVert = 0; }, TolerancePage::Vertical, text::VerticalLimitWrong},
        {[](T &t) {
             t.RealTime = false;
             t.PostProcess = true;
             t.PPUsage = LogIfAveragingFails;
         },
            TolerancePage::Usage, text::UsageNeedsRealTime},
        {[](T &t) {
             t.PostProcess = true;
             t.PPTime6SV = 0;
         },
            TolerancePage::LoggingTime, text::LoggingTimeWrong},
    };
    for (const auto &row : rows) {
        const T before = tolerance.Set();
        row.change(tolerance.Set());
        const auto problem = tolerance.Validate();
        ASSERT_TRUE(problem);
        EXPECT_EQ(problem->item, row.item);
        EXPECT_EQ(problem->message, CLoadStr(row.message));
        tolerance.Set() = before;
    }
}

TEST_F(Manager, OffersTheLinksOfItsModel)
{
    structProfileG2 &profile = gnss.Config.Profile;
    LinkPage page(gnss);
    const auto values = [&page](LinkPage::Row row) {
        QList<int> list;
        const LinkPage::Lists lists = page.GetLists();
        for (const ChoiceList::Choice &choice : lists[row].choices)
            list += choice.data;
        return list;
    };
    EXPECT_EQ(values(LinkPage::Link), QList<int>{LinkInternet});
    EXPECT_EQ(profile.CorrectionMode, LinkInternet);
    EXPECT_TRUE(values(LinkPage::Baud).isEmpty()); // corrections go through the port that the receiver uses anyway

    ReceiverPage(gnss).SetModel(0x100080); // this model does not support any internet source
    EXPECT_FALSE(values(LinkPage::Link).contains(LinkInternet));

    ReceiverPage(gnss).SetModel(0x10002);
    EXPECT_EQ(
        values(LinkPage::Link), QList<int>({2, 1024, 0x20000004, 0x10000002, 0x12000000, 0x10000008, 0x10000800, 16}));
    page.Choose(LinkPage::Link, 0x10000002);
    EXPECT_EQ(values(LinkPage::ReceiverPort), QList<int>{1}); // this radio cannot be used on the internal port
    EXPECT_FALSE(values(LinkPage::Flow).isEmpty());
    page.Choose(LinkPage::Link, 0x10000800);
    page.Choose(LinkPage::ReceiverPort, 2);
    EXPECT_EQ(profile.Radio.RadioModel, 0x800);
    EXPECT_TRUE(values(LinkPage::Flow).isEmpty());

    page.Choose(LinkPage::Format, 2);
    EXPECT_EQ(values(LinkPage::ReferenceId).size(), 4097);
    profile.GNSSMode = InstrumentKind::GnssReference;
    page.Choose(LinkPage::Format, 1);
    EXPECT_EQ(values(LinkPage::ReferenceId).size(), 1024);
    EXPECT_EQ(profile.Reference.ReferenceID, 0); // "any" is for rovers only
    EXPECT_EQ(values(LinkPage::RtcmContent), QList<int>{4});
    EXPECT_FALSE(values(LinkPage::Link).contains(LinkSbas));
}

TEST_F(Manager, ExchangesAntennaAndProfileWithItsDriver)
{
    static std::atomic<double> sentHeight;
    struct Driver : G2NMEA {
        using G2NMEA::G2NMEA;
        G2Verdict SetAntenna() override
        {
            sentHeight = Profile().Antenna.AntHeight;
            G2Antenna own = *Setup().Antenna;
            own.PhaseCentreL1 = 125;
            ReportAntenna(own);
            ReportProfile([](structProfileG2 &profile) { profile.Radio.RadioChannel = 7; });
            return verdictOf(sentHeight < 3);
        }
    };
    G2DriverFactory factory;
    factory.add("G2NMEA", [](G2Setup setup) { return std::make_unique<Driver>(std::move(setup)); });
    G2 other(project, factory);
    other.Config.Profile = gnss.Config.Profile;
    other.SetPlaces([this](int) { return port.name(); }, project.folder.path(), [] { return false; });
    QSignalSpy notified(&other, &G2::notified);
    ASSERT_TRUE(other.Connect() && waitFor([&] { return other.IsConnected(); }));

    other.Config.Profile.Antenna.AntHeight = 1.5;
    other.ProfileChanged();
    ASSERT_TRUE(waitFor([&] { return other.Config.Profile.Radio.RadioChannel == 7; }));
    EXPECT_EQ(sentHeight, 1.5);
    EXPECT_NEAR(other.Config.GetAntennaHeight(HeightToPhaseCentre), 1.625, 1e-12);
    EXPECT_TRUE(waitFor([&] { return other.GetDataCopy()->Position.AntennaHeight == 1.625; }));
    EXPECT_TRUE(notified.isEmpty());
    other.Config.Profile.Antenna.AntHeight = 4;
    other.ProfileChanged();
    EXPECT_TRUE(waitFor([&] { return !notified.isEmpty(); }));
}
