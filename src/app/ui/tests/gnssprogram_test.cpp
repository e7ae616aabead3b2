#include "app/ui/quillmarkapp.h"
#include "gnss/ui/gnsstools.h"
#include "gnss/ui/measure/gpsmeasuredlg.h"
#include "gnss/ui/measure/gpsoffsetdlg.h"
#include "gnss/ui/measure/t2dialogbar.h"
#include "gnss/ui/receiverwait.h"
#include "nmeasource.h"
#include "project/projectcoding.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/subjects/projecttools.h"
#include "simulatedport.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"

#include <QApplication>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

/// The whole program with a project open, a simulated receiver at its first port, and a surveyor who accepts what every
/// window proposes.
struct GnssInTheProgram : testing::Test {
    GnssInTheProgram()
    {
        program.frame().resize(480, 800);
        program.frame().show();
        accept();
    }
    void accept()
    {
        // Anew each time: a timer rests while a window that it opened is up.
        QTimer::singleShot(30, &surveyor, [this] { accept(); });
        auto *dialog = qobject_cast<CXGDialog *>(top());
        if (!dialog || !dialog->okButton()->isEnabled())
            return;
        if (auto *offset = qobject_cast<CGPSOffsetDlg *>(dialog)) {
            const auto edits = offset->findChildren<CEditEx *>();
            edits[0]->setText("90.0000");
            edits[1]->setText("30");
            edits[2]->setText("-1.5");
        }
        enterValues(*dialog);
        dialog->okButton()->isVisible() ? dialog->okButton()->click() : dialog->cancelButton()->click();
    }
    QWidget *top()
    {
        const auto dialogs = program.frame().findChildren<CXGDialog *>(QString(), Qt::FindDirectChildrenOnly);
        for (auto dialog = dialogs.rbegin(); dialog != dialogs.rend(); ++dialog)
            if ((*dialog)->isVisible())
                return *dialog;
        return nullptr;
    }
    void open()
    {
        program.bench().settings->defaults.horizontalDatum = "UTM83-11";
        ASSERT_TRUE(NewProject(program.bench(), folder.filePath("Harbour")));
        G2 &gnss = (*program.bench().subjects.find<GnssTools>()).gnss();
        gnss.Config.FillProfileCombo(InstrumentKind::GnssRover);
        gnss.Config.Profile.Tolerance = 2; // RTK fixed
        gnss.Config.NormaliseProfile(InstrumentKind::GnssRover);
        gnss.Config.Profile.Antenna.AntHeight = 2;
        gnss.Config.Profile.Antenna.AntUser0OffsetDesc = "Bottom of the mount";
        gnss.SetPlaces([this](int) { return port.name(); }, folder.path(), [] { return false; });
        ASSERT_TRUE(RunReceiverTask(gnss, [&] { gnss.Connect(); }));
        ASSERT_TRUE(QTest::qWaitFor([&] { return gnss.GetSolutionStatus() == SOLUTION_FIXED; }, 5000));
    }
    void measure(int mode)
    {
        auto *bar = qobject_cast<CT2DialogBar *>(program.frame().measuringBar());
        bar->OnModeCommand(mode);
        bar->Measure();
    }

    QTemporaryDir folder;
    NmeaSource source{{.rate = 20}};
    SimulatedPort port{SimulatedPort::Pty, [this] { return source.next().sentences; }, 20};
    CQuillmarkApp program{deviceFolders({{}, folder.path()})};
    std::function<void(CXGDialog &)> enterValues = [](CXGDialog &) {};
    QObject surveyor;
};

} // namespace

// The point beside the pole has its own place; the records keep both, and give the same point when they are computed
// again.
TEST_F(GnssInTheProgram, StoresAPointAndAnotherByOffset)
{
    ASSERT_NO_FATAL_FAILURE(open());
    measure(G2::Topo);
    measure(G2::OffsetPoint);
    const auto occupied = program.bench().points.FindPoint("1"), beside = program.bench().points.FindPoint("2");
    ASSERT_TRUE(occupied);
    ASSERT_TRUE(beside);
    EXPECT_NEAR(occupied->getEasting(), 614924.579, 0.03); // cs2cs EPSG:4979 EPSG:26911
    EXPECT_NEAR(occupied->getNorthing(), 5661002.867, 0.03);
    EXPECT_NEAR(occupied->getElevation(), 1308, 0.05);
    EXPECT_NEAR(beside->getEasting() - occupied->getEasting(), 30, 0.03);
    EXPECT_NEAR(beside->getElevation() - occupied->getElevation(), -1.5, 0.05);
    EXPECT_NEAR(occupied->getLongitude(), -115.359, 1e-6);
    EXPECT_NEAR(beside->getLongitude(), -115.358572, 2e-6); // cs2cs -I for 30 m further east
    EXPECT_NEAR(beside->getLatitude(), 51.088994, 2e-6);

    const PntXYZ before[] = {occupied->NewPnt(), beside->NewPnt()};
    ASSERT_FALSE(program.bench().project.Replay(ReplayMode::RecomputeAll));
    for (int i = 0; i < 2; ++i) {
        const auto again = program.bench().points.pointRecord(QString::number(i + 1));
        ASSERT_TRUE(again);
        EXPECT_NEAR(again->x, before[i].x, 1e-4);
        EXPECT_NEAR(again->y, before[i].y, 1e-4);
        EXPECT_NEAR(again->z, before[i].z, 1e-4);
    }
}

// An antenna height that is corrected while the point is named counts for this point and the next ones.
TEST_F(GnssInTheProgram, TakesTheAntennaHeightTypedWithThePoint)
{
    ASSERT_NO_FATAL_FAILURE(open());
    const double lifted = (*program.bench().subjects.find<GnssTools>()).gnss().Config.Profile.Antenna.AntHeight;
    bool wasTyped = false;
    enterValues = [&](CXGDialog &dialog) {
        for (CEditEx *edit : dialog.findChildren<CEditEx *>())
            if (dialog.helpPage().endsWith("store_edit_points.htm") && edit->isVisible() && edit->text() == "2.000") {
                wasTyped = true;
                edit->selectAll();
                QTest::keyClicks(edit, "1.8");
            }
    };
    measure(G2::Topo);
    ASSERT_TRUE(wasTyped);
    EXPECT_NEAR(
        (*program.bench().subjects.find<GnssTools>()).gnss().Config.Profile.Antenna.AntHeight, lifted - 0.2, 1e-9);
    ASSERT_TRUE(program.bench().points.FindPoint("1"));
    EXPECT_NEAR(program.bench().points.FindPoint("1")->getElevation(), 1308.2, 0.05);
    ASSERT_FALSE(program.bench().project.Replay(ReplayMode::RecomputeAll));
    EXPECT_NEAR(program.bench().points.FindPoint("1")->getElevation(), 1308.2, 0.05);
}
