#include "support/screencheck.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/bars/xgtoolbar.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/buttonbar.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/lists/foldertree.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/lists/optiontree.h"
#include "uikit/ui/lists/searchedlist.h"
#include "uikit/ui/tests/kitfixture.h"

#include <QDir>
#include <QScrollBar>
#include <QScroller>
#include <QTemporaryDir>

namespace {

/// Sends taps through the native window, where real taps arrive. The window accepts the focus, like the main frame of
/// the program.
class Taps : public KitTest {
protected:
    Taps() { window.setFocusPolicy(Qt::StrongFocus); }
    ~Taps() override { tapguard::setDelay(0); }

    void touch(const QWidget *widget, QPoint at)
    {
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, widget->mapTo(&window, at));
    }
    void touch(const QWidget *widget) { touch(widget, widget->rect().center()); }

    void touchKeys(const QStringList &captions)
    {
        for (const QString &caption : captions) {
            const auto buttons = window.findChildren<CBtn *>();
            const auto key = std::ranges::find_if(buttons, [&](const CBtn *button) {
                return button->isVisible() && (button->text() == caption || button->accessibleName() == caption);
            });
            ASSERT_NE(key, buttons.end()) << qPrintable(caption);
            touch(*key);
        }
    }

    void picture(const QString &name)
    {
        if (const QString folder = qEnvironmentVariable("QUILLMARK_PICTURES"); !folder.isEmpty())
            window.grab().save(QStringLiteral("%1/%2-%3.png").arg(folder, name).arg(window.width()));
    }
};

} // namespace

TEST_F(Taps, ThePadReplacesTheValueOfTheTappedFieldAndGoesOn)
{
    for (const QSize size : {QSize(1280, 800), QSize(800, 480), QSize(480, 800)}) {
        SCOPED_TRACE(size.width());
        window.resize(size);
        CXGDialog dialog;
        CEditEx *height = dialog.form()->addNumber("Antenna height", "2.000", "m");
        CEditEx *code = dialog.form()->addText("Code", "OLD");
        dialog.ShowModeless();
        QApplication::processEvents();
        touch(height);
        picture("pad-numbers");
        if (const KeyPadSheet *sheet = KeyPadSheet::shownIn(&window)) {
            const QWidget *ok = dialog.okButton();
            EXPECT_FALSE(sheet->geometry().intersects({ok->mapTo(&window, QPoint()), ok->size()}));
        }
        touchKeys({"3", ".", "5", "Next"});
        EXPECT_EQ(height->text(), "3.5");
        EXPECT_TRUE(code->hasFocus());
        touchKeys({"E", "P"});
        picture("pad-letters");
        if (const KeyPadSheet *sheet = KeyPadSheet::shownIn(&window)) {
            EXPECT_EQ(screencheck::problems(*sheet), QStringList());
        }
        if (KeyPadSheet::shownIn(&window)) {
            touchKeys({"Next"});
            EXPECT_TRUE(KeyPadSheet::shownIn(&window)) << "the page's way out lies below the key";
            touchKeys({"Done"});
        }
        EXPECT_EQ(code->text(), "EP");
        EXPECT_FALSE(KeyPadSheet::shownIn(&window));
    }
}

TEST_F(Taps, OneTapLeavesTheOpenPadAndPressesTheButton)
{
    for (const QSize size : {QSize(800, 480), QSize(480, 800)}) {
        window.resize(size);
        CXGDialog dialog;
        CEditEx *height = dialog.form()->addNumber("Antenna height", "2.000", "m");
        int presses = 0;
        QObject::connect(dialog.okButton(), &CBtn::clicked, &window, [&presses] { ++presses; });
        dialog.ShowModeless();
        QApplication::processEvents();
        touch(height);
        ASSERT_TRUE(KeyPadSheet::shownIn(&window));
        tapguard::setDelay(60'000); // a new guard treats the key pad as if it had been open for a while
        touch(dialog.okButton());
        EXPECT_EQ(presses, 1) << size.width();
        tapguard::setDelay(0);
    }
}

TEST_F(Taps, ThePadTypesIntoARowOfATree)
{
    CXGDialog dialog;
    auto *tree = new COptionTree;
    auto *age = tree->addEdit(tree->addGroup("GNSS"), "Age", "5.0", {}, COptionTreeItemEdit::Number);
    dialog.setContent(tree);
    dialog.ShowModeless();
    QApplication::processEvents();
    const QRect row = tree->list()->visualRect(tree->model().indexOf(age));
    touch(tree->list()->viewport(), OptionTreeList::valuePlace(row).center());
    touchKeys({"1", "2", "Done"});
    EXPECT_EQ(age->GetEditText(), "12");
    EXPECT_TRUE(dialog.hasOpenEdit());
}

TEST_F(Taps, WhatHasJustAppearedIgnoresTheSecondTap)
{
    tapguard::setDelay(60'000);
    CPrompt question("Points");
    runWhileShown({[&] {
        touch(question.okButton());
        tapguard::setDelay(0);
        touch(question.cancelButton());
    }});
    EXPECT_EQ(question.AskYesNo("Delete 5 points?"), 0);

    tapguard::setDelay(1);
    runWhileShown({[&] {
        EXPECT_TRUE(QTest::qWaitFor([] { return !tapguard::isGuarding(); }));
        touch(question.okButton());
    }});
    EXPECT_EQ(question.AskYesNo("Delete 5 points?"), 1);
}

TEST_F(Taps, APageThatEndsTakesNoSecondTap)
{
    struct Page : CXGDialog {
        int stored = 0;
        void OnOK() override
        {
            ++stored;
            CXGDialog::OnOK();
        }
    } page;
    runWhileShown({[&] {
        tapguard::setDelay(60'000); // a new guard treats the page as if it had been open for a while
        touch(page.okButton());
        touch(page.okButton()); // a second tap while the page was storing, handled before the page has closed
    }});
    EXPECT_EQ(page.DoModal(), CXGDialog::Ok);
    EXPECT_EQ(page.stored, 1);
}

TEST_F(Taps, KeysCountAtOnceButNotOnWhatHasJustAppeared)
{
    QLineEdit field(&window);
    CBtn button("Toggle", {}, &window);
    button.setCheckable(true);
    field.show();
    button.show();
    int steps = 0;
    QObject::connect(&button, &CBtn::clicked, [&] { ++steps; });
    const auto send = [&](Qt::Key key, const QString &text, int repeats) {
        QWindow *frame = window.windowHandle();
        QTest::simulateEvent(frame, true, key, {}, text, false);
        for (int i = 0; i < repeats; ++i)
            QTest::simulateEvent(frame, true, key, {}, text, true);
        QTest::simulateEvent(frame, false, key, {}, text, false);
    };
    tapguard::setDelay(60'000);
    button.setFocus();
    send(Qt::Key_Return, "\r", 20);
    EXPECT_EQ(steps, 1) << "held";
    send(Qt::Key_Return, "\r", 0);
    EXPECT_EQ(steps, 2) << "struck twice";
    field.setFocus();
    for (const char *digit : {"1", "0", "0"})
        send(Qt::Key(*digit), digit, 20);
    EXPECT_EQ(field.text(), "100") << "held digits do not repeat";
    send(Qt::Key_Backspace, "\b", 1);
    EXPECT_EQ(field.text(), "1") << "Backspace does";
    field.setText("4711");
    field.home(false);
    send(Qt::Key_Delete, {}, 1);
    send(Qt::Key_Delete, {}, 0);
    EXPECT_EQ(field.text(), "1") << "and so does Delete";
    field.end(false);

    tapguard::startForTaps();
    send(Qt::Key_Backspace, "\b", 0);
    EXPECT_EQ(field.text(), "") << "the key pad has moved, but not the focus";
    button.setFocus();
    send(Qt::Key_W, "w", 0); // stands for a key that opens a page
    tapguard::start();
    send(Qt::Key_Return, "\r", 0);
    EXPECT_EQ(steps, 2) << "it has only just appeared";
    field.setFocus();
    send(Qt::Key_W, "w", 0);
    for (const char *digit : {"4", "4"})
        send(Qt::Key(*digit), digit, 0);
    EXPECT_EQ(field.text(), "44") << "an entry loses nothing, and the key that opened the page is not typed";
}

TEST_F(Taps, AListFindsWhatIsTypedQuickly)
{
    RowModel rows({"Point"});
    for (int number = 0; number < 200; ++number)
        rows.addRow({QString::number(number)});
    GridView list(&rows, &window);
    list.show();
    list.setFocus();
    tapguard::setDelay(60'000);
    for (const char digit : {'1', '1', '5'})
        QTest::keyClick(window.windowHandle(), digit);
    EXPECT_EQ(list.selectedRow(), 115);
}

TEST_F(Taps, TheKeyForAcceptGivesTheFilledAnswer)
{
    struct Map : KitServices {
        bool FindShortcut(KeyId action, int key) const override { return action == KeyId::Accept && key == Qt::Key_F6; }
    } map;
    for (const int yesIsDefault : {0, 1}) {
        runWhileShown({[&] { press(Qt::Key_F6); }});
        EXPECT_EQ(CPrompt("Points").AskYesNo("Replace 1042?", yesIsDefault), yesIsDefault);
    }
}

TEST_F(Taps, KeysReachNothingBelowADialog)
{
    auto *below = new QLineEdit(&window);
    below->show();
    CXGDialog dialog;
    CEditEx *name = dialog.form()->addText("Name");
    dialog.ShowModeless();
    below->setFocus();
    press(Qt::Key_7);
    EXPECT_EQ(below->text(), "");
    EXPECT_EQ(name->text(), "7");
}

TEST_F(Taps, EnterInTheFieldOfABarOnlyEndsTheEntry)
{
    struct Frame : QWidget {
        using QWidget::QWidget;
        int keys = 0;
        void keyPressEvent(QKeyEvent *) override { ++keys; }
    } frame(&window);
    CEditEx *name = (new CXGToolbar(&frame))->addEdit("Point", "1");
    frame.show();
    name->setFocus();
    press(Qt::Key_Return);
    EXPECT_EQ(frame.keys, 0);
    EXPECT_FALSE(name->hasFocus());
}

TEST_F(Taps, ClosingAsksOnlyWhenSomethingWasTyped)
{
    CXGDialog dialog;
    dialog.form()->addText("Name", "1");
    dialog.ShowModeless();
    press(Qt::Key_7);
    runWhileShown({[&] { touchKeys({"Go back"}); }});
    EXPECT_FALSE(stack.confirmClose());
    EXPECT_EQ(stack.top(), &dialog);
    dialog.findChild<QLineEdit *>()->setModified(false);
    EXPECT_TRUE(stack.confirmClose());
}

TEST_F(Taps, ASearchedListGivesTheRowThatIsSeen)
{
    ListChoice choice{.title = "Code", .columns = {"Code"}, .rows = {}};
    for (int number = 20; number > 0; --number)
        choice.rows.append({{QStringLiteral("C%1").arg(number)}, number});
    choice.makeNew = [](const QString &searched) { return QVariant("new " + searched); };
    const auto choose = [&](const QString &words, const QString &button) {
        runWhileShown({[&] {
            stack.top()->findChild<SearchedList *>()->searchField()->setText(words);
            touchKeys({button});
            stack.top()->okButton()->isEnabled() || button == "New" ? void() : stack.cancelAll();
        }});
        return chooseFromList(choice).value_or(QVariant()).toString();
    };
    const QString use = "Use";
    EXPECT_EQ(choose("c1", use), "1");
    EXPECT_EQ(choose("17", use), "17");
    EXPECT_EQ(choose("7", use), ""); // both C7 and C17 match
    EXPECT_EQ(choose("OAK", "New"), "new OAK");
}

TEST_F(Taps, AFormScrollsByADragOnItsFieldsAndButtons)
{
    CXGDialog dialog;
    int presses = 0;
    CBtn *button = dialog.form()->addButtons({{"Codes", {}}}).first();
    QObject::connect(button, &CBtn::clicked, button, [&presses] { ++presses; });
    CEditEx *name = dialog.form()->addText("Name", "1042");
    CEditEx *code = dialog.form()->addText("Code", "KERB");
    CComboEx *side = dialog.form()->addCombo("Side", {"Left", "Right"});
    for (int number = 0; number < 20; ++number)
        dialog.form()->addText(QString::number(number));
    dialog.setFirstField(name);
    dialog.ShowModeless();
    name->selectAll();
    QApplication::processEvents();
    const QScrollBar &bar = *dialog.form()->verticalScrollBar();
    for (QWidget *from : std::initializer_list<QWidget *>{button, name, code, side, code->parentWidget()}) {
        SCOPED_TRACE(from->metaObject()->className());
        dialog.form()->verticalScrollBar()->setValue(0);
        const QPoint start = from->mapTo(&window, QPoint(6, from->height() / 2));
        QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, start);
        for (const int way : {10, 30, 20, 30}) // the way leads back onto the button, too
            QTest::mouseMove(window.windowHandle(), start - QPoint(0, way));
        QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, start - QPoint(0, 30));
        EXPECT_EQ(bar.value(), 30);
        EXPECT_TRUE(name->hasFocus());
        EXPECT_EQ(name->selectedText(), "1042");
    }
    EXPECT_EQ(presses, 0);
    dialog.form()->verticalScrollBar()->setValue(0);
    touch(button);
    EXPECT_EQ(presses, 1);
    touch(code);
    EXPECT_EQ(code->selectedText(), "KERB");
}

TEST_F(Taps, WhatIsTypedAfterAChoiceGoesIntoTheFieldsThatItShows)
{
    CXGDialog dialog;
    CForm *form = dialog.form();
    CEditEx *station = form->addText("Station", "1");
    const QList<CBtn *> ways = form->addButtons({{"Point", {}}, {"Azimuth", {}}});
    CEditEx *point = form->addText("Backsight point", "2"), *azimuth = form->addText("Azimuth", "45");
    form->setShown(azimuth, false);
    for (CBtn *way : ways) {
        way->setCheckable(true);
        QObject::connect(way, &CBtn::clicked, way, [=] {
            form->setShown(point, way == ways.first());
            form->setShown(azimuth, way == ways.last());
        });
    }
    dialog.setFirstField(station);
    dialog.ShowModeless();
    QApplication::processEvents();
    for (const auto &[way, field] : {std::pair(ways.last(), azimuth), {ways.first(), point}}) {
        touch(way);
        QApplication::processEvents();
        press(Qt::Key_7);
        EXPECT_EQ(field->text(), "7");
    }
    EXPECT_EQ(station->text(), "1");
}

TEST_F(Taps, ADragScrollsAndChoosesNothing)
{
    RowModel rows({"Point"});
    for (int number = 0; number < 50; ++number)
        rows.addRow({QString::number(number)});
    GridView list(&rows, &window);
    list.resize(480, 600);
    list.show();
    QApplication::processEvents();
    const auto drag = [&](int way) {
        const QPoint from(200, 300);
        QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, from);
        for (int step = 1; step <= 4; ++step)
            QTest::mouseMove(window.windowHandle(), from + QPoint(0, way * step / 4));
        QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, from + QPoint(0, way));
    };
    list.selectRow(1);
    drag(-200);
    EXPECT_EQ(list.verticalScrollBar()->value(), 200);
    EXPECT_EQ(list.selectedRow(), 1);
    drag(150);
    EXPECT_EQ(list.verticalScrollBar()->value(), 50);
    EXPECT_EQ(list.selectedRow(), 1);
    drag(8); // a gloved finger moves a little during a tap
    EXPECT_EQ(list.selectedRow(), list.rowAt(300 - list.horizontalHeader()->height()));
}

TEST_F(Taps, AFingerOnATouchScreenScrollsAndTapsToo)
{
    RowModel rows({"Point"});
    for (int number = 0; number < 50; ++number)
        rows.addRow({QString::number(number)});
    GridView list(&rows, &window);
    list.resize(480, 600);
    list.show();
    list.selectRow(1);
    QApplication::processEvents();
    QPointingDevice *screen = QTest::createTouchDevice();
    const auto touch = [&] { return QTest::touchEvent(window.windowHandle(), screen); };
    const QPoint from(200, 400);
    touch().press(0, from);
    for (int way = 20; way <= 200; way += 20) {
        QTest::qWait(10);
        touch().move(0, from - QPoint(0, way));
    }
    touch().release(0, from - QPoint(0, 200));
    EXPECT_GT(list.verticalScrollBar()->value(), 100);
    EXPECT_EQ(list.selectedRow(), 1);

    QTest::qWait(50);
    QScroller::scroller(list.viewport())->stop();
    const int row = list.rowAt(400 - list.horizontalHeader()->height());
    touch().press(0, from);
    touch().release(0, from);
    EXPECT_EQ(list.selectedRow(), row);
}

TEST_F(Taps, AFingerScrollsAFormByItsFields)
{
    CXGDialog dialog;
    CEditEx *name = dialog.form()->addText("Name", "1042");
    CEditEx *code = dialog.form()->addText("Code", "KERB");
    for (int number = 0; number < 20; ++number)
        dialog.form()->addText(QString::number(number));
    dialog.setFirstField(name);
    dialog.ShowModeless();
    QApplication::processEvents();
    QPointingDevice *screen = QTest::createTouchDevice();
    const auto touch = [&] { return QTest::touchEvent(window.windowHandle(), screen); };
    const QPoint from = code->mapTo(&window, code->rect().center());
    touch().press(0, from);
    touch().release(0, from);
    EXPECT_EQ(code->selectedText(), "KERB");
    EXPECT_TRUE(KeyPadSheet::shownIn(&window));
    name->setFocus();
    touch().press(0, from);
    for (int way = 20; way <= 100; way += 20) {
        QTest::qWait(10);
        touch().move(0, from - QPoint(0, way));
    }
    touch().release(0, from - QPoint(0, 100));
    EXPECT_GT(dialog.form()->verticalScrollBar()->value(), 50);
    EXPECT_TRUE(name->hasFocus());
}

TEST_F(Taps, AnInputThatIsTooLongIsRefusedNotCut)
{
    CDlgPromptInput box;
    box.lines = {"Name of the line"};
    box.value = QString(81, u'x');
    runWhileShown({[&] { press(Qt::Key_Return); },
        [&] {
            EXPECT_NE(stack.top(), &box);
            press(Qt::Key_Return);
        },
        [&] {
            box.inputField()->setText(QString(80, u'y'));
            touch(box.okButton());
        }});
    EXPECT_EQ(box.DoModal(), CXGDialog::Ok);
    EXPECT_EQ(box.value, QString(80, u'y'));
}

TEST_F(Taps, ANoticeLetsTapsThroughAndGoes)
{
    PassingNotice::showText("1042 stored");
    const auto *notice = window.findChild<PassingNotice *>();
    ASSERT_TRUE(notice && notice->isVisible());
    EXPECT_EQ(window.childAt(notice->geometry().center()), nullptr);
    EXPECT_TRUE(QTest::qWaitFor([&] { return notice->isHidden(); }, 30'000));

    CXGDialog dialog;
    dialog.form()->addNumber("Height");
    dialog.ShowModeless();
    for (const QSize size : {QSize(480, 800), QSize(800, 480), QSize(1280, 800)}) {
        window.resize(size);
        PassingNotice::showText("1042 stored, and a line of some length with it");
        picture("notice-on-page");
        for (const QWidget *part : {static_cast<QWidget *>(dialog.findChild<CXGHeader *>()),
                 static_cast<QWidget *>(dialog.findChild<ButtonBar *>())})
            EXPECT_FALSE(notice->geometry().intersects(part->geometry()));
    }
    dialog.EndModeless();
    stack.ground = [] { return QRect(0, 180, 360, 400); }; // the map between its bars
    PassingNotice::showText("1042 stored, and a line of some length with it");
    EXPECT_TRUE(stack.ground().contains(notice->geometry()));

    dialog.ShowModeless();
    auto *field = dialog.form()->findChild<CEditEx *>();
    for (const QSize size : {QSize(480, 800), QSize(800, 480)}) {
        window.resize(size);
        touch(field);
        const KeyPadSheet *pad = KeyPadSheet::shownIn(&window);
        ASSERT_TRUE(pad);
        PassingNotice::showText("1042 stored");
        EXPECT_FALSE(notice->geometry().intersects(pad->geometry())) << size.width();
    }
}

TEST_F(Taps, ANoticeGoesWithItsPage)
{
    CXGDialog page, next;
    next.form()->addNumber("Height");
    page.ShowModeless();
    QApplication::processEvents();
    PassingNotice::showText("1042 stored");
    const auto *notice = window.findChild<PassingNotice *>();
    next.ShowModeless();
    EXPECT_TRUE(notice->isVisible()) << "it was said just before";
    touch(next.content());
    next.EndModeless();
    EXPECT_FALSE(notice->isVisible());
}

TEST_F(Taps, ANoticeFollowsTheScreenWhenItIsTurned)
{
    window.resize(1280, 800);
    PassingNotice::showText("The set-up has ended, because its backsight point was deleted");
    window.resize(480, 800);
    EXPECT_TRUE(window.rect().contains(window.findChild<PassingNotice *>()->geometry()));
}

TEST_F(Taps, FoldersAreReachedFromTheNearestPlace)
{
    struct Program : KitServices {
        QTemporaryDir projects;
        QString GetProjectsFolder() const override { return projects.path(); }
    } program;
    ASSERT_TRUE(QDir(program.projects.path()).mkdir("Mill Lane"));
    FolderTree tree;
    tree.showFolder(program.projects.filePath("Mill Lane"));
    EXPECT_EQ(tree.folder(), program.projects.filePath("Mill Lane/"));
    EXPECT_EQ(tree.currentIndex().parent().data().toString(), "Projects");
}
