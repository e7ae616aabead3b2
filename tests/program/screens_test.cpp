#include "program.h"
#include "shell/ui/menuapp.h"
#include "standardstation.h"
#include "text_shell.h"
#include "uikit/ui/controls/btn.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QFileInfo>
#include <QLabel>
#include <QRegularExpression>
#include <QTextDocumentFragment>
#include <QTimer>

namespace {

void addTexts(const QAbstractItemModel &model, QSet<QString> &words, const QModelIndex &above = {})
{
    constexpr int mostRows = 200;
    for (int column = 0; column < model.columnCount(above); ++column) {
        words += model.headerData(column, Qt::Horizontal).toString();
        for (int row = 0; row < std::min(model.rowCount(above), mostRows); ++row) {
            const QModelIndex index = model.index(row, column, above);
            words += index.data().toString();
            addTexts(model, words, index);
        }
    }
}

/// Returns all texts on a page, including buttons on parts that are not shown.
QSet<QString> wordsOn(const QWidget &page)
{
    QSet<QString> words;
    for (const QWidget *widget : page.findChildren<QWidget *>()) {
        words += widget->accessibleName();
        if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
            words += button->text();
        else if (const auto *label = qobject_cast<const QLabel *>(widget))
            words += label->text();
        else if (const auto *choice = qobject_cast<const QComboBox *>(widget))
            addTexts(*choice->model(), words);
        else if (const auto *list = qobject_cast<const QAbstractItemView *>(widget); list && list->model())
            addTexts(*list->model(), words);
    }
    return words;
}

QStringList boldWordsOf(const QString &helpPage)
{
    QFile file(helpPage);
    QStringList words;
    static const QRegularExpression bold("<b>(.*?)</b>");
    if (file.open(QIODevice::ReadOnly)) {
        for (const auto &match : bold.globalMatch(QString::fromUtf8(file.readAll())))
            words << QTextDocumentFragment::fromHtml(match.captured(1)).toPlainText();
    }
    return words;
}

/// Reviews every page at three sizes in both themes, and a settings tree with all its rows.
struct Screens : testing::Test {
    Screens() { program.newProject("Harbour Road drainage", ProjectKind::Awkward); }

    void addSite()
    {
        program.addPoint("1001", {2017469.123, 18572806.456, 4291.339}, "KERB");
        program.addPoint("1002", {2017569.123, 18572836.456, 4292.339}, "KERB");
        program.addFigure({{"1001", Straight}, {"1002", Straight}});
    }

    /// Opens the main menu. This cannot be done within a step, which would not end until the menu is left.
    void showMenu()
    {
        hand.at({}).then([this] { QTimer::singleShot(0, &bench.frame, [this] { bench.menu.ShowMainMenu(); }); });
    }

    void noteWords()
    {
        hand.at(SurveyorHand::anyPage).then([this] {
            const CXGDialog *page = bench.frame.pages().top();
            if (page && !page->inherits("CPrompt"))
                words[page->helpPage()] += wordsOn(*page);
        });
    }

    /// Checks the words that help pages write in bold: these must be on the page that the help describes. Words from
    /// elsewhere are in italics.
    void expectHelpToNameWhatIsThere()
    {
        // These pages open another one first, or show some buttons only with an instrument, a file or a surface.
        const QStringList seenInPart{"coordinate_calculator.htm", "measurement_modes.htm", "Select_Instrument.htm",
            "shape_file_import.htm", "surface_sets.htm", "transformation_setup.htm"};
        QStringList missing;
        for (const auto &[helpPage, seen] : words.asKeyValueRange()) {
            const QString name = QFileInfo(helpPage).fileName();
            for (const QString &word : seenInPart.contains(name) ? QStringList() : boldWordsOf(helpPage)) {
                if (!seen.contains(word))
                    missing << name + ": " + word;
            }
        }
        EXPECT_EQ(missing.join('\n').toStdString(), "");
    }

    void returnToMap()
    {
        hand.at(SurveyorHand::anyPage).until("the map", [this] {
            CXGDialog *page = bench.frame.pages().top();
            if (page && page->title() == "Menu")
                page->okButton()->click();
            else if (page)
                page->EndDialog(CXGDialog::Cancel);
            else if (!bench.frame.isIdle())
                bench.frame.hideTool(bench.frame.GetBarMode());
            else
                return ++ticksAtRest % 3 == 0; // three times, because the menu may reopen by itself
            return false;
        });
    }

    void open(const MenuEntry &entry)
    {
        const auto page = std::ranges::find(menuTable(), entry.page, &MenuEntry::id);
        showMenu();
        hand.at("Menu");
        if (page != menuTable().end())
            hand.tap(CLoadStr(page->caption)).at(CLoadStr(page->caption));
        hand.tap(CLoadStr(entry.caption));
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    const ScreenReview &review = hand.reviewScreens();
    int ticksAtRest = 0;
    QMap<QString, QSet<QString>> words; // by the help page of the screen
};

TEST_F(Screens, WhatTheMenuOpensFitsEveryScreen)
{
    addSite();
    int entries = 0;
    for (const MenuEntry &entry : menuTable()) {
        if (!bench.menu.isOffered(entry.id))
            continue;
        ++entries;
        open(entry);
        noteWords();
        returnToMap();
        ASSERT_TRUE(program.run()) << qPrintable(CLoadStr(entry.caption));
    }
    EXPECT_GT(review.screensSeen(), entries * 3 / 4); // some entries share a page
    EXPECT_EQ(review.findings().join('\n').toStdString(), "");
    expectHelpToNameWhatIsThere();
}

TEST_F(Screens, ThePagesOfTheTargetsFitEveryScreen)
{
    StandardStation station(program);
    station.connect();
    hand.at({}).tap("Target").at("Targets").tap("Defaults").at("Default heights").tap("Cancel");
    hand.at("Targets").tap("List").at("Target list").tap("Done").at("Targets").tap("Cancel");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(review.findings().join('\n').toStdString(), "");
}

} // namespace
