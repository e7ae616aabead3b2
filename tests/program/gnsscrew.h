#pragma once

#include "gnss/simulatedreceiver.h"
#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "program.h"
#include "project/projectcoordsys.h"
#include "survey/localization/sitefit.h"
#include "uikit/ui/lists/optiontree.h"

#include <QApplication>
#include <QTest>

inline constexpr quint32 aps3 = 0x10002, oem4 = 0x800004, propak = 0x800008;
inline constexpr double feet = 3937.0 / 1200;
// The marks of base and rover. Their grid coordinates were computed with cs2cs EPSG:4979 EPSG:26911.
inline constexpr WorldPlace baseMark{51.089, -115.359, 1310}, roverMark{51.0895, -115.358, 1312};
inline constexpr PntXYZ baseGrid{614924.57935, 5661002.86741, 1310}, roverGrid{614993.36842, 5661060.02694, 1312};
inline constexpr PntXYZ baseOnSite{5000, 10000, 100};

/// What remains between two runs of the program.
struct Site {
    explicit Site(quint32 model, SimulatedLine::Kind line = SimulatedLine::Tcp)
        : model(model),
          receiver(model, line) { }
    const quint32 model;
    SimulatedReceiver receiver;
    QTemporaryDir home;
};

/// The program in feet with a simulated receiver on a pole of 2 m.
struct GnssCrew {
    explicit GnssCrew(InstrumentKind kind, quint32 model = aps3) : GnssCrew(kind, std::make_shared<Site>(model)) { }
    /// Opens the project in the site's folder, or creates it.
    GnssCrew(InstrumentKind kind, const std::shared_ptr<Site> &site) : site(site), kind(kind)
    {
        const quint32 model = site->model;
        if (QFile::exists(program.projectFolder("Mill Lane"))) {
            program.openProject("Mill Lane");
        } else {
            program.newProject("Mill Lane", ProjectKind::Awkward);
            EXPECT_FALSE(bench.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        }
        gnss.Clock.speedUpPauses(100);
        gnss.Config.FillProfileCombo(kind);
        gnss.Config.SetModel(profile.GNSSModel = model);
        gnss.Config.NormaliseProfile(kind);
        profile.Antenna.AntHeight = 2;
        profile.CorrectionMode = LinkDevice;
        profile.InternetDataPort = 2;
        gnss.SetPlaces(
            [main = receiver.portName(), data = receiver.dataPortName()](int port) { return port == 2 ? data : main; },
            bench.folders.data, [] { return false; });
    }

    /// Enters the dimensions of the antenna, for models whose antenna is in no catalogue.
    void describeAntenna()
    {
        profile.Antenna.AntUser0APCL1 = receiver.world().phaseCentre * 1000;
        profile.Antenna.AntUser0OffsetDesc = "Bottom of the mount";
    }

    void useCaster(CorrectionSource source, quint16 port)
    {
        profile.CorrectionMode = LinkInternet;
        profile.InternetMode = source;
        profile.Ntrip = {"127.0.0.1", port, "HILL", "sesame", "HILL", 2};
        profile.CorrectionMsg = 2; // RTCM 3
    }

    /// Fits the site to the grid. Its axes are those of the grid, rotated by a right angle about the base's mark, which
    /// is point 1.
    void localise()
    {
        program.addPoint("1", baseOnSite, "CTRL");
        program.addPoint("2", {baseOnSite.x + 1000, baseOnSite.y, baseOnSite.z});
        SiteFit fit(bench.project);
        const PntXYZ mark{baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet};
        EXPECT_FALSE(fit.storePair("1", mark, PairBoth));
        EXPECT_FALSE(fit.storePair("2", {mark.x, mark.y + 1000, mark.z}, PairHorizontal));
        EXPECT_FALSE(fit.transformation().SolveFromPairs({}));
        EXPECT_FALSE(fit.recordParameters());
    }

    SurveyorHand &connect()
    {
        gnss.Config.StoreCurrentProfile();
        const bool isBase = kind == InstrumentKind::GnssReference;
        hand.at({}).then([this] { bench.subjects.get<InstrumentTools>().ChooseInstrument(); });
        hand.at("Instrument").tap(isBase ? "GNSS base" : "GNSS rover").tap("Connect");
        if (gnss.Config.Model.RawFormats)
            hand.at("GNSS receiver").see("Start logging").tap("Later");
        if (isBase)
            hand.at("GNSS receiver").see("set its position").press(Qt::Key_Return);
        return hand;
    }

    SurveyorHand &awaitPosition(int solution = SOLUTION_AUTONOMOUS)
    {
        return hand.at({}).until("a position", [this, solution] { return gnss.GetSolutionStatus() >= solution; });
    }

    /// Starts the base, and checks that it reports the true position of its antenna.
    void startBase()
    {
        hand.at("Correction link").tap("Connect").at({});
        hand.until("a broadcast", [this] { return receiver.world().broadcast.has_value(); }).then([this] {
            const ReceiverWorld world = receiver.world();
            EXPECT_LT(world.broadcast->antenna.metresTo(world.antenna()), 0.001);
        });
    }

    /// Taps the value in a row of the settings tree.
    SurveyorHand &tapRow(const QString &label)
    {
        return hand.until("the row " + label, [this, label] {
            const QModelIndex row = rowOf(label);
            if (!row.isValid() || tree()->model().item(row)->IsHidden())
                return false;
            OptionTreeList &list = *tree()->list();
            list.scrollTo(row);
            QTest::mouseClick(
                list.viewport(), Qt::LeftButton, {}, OptionTreeList::valuePlace(list.visualRect(row)).center());
            return true;
        });
    }

    SurveyorHand &typeInRow(const QString &label, const QString &text) { return tapRow(label).type(text); }

    SurveyorHand &chooseInRow(const QString &label, const QString &entry)
    {
        return tapRow(label).until("the entry " + entry, [entry] {
            const QWidget *popup = QApplication::activePopupWidget();
            auto *list = popup ? popup->findChild<QAbstractItemView *>() : nullptr;
            if (!list)
                return false;
            const auto found = list->model()->match(list->model()->index(0, 0), Qt::DisplayRole, entry);
            if (found.isEmpty())
                return false;
            list->setCurrentIndex(found.first());
            QTest::keyClick(list, Qt::Key_Return);
            return true;
        });
    }

    SurveyorHand &seeInRow(const QString &label, const QString &value)
    {
        return hand.until(label + " to show " + value, [this, label, value] {
            const COptionTreeItem *item = rowOf(label).isValid() ? tree()->model().item(rowOf(label)) : nullptr;
            return item && !item->IsHidden() && item->valueText() == value;
        });
    }

    COptionTree *tree() const { return program.app.frame().pages().top()->findChild<COptionTree *>(); }

    QModelIndex rowOf(const QString &label) const
    {
        const COptionTreeModel *rows = tree() ? &tree()->model() : nullptr;
        constexpr auto anywhere = Qt::MatchExactly | Qt::MatchRecursive;
        return rows ? rows->match(rows->index(0, 0), Qt::DisplayRole, label, 1, anywhere).value(0) : QModelIndex();
    }

    void expectPoint(const QString &name, const PntXYZ &place)
    {
        const Pnt point = bench.points.pointRecord(name).value_or(Pnt());
        EXPECT_LT(std::hypot(point.x - place.x, point.y - place.y, point.z - place.z), 0.004) << qPrintable(name);
    }

    QByteArray records() const
    {
        QFile file(bench.project.place().file(".raw"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    std::shared_ptr<Site> site;
    SimulatedReceiver &receiver = site->receiver;
    InstrumentKind kind;
    Program program{site->home.path(), Program::NotStarted};
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    G2 &gnss = bench.subjects.get<GnssTools>().gnss();
    structProfileG2 &profile = gnss.Config.Profile;
};
