#pragma once

#include "orders.h"
#include "site.h"

class G2;
class Instruments;

namespace week {

/// The surveyor of one shift, which begins with the start of the program. Like those of the hand, these functions only
/// add steps.
class Crew {
public:
    explicit Crew(const Orders &orders);

    /// Opens the project, up to the choice of an instrument.
    SurveyorHand &openProject();
    void getKilled();
    void goHome();
    /// For use after a tool that returns to the menu.
    SurveyorHand &backToMap() { return hand.backToMap(); }
    SurveyorHand &openFile(const QString &title, const QString &officeFile);
    SurveyorHand &chooseCode(const QString &code);
    SurveyorHand &chooseMode(const QString &mode);
    SurveyorHand &awaitRest();
    /// Leaves the point dialog by this button, and notes where the point must lie.
    SurveyorHand &store(const Mark &mark, const QString &code, const QString &button = QStringLiteral("Store"));
    void note(const Mark &mark, const QString &code);
    /// Waits for the label on the page on top, and checks the number after it.
    SurveyorHand &expectFigure(const QString &label, double value, double tolerance);

    /// Connects the rover with the profile of Tuesday, from the choice of an instrument to a fixed solution.
    void connectRover();
    SurveyorHand &awaitFix();
    /// Measures at the spot, up to the result.
    SurveyorHand &occupy(const Spot &spot);

    static constexpr double prismPoleMetres = 1.8;
    /// Connects the total station, up to the question whether the last set-up holds.
    SurveyorHand &connectStation();
    void placeTripod(const Spot &spot, double heightMetres);
    SurveyorHand &shoot(const Spot &footOfPole, int face = 1);
    void setUp(const Mark &station, double heightMetres, const Mark &backsight, int face = 1);

    const Orders orders;
    const Site site;
    Program program;
    SurveyorHand &hand = program.hand;
    Workbench &bench = program.bench();

private:
    void ask(Request request, const Spot &spot = {}, double number = 0, const QString &words = {});
    SurveyorHand &awaitBar();
    Instruments &instruments() const;
    G2 &gnss() const;
};

} // namespace week
