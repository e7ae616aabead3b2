#include "coordsys/projectconverter.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "gnss/ui/gnssinstrument.h"
#include "gnss/ui/gnssmenupages.h"
#include "gnss/ui/measure/gnsscells.h"
#include "gnss/ui/measure/gnssmodes.h"
#include "gnss/ui/measure/gpsmeasuredlg.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/profile/gpsautorecordpage.h"
#include "gnss/ui/profile/gpsreceiverpage.h"
#include "gnss/ui/profile/gpstolerancepage.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/status/gpsinfodlg.h"
#include "gnss/ui/status/gpsskyplotdlg.h"
#include "instrument/instruments.h"
#include "instrument/ui/instprofdlg.h"
#include "instrument/ui/observationtoolbar.h"
#include "instrument/ui/t2dialogbar.h"
#include "nmeasource.h"
#include "project/tests/projectfixture.h"
#include "simulatedport.h"
#include "support/screencheck.h"
#include "text_coordsys.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_instrument.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"
#include "units/surveyutility.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

/// A host without a project, with a coordinate system for the zone of the simulated receiver.
struct Host : GnssHost {
    Host()
    {
        EXPECT_TRUE(dictionary.openFolder(folder.path()));
        const auto opened = ProjectConverter::open(dictionary, {"UTM83-11", CLoadStr(text::NoGeoidModel), {}});
        converter = std::get<std::shared_ptr<const ProjectConverter>>(opened);
    }
    bool ApplyProjectSystem() override { return true; }
    std::shared_ptr<const ProjectConverter> Converter() const override { return converter; }
    const LocalTransformation &Localization() const override { return localization; }
    const CSurveyUtility &Units() const override { return units; }
    const CogoScale &Scale() const override { return scale; }
    QString GetNextPointId() const override { return "1042"; }
    QString GetTopoDescription() const override { return "CURB"; }
    void WriteLine(const QString &) override { }
    void SaveSettings() override { }
    void PlaySoundEvent(int) override { }

    QTemporaryDir folder;
    geodesy::Dictionary dictionary;
    std::shared_ptr<const ProjectConverter> converter;
    LocalTransformation localization;
    CSurveyUtility units;
    CogoScale scale;
};

/// A window for dialogs. screencheck::run() creates its own.
struct Window : QWidget {
    Window()
    {
        resize(480, 800);
        show();
    }
    PageStack stack{this};
};

struct GnssWindows : testing::Test {
    GnssWindows()
    {
        gnss.Config.CreateDefaultProfiles(0);
        gnss.Config.FillProfileCombo(InstrumentKind::GnssRover);
        gnss.Config.NormaliseProfile(InstrumentKind::GnssRover);
        gnss.Config.Profile.Antenna.AntHeight = 2;
        gnss.SetPlaces([this](int) { return port.name(); }, host.folder.path(), [] { return false; });
        instruments.setCurrent(&rover);
    }
    CT2DialogBar *newBar()
    {
        auto *bar = new CT2DialogBar(instruments);
        bar->CreateButtons({.type = InstrumentKind::GnssRover,
            .makeCells = [this] { return new GnssCells(context); },
            .modesHelpPage = "gps_measure_modes.htm"});
        return bar;
    }
    void connectReceiver()
    {
        Window window;
        ASSERT_TRUE(RunReceiverTask(gnss, [this] { gnss.Connect(); }));
    }
    static void expectReadable(const QString &name, const std::function<void()> &open)
    {
        EXPECT_EQ(screencheck::run(name, open).join('\n').toStdString(), "");
    }
    /// Calls `act` with the prompt or dialog that opens next.
    template <class Dialog> static void withNext(std::function<void(Dialog &)> act)
    {
        auto *timer = new QTimer(qApp);
        QObject::connect(timer, &QTimer::timeout, timer, [timer, act] {
            for (QWidget *widget : QApplication::allWidgets())
                if (auto *dialog = qobject_cast<Dialog *>(widget); dialog && dialog->isVisible()) {
                    timer->stop();
                    timer->deleteLater();
                    act(*dialog);
                    return;
                }
        });
        timer->start(20);
    }

    NmeaSource source{{.rate = 20}};
    SimulatedPort port{SimulatedPort::Pty, [this] { return source.next().sentences; }, 20};
    Host host;
    G2 gnss{host};
    Office office;
    CQuillmarkDoc project{office.settings, office.settingsFile(), office.surveyor};
    BaseQuestions nobody;
    BaseController base{{gnss, host, project, nobody, [](const G2Task &) { return false; }}};
    GnssContext context{gnss, host, base};
    GnssInstrument rover{context};
    Instruments instruments;
    GnssModes modes{instruments, context, [](const Reading &, const StoreOptions &) { return false; }};
};

/// Shows a bar in the same way as the main frame.
void showBar(QWidget *bar, bool isBeside)
{
    CXGDialog page;
    page.SetHeaderStyle(CXGDialog::NoButtons);
    auto *frame = new QWidget;
    auto *layout = new QVBoxLayout(frame);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(bar, 0, isBeside ? Qt::AlignRight : Qt::Alignment());
    if (isBeside)
        bar->setFixedSize(Theme::current().measuringBarWidth(), 416);
    else
        layout->addStretch();
    page.setContent(frame);
    page.DoModal();
}

} // namespace

TEST_F(GnssWindows, AreReadableAtEverySizeWithoutAReceiver)
{
    expectReadable("gnss-receiver", [&] { CPageGPSCfgSen(context).DoModal(); });
    expectReadable("gnss-antenna", [&] { CPageGPSCfgAnt(context).DoModal(); });
    expectReadable("gnss-auto-record", [&] { CPageGPSCfgAuto(gnss.Config, host.units).DoModal(); });
    expectReadable("gnss-tolerances", [&] { CPageGPSCfgTol(gnss.Config, host.units, 2).DoModal(); });
    expectReadable("gnss-offset", [&] { CGPSOffsetDlg(host.units).DoModal(); });
    expectReadable("gnss-profile-menu", [&] { EditProfiles(context); });
    expectReadable("gnss-bar-off", [&] { showBar(newBar(), true); });
    gnss.Config.SetModel(0x80001); // a model whose antenna is known
    gnss.Config.Profile.GNSSModel = 0x80001;
    gnss.Config.NormaliseProfile(InstrumentKind::GnssRover);
    gnss.Config.Profile.Antenna.AntModel = 114;
    expectReadable("gnss-antenna-known", [&] { CPageGPSCfgAnt(context).DoModal(); });
    expectReadable("gnss-tolerances-logging", [&] { CPageGPSCfgTol(gnss.Config, host.units, 2).DoModal(); });
    expectReadable("instrument", [&] {
        const auto profiles = [&] { return gnss.Config.FillProfileCombo(InstrumentKind::GnssRover); };
        CInstProfDlg(
            {{.type = InstrumentKind::GnssRover,
                 .caption = CLoadStr(text::KindRover),
                 .icon = "rover",
                 .profiles = profiles},
                {.type = InstrumentKind::None, .caption = CLoadStr(text::KindNone), .icon = "slash-circle"}},
            InstrumentKind::GnssRover, [](InstrumentKind) {}, [] { return true; }, [] { return true; })
            .Run();
    });
}

TEST_F(GnssWindows, AreReadableAtEverySizeWithAReceiver)
{
    connectReceiver();
    ASSERT_TRUE(QTest::qWaitFor([&] { return gnss.GetSolutionStatus() == SOLUTION_FIXED; }, 5000));
    expectReadable(
        "gnss-measure", [&] { CGPSMeasureDlg(context).RunForKind({}, [](const Reading &) { return true; }); });
    expectReadable("gnss-position", [&] { CGPSDlgDatumInfo(context).DoModal(); });
    expectReadable("gnss-information", [&] { CGPSDlgInfo(gnss).DoModal(); });
    expectReadable("gnss-sky", [&] { CGPSDlgSkyPlot(gnss).DoModal(); });
    expectReadable("gnss-satellites", [&] {
        CGPSDlgSkyPlot dialog(gnss);
        dialog.SetMode(CGPSDlgSkyPlot::List);
        dialog.DoModal();
    });
    expectReadable("gnss-tasks", [&] { ShowTaskMenu(context); });
    expectReadable("gnss-modes", [&] { std::unique_ptr<CT2DialogBar>(newBar())->ChooseMeasureMode(); });
    expectReadable("gnss-bar", [&] { showBar(newBar(), true); });
    expectReadable("gnss-readout", [&] {
        auto *readout = new CObservationToolbar(11);
        readout->SetDisplayMode(CObservationToolbar::Gnss, {{"N", "E", "Elev."}});
        readout->SetPageValues(0, {{{"5661002.874"}, {"614924.581"}, {"1308.004"}}});
        showBar(readout, false);
    });
}

// An offset that cannot be read must not count as zero.
TEST_F(GnssWindows, RefuseAnOffsetThatCannotBeRead)
{
    Window window;
    CGPSOffsetDlg dialog(host.units);
    const auto edits = dialog.findChildren<CEditEx *>();
    ASSERT_EQ(edits.size(), 3);
    edits[0]->setText("90.0000");
    edits[1]->setText("3o.5"); // the letter o instead of a zero
    edits[2]->setText("-1.2");
    bool wasTold = false;
    withNext<CPrompt>([&](CPrompt &prompt) {
        wasTold = true;
        prompt.EndDialog(CXGDialog::Ok);
    });
    QTimer::singleShot(0, &dialog, [&] {
        dialog.okButton()->click();
        EXPECT_TRUE(wasTold);
        EXPECT_TRUE(dialog.isVisible());
        edits[1]->setText("30.5");
        dialog.okButton()->click();
    });
    EXPECT_EQ(dialog.DoModal(), CXGDialog::Ok);
    EXPECT_NEAR(dialog.offset().azimuth, 90, 1e-9);
    EXPECT_NEAR(dialog.offset().horizontalDistance, 30.5, 1e-9);
    EXPECT_NEAR(dialog.offset().verticalDifference, -1.2, 1e-9);
}

// If the surveyor goes back from the name of the point, the measured position is kept.
TEST_F(GnssWindows, KeepTheMeasuredPositionUntilItIsStored)
{
    connectReceiver();
    Window window;
    std::vector<Reading> offered;
    CGPSMeasureDlg dialog(context);
    const auto take = [&](const Reading &reading) {
        offered.push_back(reading);
        return offered.size() > 1;
    };
    QTimer press;
    QObject::connect(&press, &QTimer::timeout, [&] {
        if (dialog.okButton()->isEnabled())
            dialog.okButton()->click();
    });
    press.start(50);
    EXPECT_EQ(dialog.RunForKind({}, take), CXGDialog::Ok);
    ASSERT_EQ(offered.size(), 2u);
    EXPECT_EQ(offered[0].place.x, offered[1].place.x);
    EXPECT_NEAR(offered[0].place.x, 614924.58, 0.1); // computed with cs2cs EPSG:4979 EPSG:26911
    EXPECT_NEAR(offered[0].place.y, 5661002.87, 0.1);
    EXPECT_FALSE(gnss.IsMeasuring());
}

// For instance because the project closes or a tool ends during an occupation.
TEST_F(GnssWindows, EndAnOccupationThatIsCancelledFromOutside)
{
    connectReceiver();
    Window window;
    ASSERT_TRUE(QTest::qWaitFor([&] { return rover.live().has_value(); }, 15000));
    int readings = 0, ends = 0;
    rover.measure(
        {}, [&](const Reading &) { return ++readings > 0; }, [&](const auto &) { ++ends; });
    EXPECT_FALSE(gnss.IsMeasuring()) << "measure() returns at once";
    withNext<CGPSMeasureDlg>([&](CGPSMeasureDlg &) { rover.cancel(); });
    ASSERT_TRUE(QTest::qWaitFor([&] { return ends > 0; }, 15000));
    EXPECT_EQ(readings, 0);
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(gnss.IsMeasuring());
    EXPECT_FALSE(window.stack.top());

    port.vanish();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !rover.live(); }, 15000));
    EXPECT_FALSE(instruments.canMeasure());
}

TEST_F(GnssWindows, RefuseTolerancesThatNoPositionKeeps)
{
    Window window;
    gnss.Config.SetModel(0x80001); // a model with raw data logging
    gnss.Config.Profile.Tolerances[1].PostProcess = true;
    CPageGPSCfgTol page(gnss.Config, host.units, 1);
    auto *tree = page.findChild<COptionTree *>();
    const auto enter = [&](int label, const QString &value) {
        for (int group = 0; group < tree->model().rowCount(); ++group)
            for (const auto &row : tree->model().item(tree->model().index(group, 0))->children())
                if (row->GetLabelText() == CLoadStr(label))
                    return tree->model().enter(row.get(), value);
        return false;
    };
    ASSERT_TRUE(enter(text::PdopLimit, "0.5"));
    const structToleranceG2 &set = gnss.Config.Profile.Tolerances[1];
    withNext<CPrompt>([](CPrompt &prompt) { prompt.EndDialog(CXGDialog::Ok); });
    QTimer::singleShot(0, &page, [&] {
        page.okButton()->click();
        EXPECT_TRUE(page.isVisible());
        EXPECT_EQ(set.PDOP, 4);
        EXPECT_EQ(tree->GetSelectedItem()->GetLabelText(), CLoadStr(text::PdopLimit));
        enter(text::PdopLimit, "2.5");
        enter(text::HorizontalLimit, "2cm");
        enter(text::TimeWith6Satellites, "+7");
        page.okButton()->click();
    });
    EXPECT_EQ(page.DoModal(), CXGDialog::Ok);
    EXPECT_EQ(set.PDOP, 2.5);
    EXPECT_NEAR(set.StdDevHorz, 0.02, 1e-9);
    EXPECT_EQ(set.PPTime6SV, 7);
}

TEST_F(GnssWindows, ConnectAndDisconnectFromTheReceiverPage)
{
    Window window;
    CPageGPSCfgSen page(context);
    CEditEx *edit = page.findChildren<CEditEx *>().first();
    edit->setText("dev/ttyUSB3");
    edit->setModified(true);
    withNext<CPrompt>([&](CPrompt &prompt) { prompt.EndDialog(CXGDialog::Ok); });
    QTimer::singleShot(0, &page, [&] {
        page.okButton()->click(); // the address is refused
        EXPECT_FALSE(gnss.IsConnected());
        edit->setText(port.name());
        edit->setModified(true);
        page.okButton()->click();
    });
    page.DoModal();
    EXPECT_EQ(gnss.Config.Profile.Devices.address(gnss.Config.Profile.ReceiverPort.Port), port.name());
    EXPECT_TRUE(gnss.IsReceiverResponding());
}

TEST_F(GnssWindows, EachPortKeepsTheDeviceThatWasTypedForIt)
{
    Window window;
    CPageGPSCfgSen page(context);
    CEditEx *edit = page.findChildren<CEditEx *>().first();
    auto *ports = page.findChildren<CComboEx *>().at(3);
    const auto choose = [&](int port) {
        ports->SelectData(port);
        emit ports->activated(ports->currentIndex());
    };
    for (const int port : {1, 2}) {
        choose(port);
        edit->setText(QStringLiteral("/dev/ttyUSB%1").arg(port));
        edit->setModified(true);
    }
    choose(1);
    EXPECT_EQ(edit->text(), "/dev/ttyUSB1");
    choose(2);
    EXPECT_EQ(edit->text(), "/dev/ttyUSB2");
}

TEST_F(GnssWindows, TheReceiverPageHasThePathOfTheMakersProgram)
{
    Window window;
    gnss.Config.SetModel(gnss.Config.Profile.GNSSModel = 0x200002);
    CPageGPSCfgSen page(context);
    QTimer::singleShot(0, &page, [&] {
        CEditEx *path = page.findChildren<CEditEx *>().last();
        EXPECT_TRUE(path->isVisible());
        path->setText(" /opt/utility ");
        page.cancelButton()->click();
    });
    page.DoModal();
    EXPECT_EQ(gnss.Config.Services.ReceiverUtility, "/opt/utility");
}

TEST(ObservationToolbar, HasOneMorePageWhileStaking)
{
    CObservationToolbar bar(99);
    const std::vector<CObservationToolbar::Labels> pages(4);
    bar.SetLive(true); // without an instrument there is nothing to stake with
    EXPECT_EQ(bar.pageCount(), 0);
    bar.SetLive(false);
    bar.SetDisplayMode(CObservationToolbar::Gnss, pages);
    bar.ShowPage(4);
    EXPECT_EQ(bar.page(), 0);
    bar.SetLive(true);
    EXPECT_EQ(bar.displayMode(), CObservationToolbar::GnssStaking);
    EXPECT_EQ(bar.page(), 4);
    bar.SetDisplayMode(CObservationToolbar::NoDisplay, {}); // as if the cable had been pulled out
    EXPECT_EQ(bar.pageCount(), 0);
    bar.SetDisplayMode(CObservationToolbar::TotalStation, std::vector<CObservationToolbar::Labels>(3));
    EXPECT_EQ(bar.displayMode(), CObservationToolbar::TotalStationStaking);
    EXPECT_EQ(bar.page(), 3);
    bar.SetDisplayMode(CObservationToolbar::Gnss, pages);
    bar.SetLive(false);
    EXPECT_EQ(bar.pageCount(), 4);
    EXPECT_EQ(bar.page(), 0);
}
