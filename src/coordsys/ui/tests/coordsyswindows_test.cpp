#include "coordsys/tests/fakehost.h"
#include "coordsys/ui/datumshiftdlg.h"
#include "coordsys/ui/geocalcdlg.h"
#include "coordsys/ui/geocsdetailsdlg.h"
#include "coordsys/ui/geocslistdlg.h"
#include "coordsys/ui/geopredefdlg.h"
#include "coordsys/ui/geoselectdlg.h"
#include "support/screencheck.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/lists/optiontree.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

namespace {

struct CoordSysWindows : testing::Test {
    QTemporaryDir folder;
    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    CSurveyUtility utility;
    FakeHost host{positions};

    void SetUp() override
    {
        ASSERT_FALSE(positions.SetMappingFolder(folder.path()));
        ASSERT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", folder.filePath("egm96.gtx")));
        host.project = {"UTM83-11", "egm96.gtx", {}};
        host.list = QStringList{"UTM83-11", "UTM83-12", "CA83-VI", "S-JTSK.KROVAK"};
        host.calculator = {"LL84", "Ellipsoidal", "UTM83-11", "egm96.gtx"};
    }
    void expectReadable(const QString &name, const std::function<void()> &open)
    {
        EXPECT_EQ(screencheck::run(name, open).join('\n').toStdString(), "");
    }
};

} // namespace

/// Converts a position. Returns the fields of the typed position, then those of the result.
static QList<CEditEx *> convertSomewhere(CGeoCalcDlg &dialog)
{
    const auto edits = dialog.findChildren<CEditEx *>();
    edits[0]->setText("49.15N");
    edits[1]->setText("116.30W");
    edits[2]->setText("500");
    dialog.okButton()->click();
    return edits;
}

TEST_F(CoordSysWindows, AreReadableAtEverySize)
{
    expectReadable("coordsys-select", [&] { CGeoSelectDlg(positions, host, utility).DoModal(); });
    host.project = {"S-JTSK.KROVAK", "Ellipsoidal", {}};
    expectReadable("coordsys-select-shift", [&] { CGeoSelectDlg(positions, host, utility).DoModal(); });
    expectReadable("coordsys-shift", [] { DatumShiftDlg(geodesy::datumShiftsAt(23029, {38.88, -6.97})).choose(); });
    expectReadable("coordsys-list", [&] { CGeocsListDlg(dictionary, utility, host.list, "UTM83-12").DoModal(); });
    expectReadable("coordsys-predefined", [&] { CGeoPredefDlg(dictionary, utility, "UTM83-11").DoModal(); });
    expectReadable("coordsys-search", [&] {
        CGeoPredefDlg dialog(dictionary, utility, "UTM83-11");
        dialog.findChild<CEditEx *>()->setText("lambert 93");
        dialog.DoModal();
    });
    expectReadable("coordsys-new", [&] { CGeocsDetailsDlg(dictionary, utility, SystemEditor::New).DoModal(); });
    expectReadable(
        "coordsys-copy", [&] { CGeocsDetailsDlg(dictionary, utility, SystemEditor::Copy, "OSGB36.BNG").DoModal(); });
    expectReadable(
        "coordsys-view", [&] { CGeocsDetailsDlg(dictionary, utility, SystemEditor::View, "CA83-VI").DoModal(); });
    expectReadable("coordsys-calculator", [&] {
        CGeoCalcDlg dialog(positions, host, utility);
        convertSomewhere(dialog);
        dialog.DoModal();
    });
    expectReadable(
        "coordsys-calculator-systems", [&] { CGeoCalcSelectDlg(positions, utility, host.calculator).DoModal(); });
}

TEST_F(CoordSysWindows, AConvertedPositionGoesWhenAnotherIsTyped)
{
    CGeoCalcDlg dialog(positions, host, utility);
    const QList<CEditEx *> edits = convertSomewhere(dialog);
    ASSERT_NE(edits[3]->text(), "");
    QTest::keyClicks(edits[0], "1");
    for (int i = 3; i < 6; ++i)
        EXPECT_EQ(edits[i]->text(), "");
    EXPECT_NE(edits[1]->text(), "");
}

TEST_F(CoordSysWindows, ASearchBeginsWithItsFirstMatch)
{
    CGeoPredefDlg dialog(dictionary, utility, "GDA2020.MGA-55"); // a system far down in its group
    dialog.resize(480, 800);
    dialog.show();
    QCoreApplication::processEvents();
    auto *list = dialog.findChild<GridView *>();
    ASSERT_LT(list->visualRect(list->model()->index(0, 0)).top(), 0);
    dialog.findChild<CEditEx *>()->setText("PL-2000");
    QCoreApplication::processEvents();
    EXPECT_EQ(list->visualRect(list->model()->index(0, 0)).top(), 0);
}

// Returns the row with this label that holds a value; nullptr if there is none.
static COptionTreeItem *valueRow(COptionTree &tree, const QString &label)
{
    const std::function<COptionTreeItem *(const std::vector<std::unique_ptr<COptionTreeItem>> &)> find
        = [&](const auto &items) -> COptionTreeItem * {
        for (const auto &item : items) {
            if (item->GetLabelText() == label && item->GetItemType() != COptionTreeItem::Plain)
                return item.get();
            if (COptionTreeItem *below = find(item->children()))
                return below;
        }
        return nullptr;
    };
    COptionTreeItem *found = nullptr;
    for (int row = 0; row < tree.model().rowCount() && !found; ++row)
        found = find(tree.model().item(tree.model().index(row, 0))->children());
    return found;
}

TEST_F(CoordSysWindows, MakeANewSystem)
{
    CGeocsDetailsDlg dialog(dictionary, utility, SystemEditor::New);
    auto *tree = dialog.findChild<COptionTree *>();
    const auto enter = [&](const QString &label, const QVariant &value) {
        COptionTreeItem *found = valueRow(*tree, label);
        ASSERT_TRUE(found) << qPrintable(label);
        ASSERT_TRUE(tree->model().enter(found, value)) << qPrintable(label);
        QCoreApplication::processEvents();
    };
    enter("Name", "SITE"); // gets its colon and number automatically
    enter("Semi-major axis", "6378137");
    enter("Semi-minor axis or 1/f", "298.257223563");
    enter("Shift to WGS 84", 1);
    enter("Projection", 3);
    enter("Origin longitude", "9d");
    enter("Origin latitude", "0");
    enter("False easting", "500000");
    enter("False northing", "0");
    QTimer::singleShot(0, [] {
        for (QWidget *window : QApplication::allWidgets())
            if (auto *prompt = qobject_cast<CPrompt *>(window))
                prompt->EndDialog(CXGDialog::Ok);
    });
    dialog.okButton()->click();
    EXPECT_FALSE(dialog.WasSaved());
    EXPECT_EQ(tree->GetSelectedItem()->GetLabelText(), "Scale");
    enter("Scale", "0.9996");
    dialog.okButton()->click();
    ASSERT_TRUE(dialog.WasSaved());
    const auto point = dictionary.open("SITE:1")->fromWgs84({50, 9});
    EXPECT_NEAR(point->x, 500000, 1e-4);
}

TEST_F(CoordSysWindows, TheKeyPadSaysHowALongitudeIsRead)
{
    CGeocsDetailsDlg dialog(dictionary, utility, SystemEditor::Copy, "CA83-VI");
    dialog.show();
    auto *tree = dialog.findChild<COptionTree *>();
    ASSERT_TRUE(valueRow(*tree, "Origin longitude"));
    tree->list()->startEditing(tree->model().indexOf(valueRow(*tree, "Origin longitude")));
    QCoreApplication::processEvents();
    auto *edit = tree->findChild<QLineEdit *>();
    ASSERT_TRUE(edit);
    for (const auto &[typed, reading] :
        {std::pair("13.5", "E13°50'00.00000\""), {"13.5d", "E13°30'00.00000\""}, {"13x", ""}}) {
        edit->selectAll();
        QTest::keyClicks(edit, typed);
        EXPECT_EQ(KeyPadSheet::readingOf(*edit), reading) << typed;
    }
}

TEST_F(CoordSysWindows, SaveTheValueThatIsStillBeingTyped)
{
    {
        SystemEditor editor(dictionary, utility, SystemEditor::Copy, "UTM83-11");
        editor.setName("SITE:1");
        ASSERT_FALSE(editor.save());
    }
    CGeocsDetailsDlg dialog(dictionary, utility, SystemEditor::Edit, "SITE:1");
    dialog.resize(480, 800);
    dialog.show();
    dialog.activateWindow();
    QCoreApplication::processEvents();
    auto *tree = dialog.findChild<COptionTree *>();
    tree->list()->startEditing(tree->model().indexOf(tree->GetSelectedItem())); // the description is selected
    QCoreApplication::processEvents();
    auto *edit = tree->findChild<QLineEdit *>();
    ASSERT_TRUE(edit);
    edit->setText("North yard");
    QTimer::singleShot(0, [] {
        for (QWidget *window : QApplication::allWidgets())
            if (auto *prompt = qobject_cast<CPrompt *>(window))
                prompt->EndDialog(CXGDialog::Ok);
    });
    dialog.okButton()->click();
    ASSERT_TRUE(dialog.WasSaved());
    EXPECT_EQ(dictionary.find("SITE:1")->description, "North yard");
}
