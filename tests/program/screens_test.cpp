#include "program.h"
#include "shell/ui/menuapp.h"
#include "standardstation.h"
#include "text_shell.h"
#include "uikit/ui/controls/btn.h"

#include <QTimer>

namespace {

/// Every page that is met is reviewed at three sizes in both themes; a tree of settings with all its rows.
struct Screens : testing::Test {
    Screens() { program.newProject("Harbour Road drainage", Trial::Awkward); }

    void addSite()
    {
        program.addPoint("1001", {2017469.123, 18572806.456, 4291.339}, "KERB");
        program.addPoint("1002", {2017569.123, 18572836.456, 4292.339}, "KERB");
        program.addFigure({{"1001", Straight}, {"1002", Straight}});
    }

    /// Not from within a step: it runs until the page that it opens is left.
    void showMenu()
    {
        hand.at({}).then([this] { QTimer::singleShot(0, &bench.frame, [this] { bench.menu.ShowMainMenu(); }); });
    }

    void returnToMap()
    {
        hand.at(SurveyorHand::anyPage).until("the map", [this] {
            CXGDialog *page = bench.frame.pages().top();
            if (page && page->title() == "Menu")
                page->okButton()->click();
            else if (page)
                page->EndDialog(CXGDialog::Cancel);
            else if (!bench.frame.isAtRest())
                bench.frame.hideTool(bench.frame.GetBarMode());
            else
                return ++ticksAtRest % 3 == 0; // the menu may come back by itself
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
        returnToMap();
        ASSERT_TRUE(program.run()) << qPrintable(CLoadStr(entry.caption));
    }
    EXPECT_GT(review.screensSeen(), entries * 3 / 4); // some entries share a page
    EXPECT_EQ(review.findings().join('\n').toStdString(), "");
}

TEST_F(Screens, ThePagesOfTheTargetsFitEveryScreen)
{
    StandardStation station(program);
    station.connect();
    hand.at({}).tap("Target").at("Targets").tap("Defaults").at("Usual heights").tap("Cancel");
    hand.at("Targets").tap("List").at("Target list").tap("Done").at("Targets").tap("Cancel");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(review.findings().join('\n').toStdString(), "");
}

} // namespace
