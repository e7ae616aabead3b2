#pragma once

#include "coordsys/earthcentred.h"
#include "coordsys/gpsposition.h"
#include "foundation/files/inistore.h"
#include "gnss/base/basecourse.h"
#include "gnss/base/baseposition.h"
#include "gnss/g2.h"
#include "gnss/simulatedreceiver.h"
#include "gnss/viewmodels/linkpage.h"
#include "job/jobstate.h"
#include "kit/geodesy/dictionary.h"
#include "project/basischange.h"
#include "project/projectcoordsys.h"
#include "project/tests/projectfixture.h"

#include <QSignalSpy>
#include <QTest>

inline constexpr quint32 aps3 = 0x10002, oem3 = 0x800002, oem4 = 0x800004, proMark = 0x200001;
inline constexpr double exact = 0.0015, right = 0.005;

inline GeodeticPosition placeOf(const WorldPlace &place)
{
    return geodeticAt(place.latitude, place.longitude, place.height);
}
inline GeodeticPosition raised(GeodeticPosition place, double metres)
{
    place.height += metres;
    return place;
}

/// What the surveyor was told.
struct BaseAnswers : BaseQuestions {
    QStringList log;

    void tellTooFar(double) override { log << "too far"; }
    void tellSilent() override { log << "silent"; }
    void tellCorrected(const std::optional<Failure> &failure) override { log << (failure ? "failed" : "corrected"); }
    void tellFailure(const Failure &failure) override { ADD_FAILURE() << qPrintable(failure.text); }
};

/// A crew with one handheld, a base and a rover, without windows. Lengths are metres, but for those of the project.
struct Crew : GnssHost {
    explicit Crew(
        quint32 model = oem4, SimulatedLine::Kind line = SimulatedLine::Tcp, const G2DriverFactory &factory = {})
        : receiver(model, line, 50),
          gnss(*this, factory)
    {
        project.setDictionary(&dictionary);
        newProject("Mill Lane");
        gnss.Clock.hurryPauses(100);
        gnss.Config.CreateDefaultProfiles(0);
        gnss.Config.FillProfileCombo(InstrumentKind::GnssReference);
        profile.GNSSModel = model;
        gnss.Config.SetModel(model);
        gnss.Config.NormaliseProfile(InstrumentKind::GnssReference);
        profile.Antenna.AntHeight = 2;
        profile.Antenna.AntUser0APCL1 = receiver.world().phaseCentre * 1000;
        profile.Antenna.AntUser0OffsetDesc = "Bottom of the mount";
        profile.CorrectionMode = LinkDevice;
        profile.InternetDataPort = 2;
        gnss.SetPlaces([this](int port) { return port == 2 ? receiver.dataPortName() : receiver.portName(); },
            office.folder.path(), [] { return false; });
    }

    // GnssHost
    bool ApplyProjectSystem() override { return true; }
    std::shared_ptr<const ProjectConverter> Converter() const override { return coordSys.converter(); }
    const LocalTransformation &Localization() const override { return job().station.localization; }
    const CSurveyUtility &Units() const override { return job().units; }
    const CogoScale &Scale() const override { return job().scale; }
    std::optional<StoredPoint> FindPoint(const Pnt &asItWas) const override
    {
        const CgPointQM *point = points.PointFromHandle(asItWas.id);
        if (!point)
            return std::nullopt;
        return StoredPoint{*points.pointRecord(point->getName()), points.positionOf(*point)};
    }
    QString ProjectFolder() const override { return project.isOpen() ? project.place().folder : QString(); }
    QString GetNextPointId() const override { return "1"; }
    QString GetTopoDescription() const override { return {}; }
    void WriteLine(const QString &note) override { project.rawFile().WriteLine(note); }
    void SaveSettings() override { base->write(settings); }
    void PlaySoundEvent(int) override { }
    JobState &job() const { return const_cast<CQuillmarkDoc &>(project).job(); }

    // The projects
    void newProject(const QString &name)
    {
        ASSERT_TRUE(project.CreateProject(office.folder.filePath(name)));
        ASSERT_FALSE(coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    }
    PntXYZ onGrid(const GeodeticPosition &place) const
    {
        return coordSys.positionsOnGrid().toProject(place.latitude, place.longitude, place.height).point;
    }
    void type(const QString &name, const PntXYZ &place)
    {
        Pnt point(place);
        point.name = name;
        const PointOrigin origin = points.PointExists(name) ? PointOrigin::asBefore() : PointOrigin::typed();
        ASSERT_FALSE(points.AddOrReplacePoint({.record = point, .origin = origin, .replace = true}));
    }
    // The receiver
    bool wait(const std::function<bool()> &condition) const { return QTest::qWaitFor(condition, 15000); }
    bool run(const G2Task &task)
    {
        const QSignalSpy finished(&gnss, &G2::taskFinished);
        return gnss.StartTask(task) && wait([&] { return !finished.isEmpty(); }) && finished[0][0].toBool();
    }
    void connect()
    {
        const QSignalSpy connected(&gnss, &G2::connected);
        ASSERT_TRUE(gnss.Connect());
        ASSERT_TRUE(wait([&] { return !connected.isEmpty(); }));
        ASSERT_TRUE(connected[0][0].toBool());
        base->follow();
        settle();
    }
    /// What was put off is done.
    void settle() const { QTest::qWait(50); }
    void start()
    {
        LinkPage(gnss).GetLists(); // which chooses what only one thing can be chosen for
        gnss.ProfileChanged();
        ASSERT_TRUE(run(g2tasks::setUpCorrectionLink(g2tasks::linkOf(profile))));
        expectPhase(BaseCourse::Sending);
    }
    void expectPhase(BaseCourse::Phase phase)
    {
        EXPECT_TRUE(wait([&] { return base->phase() == phase; })) << "phase " << base->phase();
    }
    void setHeight(double metres)
    {
        profile.Antenna.AntHeight = metres;
        gnss.ProfileChanged();
        base->follow();
        settle();
    }
    void setPole(double metres)
    {
        receiver.with([metres](ReceiverWorld &world) { world.poleHeight = metres; });
    }
    /// By how much the antenna that rovers are told lies above the true one.
    double misfit() const
    {
        const ReceiverWorld world = receiver.world();
        return world.broadcast ? world.broadcast->antenna.height - world.antenna().height : undefined;
    }
    void expectMisfit(double metres)
    {
        EXPECT_TRUE(wait([&] { return std::abs(misfit() - metres) < exact; })) << misfit();
    }
    /// On point 1, whose coordinates were typed.
    void startOnPoint()
    {
        type("1", onGrid(mark));
        connect();
        ASSERT_TRUE(base->setUp({.mark = mark, .origin = BasePlace::OnGrid, .point = "1"}));
        start();
        expectMisfit(0);
        answers.log.clear();
    }
    /// Ends the program, and begins it anew.
    void restart()
    {
        gnss.Disconnect();
        base = std::make_unique<BaseCourse>(desk());
        base->read(settings);
        settle();
    }
    BaseCourse::Desk desk()
    {
        return {gnss, *this, project, answers, [this](const G2Task &task) { return run(task); },
            [](const QString &, const GeodeticPosition &) { return std::optional<Failure>(); }};
    }
    // The rover
    void measure(const QString &name, const GeodeticPosition &truly)
    {
        truth[name] = truly;
        const ReceiverWorld world = receiver.world();
        const GeodeticPosition sent = placeOf(world.broadcast->antenna), antenna = placeOf(world.antenna());
        const GeodeticPosition found = shifted(truly, difference(earthCentred(sent), earthCentred(antenna)));
        GnssPointRecord record;
        record.latitude = found.latitude;
        record.longitude = found.longitude;
        record.height = found.height;
        record.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK fixed"};
        record.reference = GnssPointRecord::Reference{"1", sent.latitude, sent.longitude, sent.height, "RTCM3"};
        const GeodeticPosition now = base->whereNow(record, found);
        Pnt point(coordSys.positions().toProject(now.latitude, now.longitude, now.height).point);
        point.name = name;
        RawRecords records = project.rawFile().records();
        records.WriteGnssStatistics(point, 2, record);
        ASSERT_FALSE(
            points.AddOrReplacePoint({.record = point,
                                         .origin = PointOrigin::measured(PointOrigin::OfGround),
                                         .replace = true,
                                         .position = GnssPosition{found.latitude, found.longitude, found.height}},
                records));
    }
    void expectTruth(const char *when)
    {
        for (const auto &[name, place] : truth) {
            const Pnt point = points.pointRecord(name).value_or(Pnt());
            EXPECT_LT(lengthOf(difference(point, onGrid(place))), right) << when << ": " << qPrintable(name);
        }
    }
    GeodeticPosition at(double east, double north, double up) const
    {
        const PntXYZ middle = onGrid(mark);
        return coordSys.positionsOnGrid().toWgs84({middle.x + east, middle.y + north, middle.z + up});
    }
    SimulatedReceiver receiver;
    Office office;
    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    CQuillmarkDoc project{office.settings, office.settingsFile(), office.surveyor};
    ProjectCoordSys coordSys{project, positions, office.surveyor, [] {}};
    CSvPnts &points = project.points();
    BaseAnswers answers;
    IniStore settings;
    G2 gnss;
    structProfileG2 &profile = gnss.Config.Profile;
    std::unique_ptr<BaseCourse> base = std::make_unique<BaseCourse>(desk());
    const GeodeticPosition mark = placeOf(receiver.world().mark);
    std::map<QString, GeodeticPosition> truth;
};
