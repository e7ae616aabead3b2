#include "support/screencheck.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/forms/valuecard.h"
#include "uikit/ui/tests/kitfixture.h"

#include <QAbstractItemView>

class Dialog : public KitTest { };

TEST_F(Dialog, EndsWithTheButtonThatWasPressed)
{
    const struct {
        const char *name;
        std::function<void(CXGDialog &)> act;
        int result;
    } rows[] = {
        {"first", [](CXGDialog &d) { tap(d.okButton()); }, CXGDialog::Ok},
        {"second", [](CXGDialog &d) { tap(d.cancelButton()); }, CXGDialog::Cancel},
        {"own result", [](CXGDialog &d) { d.EndDialog(77); }, 77},
        {"window closed", [](CXGDialog &d) { PageStack::of(&d).cancelAll(); }, CXGDialog::Cancel},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        CXGDialog dialog;
        runWhileShown({[&] { row.act(dialog); }});
        EXPECT_EQ(dialog.DoModal(), row.result);
        EXPECT_EQ(stack.top(), nullptr);
    }
}

TEST_F(Dialog, EnterGoesFromEntryToEntryAndPressesTheButtonWithTheRing)
{
    CXGDialog dialog;
    dialog.SetHeaderStyle(CXGDialog::OkExtraCancel);
    dialog.SetExtraButton("More");
    int commands = 0;
    QObject::connect(&dialog, &CXGDialog::commandGiven, [&] { ++commands; });
    CEditEx *first = dialog.form()->addText("First", "a");
    CBtn *among = dialog.form()->addButtons({{"Choose", {}}}).first();
    QObject::connect(among, &CBtn::clicked, [&] { ++commands; });
    SwitchBtn *choice = dialog.form()->addSwitch("Switch");
    dialog.form()->addButtons({{"Other", {}}});
    CEditEx *second = dialog.form()->addText("Second", "b");
    runWhileShown({[&] {
        EXPECT_TRUE(first->hasFocus());
        EXPECT_EQ(first->selectedText(), "a");
        press(Qt::Key_Escape);
        EXPECT_TRUE(dialog.isVisible());
        press(Qt::Key_Return);
        EXPECT_TRUE(choice->hasFocus());
        press(Qt::Key_Return);
        EXPECT_FALSE(choice->isChecked());
        EXPECT_TRUE(second->hasFocus());
        EXPECT_EQ(second->selectedText(), "b");
        dialog.okButton()->setEnabled(false);
        press(Qt::Key_Return);
        EXPECT_TRUE(first->hasFocus()) << "what is missing is an entry, and the way out would drop them";
        EXPECT_EQ(commands, 0);
        for (CBtn *button : {among, dialog.extraButton()}) {
            button->setFocus();
            press(Qt::Key_Enter);
        }
        EXPECT_EQ(commands, 2);
        dialog.okButton()->setEnabled(true);
        second->setFocus();
        press(Qt::Key_Return);
        press(Qt::Key_Return);
    }});
    EXPECT_EQ(dialog.DoModal(), CXGDialog::Ok);
}

TEST_F(Dialog, EnterPressesTheFilledButtonAlsoWhereAnotherOneComesNext)
{
    struct Page : CXGDialog {
        int computed = 0;
        void OnOK() override
        {
            ++computed;
            CPrompt({}).ShowNotice("Computed");
            setPrimaryButton(cancelButton());
        }
    } page;
    page.setFirstField(page.okButton());
    runWhileShown({[&] { press(Qt::Key_Return); }, [&] { press(Qt::Key_Return); }, // closes the notice
        [&] {
            EXPECT_TRUE(page.cancelButton()->hasFocus());
            press(Qt::Key_Return);
        }});
    EXPECT_EQ(page.DoModal(), CXGDialog::Cancel);
    EXPECT_EQ(page.computed, 1);
}

TEST_F(Dialog, TabWalksInReadingOrderAndStaysInside)
{
    QLineEdit below(&window);
    below.show();
    CXGDialog dialog;
    CForm *form = dialog.form();
    auto *late = new CEditEx;
    QList<QWidget *> expected{form->addText("1"), form->addCombo("2", {"a", "b"}), form->addSwitch("3")};
    form->addWidget(late);
    late->setMinimumHeight(64);
    expected << late << dialog.okButton() << dialog.cancelButton();
    runWhileShown({[&] {
        QList<QWidget *> visited;
        for (int i = 0; i < 30 && !visited.contains(QApplication::focusWidget()); ++i) {
            visited << QApplication::focusWidget();
            press(Qt::Key_Tab);
        }
        EXPECT_EQ(visited.mid(0, expected.size()), expected);
        EXPECT_FALSE(visited.contains(&below));
        EXPECT_EQ(visited.size(), expected.size() + 3); // and battery, key pad and calculator in the header
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}

TEST_F(Dialog, TabGoesFromFieldToFieldAndReachesTheirButtonsLater)
{
    CXGDialog dialog;
    dialog.form()->addNumber("Zenith angle", "90", {}, CEditEx::DistanceFromMap);
    CEditEx *distance = dialog.form()->addNumber("Slope distance", "100", "m", CEditEx::DistanceFromMap);
    runWhileShown({[&] {
        press(Qt::Key_Tab);
        press(Qt::Key_5);
        EXPECT_EQ(distance->text(), "5");
        dialog.cancelButton()->setFocus();
        press(Qt::Key_Tab);
        EXPECT_TRUE(FormField::isFetchButton(QApplication::focusWidget()));
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}

TEST_F(Dialog, AnOpenListLeavesItsFieldInSight)
{
    CXGDialog dialog;
    QComboBox *system = dialog.form()->addCombo("System", {"The only one"}, -1);
    runWhileShown({[&] {
        system->showPopup();
        const QPoint middle = system->mapToGlobal(system->rect().center());
        // The list must not cover its field, because the entry would look as if it were chosen already.
        EXPECT_FALSE(system->view()->window()->geometry().contains(middle));
        system->hidePopup();
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}

TEST_F(Dialog, KeysOfTheSurveyorAcceptAndCancelWhateverHasTheFocus)
{
    struct Keys : KitServices {
        bool FindShortcut(KeyId action, int key) const override
        {
            return (action == KeyId::Accept && key == Qt::Key_F5)
                || (action == KeyId::Cancel && (key == Qt::Key_F6 || key == Qt::Key_Escape));
        }
    } services;
    for (const auto &[key, result] : {std::pair{Qt::Key_F5, 1}, {Qt::Key_F6, 2}}) {
        CXGDialog dialog;
        dialog.form()->addText("Name");
        runWhileShown({[key = key, &dialog] {
            press(Qt::Key_Escape);
            EXPECT_TRUE(dialog.isVisible());
            CBtn *button = key == Qt::Key_F5 ? dialog.okButton() : dialog.cancelButton();
            button->setEnabled(false);
            press(key);
            EXPECT_TRUE(dialog.isVisible()) << "a key does no more than its button";
            button->setEnabled(true);
            press(key);
        }});
        EXPECT_EQ(dialog.DoModal(), result);
    }
}

TEST_F(Dialog, ModelessKeepsWhatItShowsUntilItIsClosed)
{
    struct Notes : CXGDialog {
        int initialised = 0;
        void OnInitDialog() override { ++initialised; }
    } dialog;
    CEditEx *note = dialog.form()->addText("Note");
    dialog.ShowModeless();
    note->setText("kept");
    dialog.ShowModeless();
    EXPECT_EQ(stack.top(), &dialog);
    tap(dialog.okButton());
    EXPECT_FALSE(dialog.isVisible());
    dialog.ShowModeless();
    EXPECT_EQ(note->text(), "kept");
    EXPECT_EQ(dialog.initialised, 1);
    dialog.CloseModeless();
    dialog.ShowModeless();
    EXPECT_EQ(dialog.initialised, 2);
    dialog.EndModeless();
}

TEST_F(Dialog, HelpNeedsAPageThatExists)
{
    CXGDialog dialog;
    const auto hasHelp = [&] {
        for (const CBtn *button : dialog.findChildren<CBtn *>())
            if (button->iconName() == "question-circle")
                return !button->isHidden();
        return false;
    };
    dialog.SetHelpPage("nosuchpage.htm");
    EXPECT_FALSE(hasHelp());
    dialog.SetHelpPage("Keypad.htm");
    EXPECT_TRUE(hasHelp());
    EXPECT_EQ(dialog.helpPage(), ":/help/en/Keypad.htm");
    dialog.SetHelpPage(":/help/en/Keypad.htm");
    EXPECT_TRUE(hasHelp());
}

TEST(Prompt, APathThatIsWiderThanTheScreenIsBroken)
{
    const QString path = QString(150, u'W') + ".csv";
    EXPECT_EQ(screencheck::run("long-path", [&] { CPrompt(path.right(40)).ShowMessage(path + " was not saved."); }),
        QStringList());
}

TEST_F(Dialog, ValuesStandInTwoColumnsWhereAllOfThemFit)
{
    Theme::current().fitScreen({800, 480});
    ValueCard card({{"Azimuth", "40°21'05\""}, {"Distance", {}, "m"}, {"Code", "KERB"}});
    const int row = Theme::current().valueRowHeight() - 8;
    EXPECT_EQ(card.heightForWidth(464), 3 * row);
    EXPECT_EQ(card.heightForWidth(784), 2 * row);
    card.setValue(1, "12727938.995");
    EXPECT_EQ(card.heightForWidth(784), 2 * row) << "fields below must not move when a value comes";
    card.setValue(2, "Kerb, lower edge, beside the new pavement");
    EXPECT_EQ(card.heightForWidth(784), 3 * row);
    card.setRow(0, {"Points without elevation, left out of the surface", "12"});
    EXPECT_EQ(card.heightForWidth(464), 3 * Theme::current().valueRowHeight()) << "its label needs two lines";
}

TEST_F(Dialog, FieldsAboveAListTakeOnlyTheirOwnHeight)
{
    window.resize(800, 480);
    CXGDialog dialog;
    auto *fields = new CForm;
    fields->addText("From");
    fields->addText("To");
    fields->fitHeight();
    auto *list = new QWidget;
    dialog.setContent({fields, list}, list);
    runWhileShown({[&] {
        EXPECT_EQ(fields->height(), Theme::current().rowHeight()) << "both fields are in one row";
        tap(dialog.okButton());
    }});
    dialog.DoModal();
}

TEST_F(Dialog, PromptsAnswerYesOnlyWhenYesWasPressed)
{
    CPrompt *shown = nullptr;
    const auto answer = [&](std::function<void()> act) {
        runWhileShown({[&shown, this] { shown = qobject_cast<CPrompt *>(stack.top()); }, act});
    };
    answer([&] { press(Qt::Key_Return); });
    EXPECT_EQ(CPrompt("Title").AskYesNo("Sure?", 1), 1);
    answer([&] { press(Qt::Key_Return); });
    EXPECT_EQ(CPrompt("Title").AskYesNo("Sure?", 0), 0);
    answer([&] { stack.cancelAll(); });
    EXPECT_EQ(CPrompt("Title").AskYesNo("Sure?", 1), 0);
    answer([&] { tap(shown->extraButton()); });
    EXPECT_EQ(CPrompt("Title").PromptWithExtraButton("Sure?"), CXGDialog::Extra);
    answer([&] { press(Qt::Key_Return); });
    EXPECT_EQ(CPrompt("Title").PromptWithExtraButton("Sure?", CXGDialog::Extra), CXGDialog::Extra);

    CPrompt box("Title");
    answer([&] {
        tap(shown->findChild<QAbstractButton *>("", Qt::FindDirectChildrenOnly));
        tap(shown->cancelButton());
    });
    box.ShowMessage("Look", "Don't show this again");
    EXPECT_TRUE(box.isChecked());

    CPrompt entry("Title");
    answer([&] {
        EXPECT_EQ(shown->inputField()->selectedText(), "1042");
        QTest::keyClicks(QApplication::focusWidget(), "10437");
        press(Qt::Key_Return);
    });
    EXPECT_EQ(entry.PromptInput("Name?", "1042", 4), 1);
    EXPECT_EQ(entry.input(), "1043");
}

TEST_F(Dialog, QuestionsAreAskedInsideARunningDialog)
{
    struct Careful : CXGDialog {
        void OnOK() override
        {
            if (CPrompt("Title").AskYesNo("Really?") == 1)
                CXGDialog::OnOK();
        }
    } dialog;
    CEditEx *name = dialog.form()->addText("Name");
    runWhileShown({[&] { tap(dialog.okButton()); }, [&] { tap(stack.top()->cancelButton()); },
        [&] {
            EXPECT_EQ(stack.top(), &dialog);
            name->setFocus();
            tap(dialog.okButton());
        },
        [&] { tap(stack.top()->okButton()); }});
    EXPECT_EQ(dialog.DoModal(), CXGDialog::Ok);
}

TEST_F(Dialog, MenuEntriesAnswerToTheirKeys)
{
    CMenuPage menu("Menu");
    for (int i = 0; i < 12; ++i)
        menu.addEntry(QString("Entry %1").arg(i), "gear", 100 + i);
    menu.entries()[1]->hide();
    const struct {
        Qt::Key key;
        int result;
    } rows[] = {{Qt::Key_1, 100}, {Qt::Key_2, 102}, {Qt::Key_A, 110}, {Qt::Key_Return, 100}};
    for (const auto &row : rows) {
        runWhileShown({[&] { press(row.key); }});
        EXPECT_EQ(menu.DoModal(), row.result);
    }
    struct : KitServices {
        bool HasMenuKeys() const override { return false; }
    } withoutKeys;
    CMenuPage plain("Menu");
    plain.addEntry("Entry", "gear", 100);
    runWhileShown({[&] {
        press(Qt::Key_1);
        tap(plain.cancelButton());
    }});
    EXPECT_EQ(plain.DoModal(), CXGDialog::Cancel);
}

TEST_F(Dialog, CombosSelectByValueAndTellOfTheOnlyChoiceOnce)
{
    CComboEx combo(&window);
    combo.show();
    combo.AddItem("ten", 10);
    int emitted = 0;
    QObject::connect(&combo, &QComboBox::currentIndexChanged, [&] { ++emitted; });
    combo.SelectByData(99);
    combo.SelectByData(98);
    EXPECT_EQ(emitted, 1);
    combo.AddItem("twenty", 20);
    combo.AddItem("thirty", 30);
    const struct {
        int value;
        bool isExact;
        int selected;
    } rows[] = {{26, false, 30}, {25, false, 20}, {10, true, 10}, {26, true, 10}};
    for (const auto &row : rows) {
        combo.SelectByData(row.value, row.isExact);
        EXPECT_EQ(combo.GetSelectedData(), row.selected) << row.value;
    }
    combo.SelectData(77);
    EXPECT_EQ(combo.GetSelectedData(), 10);
    combo.setCurrentIndex(-1);
    EXPECT_EQ(combo.GetSelectedData(), -1);
}

TEST_F(Dialog, TheKeyPadTypesIntoTheFieldItCameFrom)
{
    CXGDialog dialog;
    CEditEx *name = dialog.form()->addText("Name", "old");
    CEditEx *next = dialog.form()->addText("Code");
    const auto key = [&](QChar character) { return stack.top()->findChild<CharacterKeys *>()->key(character); };
    runWhileShown({[&] { name->RunMode(CEditEx::FromKeyPad); },
        [&] {
            tap(key('T'));
            tap(key('P'));
            tap(key('-'));
            tap(key('3'));
            press(Qt::Key_Return);
        },
        [&] {
            EXPECT_EQ(name->text(), "TP-3");
            EXPECT_TRUE(next->hasFocus());
            dialog.EndDialog(1);
        }});
    dialog.DoModal();
}

TEST_F(Dialog, DigitsOnlyTakesNothingElse)
{
    CKeyPadDlg pad;
    runWhileShown({[&] {
        auto *keys = pad.findChild<CharacterKeys *>();
        tap(keys->key('A'));
        tap(keys->key('.'));
        tap(keys->key('7'));
        QTest::keyClicks(QApplication::focusWidget(), "x8.");
        press(Qt::Key_Return);
    }});
    EXPECT_EQ(pad.Run("1", true), CXGDialog::Ok);
    EXPECT_EQ(pad.text(), "78");
}

TEST_F(Dialog, ARefusedEntryKeepsItsTextAndTakesTheFocus)
{
    CXGDialog dialog;
    dialog.form()->addText("Name");
    CEditEx *radius = dialog.form()->addNumber("Radius", "-4", "m");
    runWhileShown({[&] {
        dialog.form()->refuse(radius);
        EXPECT_TRUE(radius->hasFocus());
        EXPECT_TRUE(FormField::of(radius)->hasError());
        EXPECT_EQ(radius->text(), "-4");
        QTest::keyClicks(radius, "4");
        EXPECT_FALSE(FormField::of(radius)->hasError());
        dialog.EndDialog(1);
    }});
    dialog.DoModal();
}
