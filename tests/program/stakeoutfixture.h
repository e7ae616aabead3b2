#pragma once

#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "job/replay/rawreplay.h"
#include "program.h"
#include "shell/livesettings.h"
#include "support/fakeinstrument.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/stakereport.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/resultpage.h"

struct Stakeout : testing::Test {
    /// Returns the read-out as text, such as "South 4.000! | East 0.010= | Cut or fill". A red cell ends with "!", and
    /// a green one with "=".
    QString readout() const
    {
        QStringList words;
        for (const Readout::Cell &cell : tools.readout().findChild<Readout *>()->cells())
            words << (cell.label + ' ' + cell.value + " != "[cell.state]).trimmed();
        return words.join(" | ");
    }
    SurveyorHand &reads(const QString &words)
    {
        return hand.at({}).until(words, [this, words] { return (lastRead = readout()) == words; });
    }
    SurveyorHand &shows(const QString &title, const QString &words)
    {
        return hand.at(title).until(words, [this, words] {
            const auto *page = dynamic_cast<const ResultPage *>(bench.frame.pages().top());
            return (lastRead = page->sheet().text().simplified()).contains(words);
        });
    }
    testing::AssertionResult run() { return program.run() << "\nLast read: " << lastRead.toStdString(); }
    bool isOn(const QString &caption) const
    {
        const auto buttons = bench.frame.toolbar(StakeMode)->findChildren<CBtn *>();
        return std::ranges::any_of(buttons, [&](const CBtn *b) { return b->text() == caption && b->isEnabled(); });
    }
    QByteArray report(StakeReportType type) const
    {
        QFile file(bench.project.place().file(".csv"));
        const auto positions = bench.project.recordedPositions();
        EXPECT_FALSE(WriteStakeReport(bench.points, type, bench.units, file.fileName(), positions.get()));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        file.readLine();
        return file.readAll();
    }
    /// Checks that the point is the same after recomputing, and after the table was lost.
    void expectAfterReplay(const QString &name, const PntXYZ &place, double tolerance = 1e-4)
    {
        const auto isThere = [&] { return bench.points.pointRecord(name).value_or(Pnt()).IsNear(place, tolerance); };
        EXPECT_TRUE(isThere());
        ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        EXPECT_TRUE(isThere());
        EXPECT_EQ(bench.points.FindPoint(name)->getRole(), EnumSurveyRoleType::storedDuringStakeOut);
        ReplayResult replayed;
        const CTDSRaw &raw = bench.points.raw();
        struct NoPoints : PointSource {
            std::optional<Pnt> pointRecord(const QString &) const override { return {}; }
        } none;
        RawReplay replay(none, bench.job, ReplayMode::RecomputeMissing);
        replay.beginPass();
        ASSERT_FALSE(raw.readRecords([&](qint64, QByteArrayView record, bool) { replay.read(record); }));
        replayed = replay.finish();
        EXPECT_TRUE(replayed.damaged.empty());
        EXPECT_TRUE(std::ranges::any_of(replayed.points, [&](const ReplayedPoint &point) {
            return point.record.name == name && point.record.IsNear(place, tolerance);
        }));
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    InstrumentTools &tools = bench.subjects.get<InstrumentTools>();
    ProgramSettings::Staking &settings = bench.settings->staking;
    QString lastRead;
};

/// A fixture with an instrument whose readings the test sets.
struct StakeoutByFake : Stakeout {
    ~StakeoutByFake() override { tools.removeKind(fake->kind()); }
    void begin(InstrumentKind kind, ProjectKind trial = ProjectKind::Plain)
    {
        program.newProject(trial == ProjectKind::Plain ? "Yard" : "Ranch", trial);
        program.addPoint("1", {1000, 2000, 100});
        program.addPoint("25", {1052, 1986, 99.5}, "KERB");
        program.addPoint("26", {1062, 1986});
        if (!fake) {
            fake = std::make_unique<FakeInstrument>(kind);
            tools.addKind({.type = kind, .caption = "Fake", .instrument = fake.get(), .readout = [] {
                               return std::vector<CObservationToolbar::Page>(1);
                           }});
        }
        tools.setKind(kind);
        if (fake->telescope())
            setUp();
        moveTo({1050, 1990, 99.8});
    }
    void setUp()
    {
        COrientate &setup = bench.job.orientation;
        setup.SetOccupiedPoint("1");
        setup.backsightAzimuth = 45;
        setup.backsightShot = {0, 90, 0, 2};
        setup.instrumentHeight = 1.5;
        setup.azimuthSet = setup.observationSet = setup.heightSet = true;
        bench.project.rawFile().WriteSetupCheck();
    }
    void moveTo(const PntXYZ &place) { fake->moveTo({.place = place, .shot = sightTo(place, 2, bench.job)}); }
    SurveyorHand &walk(const PntXYZ &place)
    {
        return hand.at({}).then([this, place] { moveTo(place); });
    }

    std::unique_ptr<FakeInstrument> fake;
};
