#include "uikit/ui/controls/editex.h"

#include "uikit/ui/controls/fullfield.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/tests/kitfixture.h"

#include <QMenu>

namespace {

struct Program : KitServices, CQMBaseMainFrame {
    CEditEx *picking = nullptr;
    QObject *reading = nullptr;
    int pickMode = 0;
    CQMBaseMainFrame &GetMainFrame() override { return *this; }
    bool PickFromMap(QObject *edit, int mode) override
    {
        picking = qobject_cast<CEditEx *>(edit);
        pickMode = mode;
        return true;
    }
    bool ShowPointList(const QString &, const QString &text, QObject *edit) override
    {
        picking = qobject_cast<CEditEx *>(edit);
        listText = text;
        return true;
    }
    QString ShowCalculator(const QString &text, int) override { return text + "*2"; }
    std::optional<QString> ChoosePointFromDatabase() override { return chosen; }
    std::optional<QString> EnterNewPoint(const QString &) override { return std::nullopt; }
    bool CannotReadInstrument() const override { return cannotRead; }
    QString GetInstrumentWaitText() const override { return "TS..."; }
    void SetInstrumentReceiver(QObject *edit) override { reading = edit; }
    std::optional<QString> GetInstrumentReadingText() override { return "12.345"; }
    QString listText;
    std::optional<QString> chosen = "2001";
    bool cannotRead = false;
};

class Fetching : public KitTest {
protected:
    Program program;
};

} // namespace

TEST_F(Fetching, APickOnTheMapLetsTheDialogStepAsideAndComeBackWithTheAnswer)
{
    CXGDialog dialog;
    CEditEx *distance = dialog.form()->addNumber("Distance", "1", "m", CEditEx::DistanceFromMap);
    CEditEx *next = dialog.form()->addText("Name");
    QList<bool> covered;
    QObject::connect(&stack, &PageStack::coveredChanged, [&](bool isCovered) { covered << isCovered; });
    runWhileShown({[&] { distance->RunMode(CEditEx::DistanceFromMap); },
        [&] {
            EXPECT_FALSE(dialog.isVisible());
            EXPECT_TRUE(dialog.isModalRun());
            ASSERT_EQ(program.picking, distance);
            EXPECT_EQ(program.pickMode, CEditEx::DistanceFromMap);
            program.picking->ModeReturn("14.250", 14.25);
            EXPECT_TRUE(dialog.isVisible());
            EXPECT_EQ(distance->text(), "14.250");
            EXPECT_EQ(distance->returnedValue(), 14.25);
            EXPECT_TRUE(next->hasFocus());
            dialog.EndDialog(1);
        }});
    EXPECT_EQ(dialog.DoModal(), 1);
    EXPECT_EQ(covered, (QList<bool>{true, false, true, false}));
}

TEST_F(Fetching, ThePointListHandsItsPointOverOnce)
{
    CXGDialog dialog;
    CEditEx *point = dialog.form()->addText("Point", "10");
    point->Init(CEditEx::PointName);
    runWhileShown({[&] {
        point->RunMode(CEditEx::FromPointList);
        EXPECT_EQ(program.listText, "10");
        point->ModeReturn("1042", 0);
        EXPECT_EQ(point->GetPoint(), "1042");
        EXPECT_EQ(point->GetPoint(), "");
        EXPECT_TRUE(point->hasFocus());
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}

TEST_F(Fetching, OtherSourcesAnswerAtOnce)
{
    const struct {
        const char *name;
        int mode;
        const char *text;
    } rows[] = {{"calculator", CEditEx::FromCalculator, "5*2"}, {"database", CEditEx::FromDatabase, "2001"},
        {"new point, given up", CEditEx::NewPoint, "5"}, {"suggested", CEditEx::SeedPoint, "1050"},
        {"nothing", CEditEx::NoMode, ""}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        CEditEx edit(&window);
        edit.Init(row.mode);
        edit.SetSeedPnt("1050");
        edit.setText("5");
        QString emitted = "5";
        QObject::connect(&edit, &QLineEdit::textEdited, [&emitted](const QString &text) { emitted = text; });
        edit.RunMode(row.mode);
        EXPECT_EQ(edit.text().toStdString(), row.text);
        EXPECT_EQ(emitted, edit.text());
    }
}

TEST_F(Fetching, AReadingArrivesOrIsGivenUpWhenTheFocusLeaves)
{
    CEditEx edit(&window);
    QLineEdit other(&window);
    edit.Init(CEditEx::FromInstrument);
    edit.show();
    other.show();
    edit.chooseSource();
    EXPECT_EQ(edit.text(), "TS...");
    EXPECT_EQ(program.reading, &edit);
    edit.ReadingReady();
    EXPECT_EQ(edit.text(), "12.345");
    EXPECT_EQ(program.reading, nullptr);

    edit.chooseSource();
    other.setFocus();
    EXPECT_EQ(edit.text(), "");
    EXPECT_EQ(program.reading, nullptr);
    edit.ReadingReady();
    EXPECT_EQ(edit.text(), "");

    program.cannotRead = true;
    edit.chooseSource();
    EXPECT_EQ(edit.modes(), CEditEx::NoMode);
    EXPECT_EQ(program.reading, nullptr);
}

TEST_F(Fetching, SeveralWaysAreOfferedInAMenu)
{
    CEditEx edit(&window);
    edit.Init(CEditEx::FromPointList | CEditEx::FromKeyPadOnLeft);
    EXPECT_EQ(edit.modes(), CEditEx::FromKeyPad);
    edit.Init(CEditEx::FromDatabase);
    edit.show();
    runWhileShown({[&] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        ASSERT_EQ(menu->actions().size(), 3); // the source, a separator, and the entry that empties the field
        menu->setActiveAction(menu->actions().first());
        QTest::keyClick(menu, Qt::Key_Return);
    }});
    edit.chooseSource();
    EXPECT_EQ(edit.text(), "2001");
}

TEST_F(Fetching, AFullFieldSaysThatItTakesNoMore)
{
    CXGDialog dialog;
    CEditEx *note = dialog.form()->addText("Note");
    note->setMaxLength(7);
    const auto notice = [this] {
        const auto *shown = window.findChild<PassingNotice *>();
        return shown && shown->isVisible() ? shown->accessibleName() : QString();
    };
    runWhileShown({[&] {
        note->setFocus();
        QTest::keyClicks(note, "fence 1");
        EXPECT_EQ(notice(), "");
        QTest::keyClicks(note, ".2 m");
        EXPECT_EQ(note->text(), "fence 1");
        EXPECT_EQ(notice(), "Only 7 characters fit here");
        setMaxBytes(*note, 7);
        note->clear();
        for (const QChar letter : u"Тор 2"_qs)
            note->insert(letter);
        EXPECT_EQ(note->text(), "Тор ") << "each of its letters takes two bytes";
        EXPECT_EQ(notice(), "Nothing more fits here");
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}
