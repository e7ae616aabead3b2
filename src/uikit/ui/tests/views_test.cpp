#include "support/screencheck.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/bars/xgtoolbar.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/tipwnd.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/resultpage.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/lists/foldertree.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/lists/optiontree.h"
#include "uikit/ui/tests/kitfixture.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/screenbuffer.h"

#include <QDir>
#include <QLabel>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QSortFilterProxyModel>
#include <QTemporaryDir>
#include <QToolButton>

class Views : public KitTest {
protected:
    static void tapAt(QAbstractItemView &view, const QModelIndex &index, double part = 0.5)
    {
        const QRect place = view.visualRect(index);
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {},
            place.topLeft() + QPoint(int(place.width() * part), place.height() / 2));
    }
};

TEST_F(Views, AGridSelectsRowsTurnsBoxesAndIsTypedInto)
{
    RowModel rows({"Point", "Use", "Height"});
    rows.setEditable(2);
    for (int i = 0; i < 5; ++i) {
        rows.addRow({QString::number(i), {}, "1.500"}, i);
        rows.setChecked(i, 1, false);
    }
    CXGDialog dialog;
    auto *grid = new GridView(&rows);
    dialog.setContent(grid);
    int chosen = -1;
    QObject::connect(grid, &GridView::chosen, [&](int row) { chosen = row; });
    runWhileShown({[&] {
        tapAt(*grid, rows.index(2, 0));
        EXPECT_EQ(grid->selectedRow(), 2);
        tapAt(*grid, rows.index(3, 1));
        EXPECT_TRUE(rows.isChecked(3, 1));
        EXPECT_EQ(grid->selectedRow(), 3);

        grid->setCurrentIndex(rows.index(3, 2));
        grid->edit(grid->currentIndex());
        QTest::keyClicks(QApplication::focusWidget(), "1.62");
        press(Qt::Key_Return);
        QApplication::processEvents();
        EXPECT_EQ(rows.text(3, 2), "1.62");
        EXPECT_EQ(chosen, -1);
        press(Qt::Key_Return);
        EXPECT_EQ(chosen, 3);
        press(Qt::Key_End);
        EXPECT_EQ(grid->currentIndex(), rows.index(4, 0)) << "not along the row, away from its name";
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
    grid->setModel(nullptr);
}

TEST_F(Views, ColumnsThatDoNotFitShareRowsOfTwoLines)
{
    RowModel rows({"Name", "Northing", "Easting", "Elevation", "Code", "Note"});
    rows.addRow({"1001", "18572806.456", "2017469.123", "4291.339", "KERB", "by the gate"});
    QSortFilterProxyModel sorted;
    sorted.setSourceModel(&rows);
    GridView grid(&sorted, &window);
    grid.horizontalHeader()->setSortIndicator(0, Qt::AscendingOrder);
    grid.setSortable(true);
    grid.setTwoLines({0, 4}, {1, 2, 3});
    grid.resize(480, 400);
    grid.show();
    QApplication::processEvents();
    QRegion taken;
    for (const int column : {4, 1, 2, 3}) {
        const QRect place = grid.visualRect(sorted.index(0, column));
        const QString text = rows.text(0, column);
        EXPECT_TRUE(grid.viewport()->rect().contains(place)) << column;
        EXPECT_FALSE(taken.intersects(place)) << column;
        EXPECT_GE(place.width(), QFontMetrics(Theme::current().font(18)).horizontalAdvance(text)) << column;
        taken += place;
    }

    // A tap sorts by the touched caption, although one section contains all captions.
    QHeaderView *headings = grid.horizontalHeader();
    const QPoint easting(grid.visualRect(sorted.index(0, 2)).center().x(), headings->height() * 3 / 4);
    for (const auto order : {Qt::AscendingOrder, Qt::DescendingOrder}) {
        QTest::mouseClick(headings->viewport(), Qt::LeftButton, {}, easting);
        EXPECT_EQ(sorted.sortColumn(), 2);
        EXPECT_EQ(sorted.sortOrder(), order);
    }

    grid.setTwoLines({0}, {1, 2, 3}, {4});
    EXPECT_LE(grid.visualRect(sorted.index(0, 4)).right(), grid.viewport()->width()) << "stays in sight";
    EXPECT_GT(grid.visualRect(sorted.index(0, 1)).y(), grid.visualRect(sorted.index(0, 4)).y());
    grid.setTwoLines({0, 4}, {1, 2, 3});

    grid.resize(800, 400);
    QApplication::processEvents();
    EXPECT_EQ(grid.visualRect(sorted.index(0, 4)).y(), grid.visualRect(sorted.index(0, 1)).y());
    EXPECT_FALSE(grid.isColumnHidden(4));
}

TEST_F(Views, TheArrowOfTheSortedColumnStandsBesideItsCaption)
{
    RowModel rows({"Project", "Size", "Last change"});
    rows.addRow({"Mill", "12 kB", "Today"});
    QSortFilterProxyModel sorted;
    sorted.setSourceModel(&rows);
    GridView grid(&sorted, &window);
    grid.setSortable(true);
    grid.show();
    const QHeaderView *headings = grid.horizontalHeader();
    for (const int width : {480, 230}) { // on the narrow screen the caption has two lines
        grid.resize(width, 400);
        grid.sortByColumn(2, Qt::AscendingOrder);
        QApplication::processEvents();
        EXPECT_EQ(grid.captionOf(2).contains('\n'), width == 230);
        const QRect section(headings->sectionViewportPosition(2), 0, headings->sectionSize(2), headings->height() - 2);
        const QRect inside = grid.insideOf(section, 2);
        const QImage seen = headings->viewport()->grab(inside).toImage();
        const int arrow = seen.width() - 20;
        for (int y = 0; y < seen.height(); ++y)
            for (int x = arrow - 5; x < arrow; ++x)
                ASSERT_EQ(seen.pixelColor(x, y), Theme::current().colour(Tone::Surface))
                    << width << ": " << x << ", " << y;
    }
}

TEST_F(Views, ColumnsThatWouldScrollStandCloserBelowCaptionsOfTwoLines)
{
    RowModel rows({"DESIGN-STA", "SIDE", "STAKED-OFFSET", "FILL+/CUT-", "STAKED-z", "DESIGN-z", "STAKED-DESC"});
    rows.addRow({"1230.000", "Right", "5.000", "-0.050", "48.708", "48.657", "by the gate"});
    GridView grid(&rows, &window);
    grid.resize(460, 400);
    grid.show();
    QApplication::processEvents();
    const QFontMetrics metrics(Theme::current().font(18));
    for (const int column : {1, 2, 3, 4, 5}) {
        const QRect place = grid.visualRect(rows.index(0, column));
        EXPECT_LE(place.right(), grid.viewport()->width()) << column;
        EXPECT_GE(grid.insideOf(place, column).width(), metrics.horizontalAdvance(rows.text(0, column))) << column;
        EXPECT_GE(grid.insideOf(place, column).width(), metrics.size(0, grid.captionOf(column)).width()) << column;
    }
    EXPECT_EQ(grid.captionOf(3), "FILL+/\nCUT-");

    grid.resize(1280, 400);
    QApplication::processEvents();
    EXPECT_EQ(grid.captionOf(3), "FILL+/CUT-");
}

TEST_F(Views, ASettingsTreeEditsValuesInTheirPlace)
{
    CXGDialog dialog;
    auto *tree = new COptionTree;
    COptionTreeItem *group = tree->addGroup("Names");
    auto *check = tree->addCheck(group, "Letters", false);
    auto *list = tree->addCombo(group, "Order", {"North", "East"});
    auto *edit = tree->addEdit(group, "Lowest", "1", {}, COptionTreeItemEdit::Number);
    auto *locked = tree->addCheck(group, "Locked", false);
    locked->SetReadOnly(true);
    dialog.setContent(tree);
    QStringList emitted;
    QObject::connect(tree, &COptionTree::committed, [&](COptionTreeItem *item) { emitted << item->GetLabelText(); });
    const auto at = [&](COptionTreeItem *item) { return tree->model().indexOf(item); };
    runWhileShown({[&] {
        tapAt(*tree->list(), at(check), 0.2); // a tap on the label selects the row, one on the value changes it
        EXPECT_EQ(tree->GetSelectedItem(), check);
        EXPECT_FALSE(check->GetCheck());
        tapAt(*tree->list(), at(check), 0.9);
        EXPECT_TRUE(check->GetCheck());
        tapAt(*tree->list(), at(locked), 0.9);
        EXPECT_FALSE(locked->GetCheck());

        tapAt(*tree->list(), at(edit), 0.9);
        QTest::keyClicks(QApplication::focusWidget(), "2,5");
        press(Qt::Key_Return);
        QApplication::processEvents();
        EXPECT_EQ(edit->GetEditText(), "2.5");

        tree->SetSelectedItem(list);
        tree->list()->setFocus();
        press(Qt::Key_Space);
        QApplication::processEvents();
        auto *combo = tree->findChild<CComboEx *>();
        ASSERT_TRUE(combo);
        ASSERT_TRUE(combo->view()->isVisible());
        QTest::keyClick(combo->view(), Qt::Key_Down);
        QTest::keyClick(combo->view(), Qt::Key_Return);
        QApplication::processEvents();
        EXPECT_EQ(list->valueText(), "East");
        EXPECT_EQ(emitted.join(' '), "Letters Lowest Order");

        tapAt(*tree->list(), at(group));
        EXPECT_FALSE(tree->isExpanded(group));
        tree->setExpandQuestion([](COptionTreeItem *) { return false; });
        tapAt(*tree->list(), at(group));
        EXPECT_FALSE(tree->isExpanded(group));
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}

TEST_F(Views, AGroupOpenedAtTheLowerEdgeShowsWhatItHolds)
{
    CXGDialog dialog;
    auto *tree = new COptionTree;
    std::array<COptionTreeItem *, 12> groups{}, settings{};
    for (int i = 0; i < 12; ++i) {
        groups[i] = tree->addGroup(QString::number(i), false);
        settings[i] = tree->addCheck(groups[i], "Setting", false);
        tree->addCheck(groups[i], "Hidden", false)->SetHidden(true);
    }
    dialog.setContent(tree);
    runWhileShown({[&] {
        const OptionTreeList &list = *tree->list();
        const QPoint lowest(20, list.viewport()->height() - 4);
        const int group = list.indexAt(lowest).row();
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, lowest);
        EXPECT_TRUE(tree->isExpanded(groups[group]));
        EXPECT_TRUE(list.viewport()->rect().contains(list.visualRect(tree->model().indexOf(settings[group])).center()));
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}

TEST_F(Views, ABarTurnsEnterAndEscapeIntoCommandsWhileItsKeysAreActive)
{
    CXGToolbar bar(&window);
    CEditEx *point = bar.addEdit("Point");
    CEditEx *code = bar.addEdit("Code");
    bar.setGeometry(0, 0, 480, 136);
    bar.show();
    QList<int> commands;
    QObject::connect(&bar, &CXGToolbar::commandGiven, [&](int command) { commands << command; });
    point->setFocus();
    press(Qt::Key_Return);
    press(Qt::Key_Escape);
    EXPECT_TRUE(commands.isEmpty());
    EXPECT_FALSE(code->hasFocus());

    point->setFocus();
    bar.setKeysActive(true);
    bar.setDefaultControl(code, 55);
    press(Qt::Key_Return);
    EXPECT_TRUE(code->hasFocus());
    press(Qt::Key_Return);
    press(Qt::Key_Escape);
    EXPECT_EQ(commands, (QList<int>{55, CXGToolbar::Escape}));

    bar.setDefaultControl(nullptr);
    bar.addButton("Turn left", {}, 1);
    CBtn *store = bar.addButton("Store", {}, 2);
    store->setRole(CBtn::Primary);
    press(Qt::Key_Return);
    EXPECT_TRUE(store->hasFocus()) << "it passes over the others";
}

TEST_F(Views, TheActionAndTheWayOutShareTheLastRowOfABar)
{
    CXGToolbar bar(&window);
    bar.addRow(new QLabel("A to B"));
    bar.addEdit("From");
    bar.addEdit("To");
    const CBtn *store = bar.addButton("Store", "check-lg", 1);
    bar.addButton("Report", "journal-text", 2);
    const CBtn *done = bar.addButton({}, "x-lg", 3);
    bar.show();
    for (int width = 360; width <= 800; width += 8) {
        bar.resize(width, bar.heightForWidth(width));
        EXPECT_EQ(store->y(), done->y()) << width;
        EXPECT_GE(done->width(), Theme::smallestTarget) << width;
    }
}

TEST_F(Views, ALongNameOnAButtonMovesNothingInItsBar)
{
    CXGToolbar bar(&window);
    bar.addEdit("Point");
    CBtn *code = bar.addButton("KERB", "tag", 1);
    code->setShowsName();
    CBtn *last = bar.addButton({}, "star", 2);
    bar.show();
    bar.resize(480, bar.sizeHint().height());
    QApplication::processEvents();
    const QRect before = last->geometry();
    code->setText("KERB FACE OF GRANITE ON CONCRETE");
    QApplication::processEvents();
    EXPECT_EQ(last->geometry(), before);
    EXPECT_EQ(code->cutText(), "") << "it may end in dots";
}

TEST_F(Views, AHeldButtonShowsItsTipInsteadOfClicking)
{
    CBtn button("Info", {}, &window);
    button.setTip("More about it");
    button.setGeometry(8, 8, 100, 64);
    button.show();
    int clicks = 0;
    int holds = 0;
    QObject::connect(&button, &CBtn::clicked, [&] { ++clicks; });
    QObject::connect(&button, &CBtn::held, [&] { ++holds; });
    tap(&button);
    EXPECT_EQ(clicks, 1);
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return holds == 1; }));
    EXPECT_TRUE(window.findChild<CTipWnd *>());
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(CTipWnd::place({100, 20}, {40, 10}, {480, 800}), QRect(0, 0, 100, 20));
    EXPECT_EQ(CTipWnd::place({100, 20}, {300, 200}, {480, 800}), QRect(200, 180, 100, 20));
}

TEST_F(Views, FilesAreOpenedSavedAndProtected)
{
    QTemporaryDir folder;
    for (int i = 0; i < 10'000; ++i) {
        QFile file(folder.filePath(QString("p%1.csv").arg(i, 5, 10, QChar('0'))));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    }
    QDir(folder.path()).mkdir("Mill Lane");
    {
        CFileBrowseQM browser;
        browser.SetPattern("*.csv");
        browser.SetStartFolder(folder.path());
        runWhileShown({[&] {
            EXPECT_EQ(browser.folder(), folder.path() + '/');
            EXPECT_EQ(browser.files()->model()->rowCount(), 10'000);
            EXPECT_FALSE(browser.okButton()->isEnabled());
            tapAt(*browser.files(), browser.files()->model()->index(3, 0));
            tap(browser.okButton());
        }});
        EXPECT_EQ(browser.DoModal(), CXGDialog::Ok);
        EXPECT_EQ(browser.path(), folder.filePath("p00003.csv"));
    }
    const auto save = [&](const QString &typed, int options, QList<std::function<void()>> answers) {
        CFileBrowse browser;
        browser.SetOptions(CFileBrowse::Save | options);
        browser.SetPattern("*.csv");
        browser.SetStartFolder(folder.path());
        browser.SetFileName("C:\\old\\report");
        QList<std::function<void()>> actions{[&, typed] {
            EXPECT_EQ(static_cast<QLineEdit *>(QApplication::focusWidget())->selectedText(), "report");
            if (!typed.isEmpty())
                QTest::keyClicks(QApplication::focusWidget(), typed);
            tap(stack.top()->okButton());
        }};
        runWhileShown(actions + answers);
        return browser.DoModal() == CXGDialog::Ok ? browser.GetChosenName() + ' ' + browser.GetFileExt()
                                                  : QString("cancelled");
    };
    const auto first = [&] { tap(stack.top()->okButton()); };
    const auto second = [&] { tap(stack.top()->cancelButton()); };
    EXPECT_EQ(save("", 0, {}), "report.csv csv");
    EXPECT_EQ(save("a:b", 0, {second, second}), "cancelled");
    EXPECT_EQ(save("p00001", 0, {second, second}), "cancelled");
    EXPECT_EQ(save("p00001", CFileBrowse::MayReplace, {first}), "p00001.csv csv");
    EXPECT_EQ(save("p00001", CFileBrowse::MayReplace, {second, second}), "cancelled");
    EXPECT_EQ(save("Mill Lane.", CFileBrowse::MayReplace, {}), "Mill Lane. ");
}

TEST_F(Views, AFileIsSavedInANewFolder)
{
    QTemporaryDir stick;
    CFileBrowse browser;
    browser.SetOptions(CFileBrowse::Save);
    browser.SetPattern("*.csv");
    browser.SetStartFolder(stick.path());
    browser.SetFileName("mill");
    const auto answer = [this](const char *name) {
        return [this, name] {
            QTest::keyClicks(QApplication::focusWidget(), name);
            tap(stack.top()->okButton());
        };
    };
    runWhileShown({[&] { tap(stack.top()->extraButton()); }, answer("Back/Mill"),
        [&] { tap(stack.top()->cancelButton()); }, // closes the message
        answer("Back"), [&] { tap(stack.top()->okButton()); }});
    ASSERT_EQ(browser.DoModal(), CXGDialog::Ok);
    EXPECT_EQ(browser.GetPathName(), stick.filePath("Back/mill.csv"));
}

TEST_F(Views, AFolderOpensByATapOnItsName)
{
    QTemporaryDir stick;
    QDir(stick.path()).mkpath("Survey/March");
    CFileBrowseQM browser;
    browser.SetStartFolder(stick.path());
    runWhileShown({[&] {
        FolderTree &folders = *browser.folders();
        const QModelIndex survey = folders.model()->index(0, 0, folders.currentIndex());
        ASSERT_TRUE(folders.viewport()->rect().intersects(folders.visualRect(survey)));
        tapAt(folders, survey);
        EXPECT_EQ(browser.folder(), stick.path() + "/Survey/");
        const QModelIndex march = folders.model()->index(0, 0, survey);
        EXPECT_TRUE(folders.viewport()->rect().contains(folders.visualRect(march).center()))
            << "what is in it is in sight";
        tap(browser.cancelButton());
    }});
    browser.DoModal();
}

TEST_F(Views, AFileOfAnOlderDeviceIsReadBeforeItIsOpened)
{
    QTemporaryDir folder;
    QFile file(folder.filePath("old.csv"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("1,M\xFChle\r\n");
    file.close();
    CFileBrowseQM browser;
    browser.SetOptions(CFileBrowse::Open | CFileBrowse::CanView);
    browser.SetStartFolder(folder.path());
    runWhileShown({[&] {
                       tapAt(*browser.files(), browser.files()->model()->index(0, 0));
                       tap(browser.extraButton());
                   },
        [&] {
            const auto *lines = stack.top()->findChild<QPlainTextEdit *>();
            EXPECT_TRUE(lines && lines->toPlainText().startsWith(QStringLiteral("1,Mühle")));
            tap(stack.top()->cancelButton());
        },
        [&] { tap(browser.cancelButton()); }});
    EXPECT_EQ(browser.DoModal(), CXGDialog::Cancel);
}

TEST_F(Views, IconsAndBuffersKeepTheirColours)
{
    EXPECT_FALSE(icons::pixmap("rover", 24, Qt::red).isNull());
    EXPECT_TRUE(icons::pixmap("no such icon", 24, Qt::red).isNull());
    const QImage icon = icons::pixmap("check-circle-fill", 32, QColor(10, 200, 30)).toImage();
    EXPECT_EQ(icon.pixelColor(16, 3), QColor(10, 200, 30));

    CSTScreenBuffer buffer;
    buffer.Create(5, 2);
    EXPECT_EQ(buffer.rowWidth(), 8);
    QImage picture(4, 4, QImage::Format_RGB32);
    picture.fill(QColor(238, 0, 0));
    buffer.Create(picture, 0.5);
    EXPECT_EQ(buffer.image().size(), QSize(2, 2));
    buffer.replaceColour(QColor(238, 0, 0), Qt::white);
    EXPECT_EQ(buffer.image().pixelColor(1, 1), QColor(Qt::white));
    EXPECT_FALSE(buffer.LoadBmp("/no/such/file"));

    CBitmapDC dc(6, 6, Qt::blue);
    dc.painter().fillRect(0, 0, 3, 3, Qt::red);
    const QImage drawn = dc.Close().toImage();
    EXPECT_EQ(drawn.pixelColor(1, 1), QColor(Qt::red));
    EXPECT_EQ(drawn.pixelColor(5, 5), QColor(Qt::blue));
    EXPECT_TRUE(dc.Close().isNull());
}

TEST(ResultPages, ALargeFigureLeavesItsNameWhole)
{
    ResultSheet sheet = ResultSheet::ofReport("Top surface: Ground\nFill (top is below): 161.5 CubeFt(US)\nNet: 1 cut\n"
                                              "Points in it, by code: KERB 112, CHANNEL 96, DITCH 31, BANKFOOT 30");
    sheet.enlarge("Fill (top is below): %1");
    ASSERT_EQ(sheet.figures.size(), 1);
    sheet.figures.append({"Area", "57586.69 sq ft (1.3220 acres)", "on the ground"});
    const QString remark = "Control points in Ground: 2. Targets on walls and roofs are no ground.";
    const ResultSheet remarks = ResultSheet::ofReport("Ground\n" + remark + "\nPoints left out: 3");
    EXPECT_EQ(remarks.text(), "Ground\n" + remark + "\nPoints left out 3") << "a sentence is not cut at its colon";
    const QStringList found = screencheck::run("result", [&] { ResultPage("Computed volume", sheet).DoModal(); });
    EXPECT_EQ(found.join('\n').toStdString(), "");
}
