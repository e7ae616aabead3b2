#include "exchange/ui/exportxyzpage.h"
#include "exchange/ui/importxyz.h"
#include "points/ui/editpoints.h"
#include "points/ui/finddlg.h"
#include "points/ui/notedlg.h"
#include "points/ui/pointdatabase.h"
#include "project/tests/openproject.h"
#include "support/screencheck.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/tests/kitfixture.h"

#include <QLabel>

#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>

namespace {

struct ContextWithPoints : ProjectWithSystem {
    PointContext context{project, coding, coordSys};

    ContextWithPoints()
    {
        for (const char *code : {"CL", "CREEK", "CURB", "TREE", "WALL"})
            coding.codes().automap().AddCode(code);
        add("1", 21987.310, 48213.764, 12.482, "CURB", "by the gate");
        add("2", 21990.1, 48220, undefined, "TREE");
        context.nextName.SetNextPointIdText("3");
        context.folder = folder.path();
        const auto nothing = [](const QStringList &) {};
        for (const int caption : {text::DatabaseMap, text::DatabaseRotate})
            context.commands.push_back({.caption = caption, .icon = "map", .run = nothing, .page = 1});
        for (const int caption : {text::DatabaseAverage, text::DatabaseOffset, text::DatabaseStake})
            context.commands.push_back({.caption = caption, .icon = "stake", .run = nothing});
    }
    void add(const QString &name, double east, double north, double elevation = undefined, const QString &code = {},
        const QString &note = {})
    {
        Pnt record = namedPoint(name, east, north, elevation, code);
        record.note = note;
        const auto failure = context.points.AddOrReplacePoint({.record = record, .origin = PointOrigin::typed()});
        EXPECT_FALSE(failure) << qPrintable(failure->text);
    }
    QString list(const QByteArray &lines) const
    {
        write("list.csv", lines);
        return file("list.csv");
    }
};

/// Not a KitTest, because the check creates its own windows.
struct PointPages : testing::Test, ContextWithPoints {
    void expectReadable(const QString &name, const std::function<void()> &open)
    {
        EXPECT_EQ(screencheck::run(name, open).join('\n').toStdString(), "");
    }
};

struct PointWindows : KitTest, ContextWithPoints {
    static CXGDialog *page() { return PageStack::of(nullptr).top(); }
    static void pressOk() { page()->okButton()->click(); }
    static void pressCancel() { page()->cancelButton()->click(); }
    static void pressExtra() { page()->extraButton()->click(); }
    static CEditEx *field(const QString &label)
    {
        for (CEditEx *edit : page()->findChildren<CEditEx *>()) {
            if (edit->accessibleName() == label)
                return edit;
        }
        return nullptr;
    }
    static void type(const QString &label, const QString &text)
    {
        ASSERT_NE(field(label), nullptr) << qPrintable(label);
        field(label)->setFocus();
        field(label)->selectAll();
        QTest::keyClicks(field(label), text);
    }
    static CBtn *button(const QString &caption)
    {
        for (CBtn *button : page()->findChildren<CBtn *>()) {
            if (button->text() == caption)
                return button;
        }
        return nullptr;
    }
};

} // namespace

TEST_F(PointPages, AreReadableAtEverySize)
{
    expectReadable("points-new", [&] {
        Pnt point;
        CDlgEditPnts(context).DoModal(point, PointOrigin::typed());
    });
    expectReadable("points-measured", [&] {
        Pnt point(21987.310, 48213.764, 12.482);
        Shot shot{10.5, 91.2, 50.123, 1.5};
        CDlgEditPnts(context).DoModal(point, PointOrigin::measured(PointOrigin::OnGround), 0, &shot);
    });
    expectReadable("points-gnss", [&] {
        Pnt point(21987.310, 48213.764, 12.482);
        GnssPointRecord position;
        position.measuredAntennaHeight = 2;
        CDlgEditPnts(context).DoModal(point, PointOrigin::measured(PointOrigin::OnGround), 0, nullptr, &position);
    });
    expectReadable("points-note", [&] {
        CNoteDlg dialog("1042", {"by the gate"}, PointFiles());
        dialog.showPhotoButtons();
        dialog.DoModal();
    });
    expectReadable("points-list", [&] { CCgPointDBFDlg(context).DoModalInMode(CCgPointDBFDlg::Manage); });
    expectReadable("points-list-more", [&] {
        CCgPointDBFDlg dialog(context);
        for (CBtn *more : dialog.findChildren<CBtn *>()) {
            if (more->text() == "More")
                more->click();
        }
        dialog.DoModal();
    });
    expectReadable("points-choose", [&] { CCgPointDBFDlg(context).DoModalInMode(CCgPointDBFDlg::Pick); });
    expectReadable("points-pick", [&] { PickPointFromList(context, "2"); });
    expectReadable("points-find", [&] { CFindDlg(context, [](const PointCriteria &) { return 0; }).DoModal(); });
    expectReadable("points-import", [&] { CDlgImportXYZ(context).DoModal(); });
    const QString path = list("1,5,6,7,A\n2,5,6\n17,48220.5,21990.25,12.5,TREE:oak\n18,five,6\n");
    expectReadable("points-import-plan", [&] {
        CDlgImportXYZ dialog(context);
        dialog.openFile(path);
        dialog.DoModal();
    });
    expectReadable("points-export", [&] { CDlgExportXYZ(context).DoModal(); });
    expectReadable("points-report", [&] {
        CTextDlg().DoModal(
            "Points", "Points: 2\n\nSmallest coordinates\n  North:    48213.764m", false, "Show this every time");
    });
}

TEST_F(PointWindows, TypedPointsGoIntoTheProject)
{
    runWhileShown({
        [&] {
            type("Northing", "10+5");
            type("Easting", "20");
            const auto isListShown = [&] {
                return std::ranges::any_of(field("Code")->window()->findChildren<GridView *>(), &QWidget::isVisible);
            };
            type("Code", "c");
            EXPECT_EQ(field("Code")->text(), "CL"); // completed from the list of codes
            EXPECT_TRUE(isListShown());
            for (const char *whole : {"cl", "clx"}) {
                type("Code", whole);
                EXPECT_FALSE(isListShown()) << whole << " leaves no choice, and the buttons below the field are needed";
            }
            type("Code", "c");
            pressOk();
        },
        [&] {
            EXPECT_EQ(field("Name")->text(), "4");
            EXPECT_EQ(field("Code")->text(), "CL");
            type("Northing", "1");
            pressOk(); // the easting is missing
        },
        [&] { pressOk(); }, // closes the message
        [&] {
            type("Easting", "2");
            type("Name", "1");
            pressOk();
        },
        [&] { pressExtra(); }, // stores the point under the next free name
        [&] { pressCancel(); },
    });
    EXPECT_EQ(CDlgEditPnts(context).StoreManualPoint(), 2);
    const auto first = context.points.pointRecord("3");
    ASSERT_TRUE(first);
    EXPECT_EQ(first->y, 15);
    EXPECT_EQ(first->code, "CL");
    EXPECT_FALSE(isDefined(first->z));
    EXPECT_EQ(context.points.pointRecord("1")->code, "CURB");
    EXPECT_TRUE(context.points.PointExists("4"));
}

TEST_F(PointWindows, ACodeThatIsTypedInFullIsThatCode)
{
    for (const char *code : {"TREE OAK", "WALL#", "Fußweg", "FUSSWEGS"})
        coding.codes().automap().AddCode(code);
    const std::pair<const char *, const char *> rows[]
        = {{"tree", "TREE"}, {"wall", "WALL"}, {"fußweg", "Fußweg"}, {"fussweg", "FUSSWEGS"}, {"weiß", "WEIß"}};
    for (const auto &[typed, code] : rows) {
        runWhileShown({[&] {
                           type("Code", typed);
                           EXPECT_EQ(field("Code")->text(), code);
                           button("Codes")->click();
                       },
            [&] {
                type("Code", typed);
                EXPECT_EQ(field("Code")->text(), code) << "in the list of codes";
                pressCancel();
            },
            [] { pressCancel(); }});
        CDlgEditPnts(context).StoreManualPoint();
    }
}

TEST_F(PointWindows, AWholeNoteIsStored)
{
    // The longest note that fits, with a blank where the table's first field for it ends.
    const QString words = "SE house corner, behind fence 1 2.5 m; ", note = words + QString(95 - words.size(), 'x');
    QString before = "by the gate";
    for (const auto &[typed, stored] : {std::pair(QString(95, u'ß'), QString(47, u'ß')), {note + "y", note}}) {
        runWhileShown({
            [&] { button(before)->click(); },
            [&] {
                field("Note")->clear();
                for (const QChar letter : typed)
                    field("Note")->insert(letter);
                pressOk();
            },
            [&] { pressOk(); },
        });
        Pnt point = context.points.FindPoint("1")->NewPnt();
        CDlgEditPnts dialog(context);
        dialog.isNewPoint = false;
        ASSERT_EQ(dialog.DoModal(point, PointOrigin::correction()), CXGDialog::Ok);
        EXPECT_EQ(context.points.FindPoint("1")->getNote(), stored);
        before = stored;
    }
    project.OnCloseDocument();
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(context.points.FindPoint("1")->getNote(), before);
}

TEST_F(PointWindows, AStoredPointIsReplacedOnlyAfterTheQuestion)
{
    runWhileShown({
        [&] {
            type("Name", "1");
            pressOk();
        },
        [&] { pressCancel(); },
        [&] { pressOk(); },
        [&] { pressOk(); },
    });
    Pnt point(1, 2, 3);
    CDlgEditPnts dialog(context);
    ASSERT_EQ(dialog.DoModal(point, PointOrigin::typed()), CXGDialog::Ok);
    ASSERT_NE(dialog.storedPoint(), nullptr);
    EXPECT_EQ(dialog.storedPoint()->getName(), "1");
    EXPECT_EQ(context.points.FindPoint("1")->getEasting(), 1);
    EXPECT_EQ(context.points.GetCount(), 2);
}

TEST_F(PointWindows, WhatTheAdvancedPageSaysHoldsForAReplacedPoint)
{
    using Role = EnumSurveyRoleType;
    using Dtm = EnumDTMAttributeType;
    for (const bool isChosen : {false, true}) {
        ASSERT_FALSE(context.points.EditPoint("1", [](CgPointQM &point) {
            point.setRole(Role::controlPoint);
            point.setDTMAttribute(Dtm::ground);
        }));
        QList<std::function<void()>> actions{[&] {
            type("Name", "1");
            if (isChosen)
                button("Advanced")->click();
            pressOk();
        }};
        if (isChosen)
            actions << [] { pressOk(); };
        runWhileShown(actions << [] { pressOk(); }); // replaces the point
        Pnt point(1, 2, 3);
        ASSERT_EQ(CDlgEditPnts(context).DoModal(point, PointOrigin::typed()), CXGDialog::Ok);
        ASSERT_FALSE(project.recompute());
        const CgPointQM *stored = context.points.FindPoint("1");
        EXPECT_EQ(stored->getRole(), isChosen ? Role::userEnteredPoint : Role::controlPoint);
        EXPECT_EQ(stored->getDTMAttribute(), isChosen ? Dtm::determinebyfeature : Dtm::ground);
    }
}

TEST_F(PointWindows, EditingKeepsWhatWasNotTyped)
{
    add("9", 1.23456, 2.34567, 3.45678);
    runWhileShown({
        [&] {
            EXPECT_TRUE(field("Name")->isReadOnly());
            type("Elevation", "4");
            pressOk();
        },
    });
    Pnt point = context.points.FindPoint("9")->NewPnt();
    CDlgEditPnts dialog(context);
    dialog.isNewPoint = false;
    ASSERT_EQ(dialog.DoModal(point, PointOrigin::correction()), CXGDialog::Ok);
    EXPECT_EQ(context.points.FindPoint("9")->getEasting(), 1.23456);
    EXPECT_EQ(context.points.FindPoint("9")->getElevation(), 4);
}

TEST_F(PointWindows, AStoredPointGetsTheNameThatIsTyped)
{
    add("9", 1, 2, 3);
    add("10", 4, 5, 6);
    runWhileShown({
        [&] {
            type("Name", "10");
            pressOk();
        },
        [&] { pressOk(); }, // closes the message that the name is taken
        [&] {
            type("Name", "11");
            pressOk();
        },
    });
    Pnt point = context.points.FindPoint("9")->NewPnt();
    CDlgEditPnts dialog(context);
    dialog.isNewPoint = false;
    dialog.mayRename = true;
    ASSERT_EQ(dialog.DoModal(point, PointOrigin::correction()), CXGDialog::Ok);
    EXPECT_EQ(point.name, "11");
    EXPECT_EQ(context.points.FindPoint("11")->getEasting(), 1);
    EXPECT_EQ(context.points.FindPoint("10")->getEasting(), 4);
    EXPECT_FALSE(context.points.PointExists("9"));
    context.points.UndoLastPoint();
    EXPECT_FALSE(context.points.PointExists("10")) << "the last one that was stored";
}

TEST_F(PointWindows, AnotherNameAloneIsNoChangeToBeTakenBackWhereAttributesAreKept)
{
    CFeatureDB &library = coding.attributes();
    write("library.txt", "$F1\nTREE,\n1,Kind,8,\n");
    ASSERT_TRUE(library.Load(file("library.txt"), folderOfProject() + '/', "Job7"));
    library.SetSelectedFeature({0, {"Oak"}});
    library.PrepareAttributes("9");
    add("9", 1, 2, 3, "TREE");
    const auto rename = [&](const QString &from, const QString &to, const QString &kind) {
        runWhileShown({[] { button("Attributes")->click(); },
            [&] {
                type("Kind", kind);
                pressOk();
            },
            [&] {
                type("Name", to);
                pressOk();
            }});
        Pnt point = context.points.FindPoint(from)->NewPnt();
        CDlgEditPnts dialog(context);
        dialog.isNewPoint = false;
        dialog.mayRename = true;
        ASSERT_EQ(dialog.DoModal(point, PointOrigin::correction()), CXGDialog::Ok);
        EXPECT_EQ(library.FindRecord(to).value_or(FeatureValues()).values.join(' '), kind);
        context.points.UndoLastPoint();
    };
    add("10", 4, 5, 6);
    rename("9", "11", "Oak");
    EXPECT_FALSE(context.points.PointExists("10")) << "the last one that was stored";
    add("10", 4, 5, 6);
    rename("11", "11", "Oak");
    EXPECT_FALSE(context.points.PointExists("10")) << "nothing has changed";
    add("10", 4, 5, 6);
    rename("11", "12", "Elm");
    EXPECT_TRUE(context.points.PointExists("10"));
}

TEST_F(PointWindows, ThePageShowsWhichLineAPointJoins)
{
    const auto isLineOn = [] { return button("Line")->isChecked(); };
    const auto measure = [&](const QList<std::function<void()>> &onPages) {
        runWhileShown(onPages);
        Pnt point(10 + context.points.GetCount(), 2, 3);
        Shot shot;
        ASSERT_EQ(CDlgEditPnts(context).DoModal(point, PointOrigin::measured(PointOrigin::OnGround), 0, &shot),
            CXGDialog::Ok);
    };
    context.coding.topo().ToggleSelectionMode(DrawLine);
    measure({[&] {
        type("Code", "CURB");
        EXPECT_TRUE(isLineOn()) << "it was switched on before the code was known";
        pressOk();
    }});
    measure({[&] {
        EXPECT_TRUE(isLineOn());
        pressOk();
    }});
    measure({[&] {
        type("Code", "CL");
        EXPECT_TRUE(isLineOn());
        button("Line")->click();
        EXPECT_FALSE(isLineOn());
        pressOk();
    }});
    measure({[&] {
        EXPECT_TRUE(isLineOn()) << "the line goes on with the next point";
        button("Arc")->click();
        pressOk();
    }});
    EXPECT_EQ(context.coding.figures().activeFigure()->vertices.size(), 3u);
}

TEST_F(PointWindows, TheHeightOfTheAntennaMovesThePoint)
{
    runWhileShown({
        [&] {
            type("Antenna height", "1.8");
            pressOk();
        },
    });
    Pnt point(1, 2, 30);
    GnssPointRecord position;
    position.measuredAntennaHeight = 2;
    position.height = 500;
    ASSERT_EQ(CDlgEditPnts(context).DoModal(point, PointOrigin::measured(PointOrigin::OnGround), 0, nullptr, &position),
        CXGDialog::Ok);
    EXPECT_NEAR(point.z, 30.2, 1e-9);
    EXPECT_NEAR(position.height, 500.2, 1e-9);
    EXPECT_NEAR(context.points.FindPoint("3")->getElevation(), 30.2, 1e-6);
}

TEST_F(PointWindows, TheListFindsAndDeletes)
{
    for (int i = 10; i < 20; ++i)
        add(QString::number(i), i, i, i, "X");
    CCgPointDBFDlg dialog(context);
    runWhileShown({
        [&] {
            EXPECT_FALSE(button("Edit")->isEnabled());
            dialog.list()->selectRow(0);
            EXPECT_TRUE(button("Edit")->isEnabled());
            button("Find")->click();
        },
        [&] {
            EXPECT_TRUE(field("Names, such as 1-20 35")->hasFocus());
            pressOk();
        },
        [&] { pressOk(); }, // finds nothing again, because nothing was entered
        [&] {
            EXPECT_EQ(dialog.list()->selectionModel()->selectedRows().size(), 1);
            type("Names, such as 1-20 35", "12-14");
            pressOk();
        },
        [&] { pressOk(); }, // three points were found and selected, so OK does nothing
        [&] {
            EXPECT_EQ(dialog.model().rowCount(), 3);
            EXPECT_FALSE(button("Edit")->isEnabled());
            button("Delete")->click();
        },
        [&] { pressOk(); },
        [&] { pressCancel(); },
    });
    dialog.DoModalInMode(CCgPointDBFDlg::Manage);
    EXPECT_EQ(context.points.GetCount(), 9);
    EXPECT_FALSE(context.points.PointExists("13"));

    runWhileShown({
        [&] {
            EXPECT_FALSE(page()->okButton()->isEnabled());
            dialog.list()->selectRow(dialog.model().rowOf("15"));
            pressOk();
        },
    });
    dialog.model().showAll();
    EXPECT_EQ(dialog.DoModalInMode(CCgPointDBFDlg::Pick), CXGDialog::Ok);
    EXPECT_EQ(dialog.pickedPoint(), "15");
}

TEST_F(PointWindows, AnImportAsksAboutLinesThatItLeavesOut)
{
    const QString path = list("17,5,6,7,A\n18,five,6\n1,5,6,7,A\n19,5,6,7,A\n");
    CDlgImportXYZ dialog(context);
    ASSERT_TRUE(dialog.openFile(path));
    runWhileShown({
        [&] { pressOk(); }, [&] { pressCancel(); }, // ends the import at the bad line
    });
    EXPECT_EQ(dialog.DoModal(), CXGDialog::Ok);
    EXPECT_EQ(dialog.storedCount(), 1);
    EXPECT_TRUE(context.points.PointExists("17"));
    EXPECT_FALSE(context.points.PointExists("19"));
    EXPECT_EQ(context.nextName.GetNextPointIdString(), "18");
}

TEST_F(PointWindows, AnImportShowsLettersThatItTakesForWesternOnes)
{
    CDlgImportXYZ dialog(context);
    ASSERT_TRUE(dialog.openFile(list("17,5,6,7,s\xB3up\n")));
    const auto labels = dialog.findChildren<QLabel *>();
    EXPECT_TRUE(std::ranges::any_of(labels, [](const QLabel *label) { return label->text().contains("\"s³up\""); }));
}

// Points that are replaced get their places first.
TEST_F(PointWindows, AnImportThatFillsTheCardTellsWhatHasMoved)
{
    QByteArray lines = "1,5,6,7,A\n";
    for (int i = 1000; i < 6000; ++i)
        lines += QByteArray::number(i) + ",5,6,7,A\n";
    CDlgImportXYZ dialog(context);
    ASSERT_TRUE(dialog.openFile(list(lines)));
    dialog.findChild<SwitchBtn *>()->click();
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{100'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    QString said;
    runWhileShown({
        [&] { pressOk(); },
        [&] {
            for (const QLabel *label : page()->findChildren<QLabel *>())
                said += label->text();
            pressOk();
        },
        [&] { pressCancel(); },
    });
    dialog.DoModal();
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_THAT(said.toStdString(), testing::ContainsRegex("new coordinates: 1 by .*\nThe rest was not imported: "));
    EXPECT_EQ(context.points.pointRecord("1")->y, 5);
    EXPECT_FALSE(context.points.PointExists("1000"));
}

TEST_F(PointWindows, AnImportTakesTheOrderFromTheHeadings)
{
    for (const auto &[line, order] : {std::pair("41,648100,6640100,12\n", 0), {"Name,Easting,Northing\n41,5,6\n", 1}}) {
        CDlgImportXYZ dialog(context);
        ASSERT_TRUE(dialog.openFile(list(line)));
        const auto choices = dialog.findChildren<CComboEx *>();
        const auto choice = std::ranges::find(choices, QString("Order in the file"), &QWidget::accessibleName);
        EXPECT_EQ((*choice)->currentIndex(), order);
    }
}

TEST_F(PointWindows, AnExportSaysWhatItWroteAndWhere)
{
    CDlgExportXYZ dialog(context);
    QStringList said;
    const auto hear = [&] {
        for (const QLabel *label : page()->findChildren<QLabel *>())
            said << label->text();
        pressOk();
    };
    const QString path = folder.filePath("out.txt");
    runWhileShown({hear});
    EXPECT_TRUE(dialog.exportTo(path));
    EXPECT_TRUE(said.join(' ').contains("points (2)")) << qPrintable(said.join(' '));
    EXPECT_TRUE(said.join(' ').contains("Without elevation: point "));
    runWhileShown({hear});
    EXPECT_FALSE(dialog.exportTo(folder.filePath("none/out.txt")));
}
