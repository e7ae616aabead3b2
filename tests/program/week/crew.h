#pragma once

#include "orders.h"
#include "site.h"

class G2;
class Instruments;

namespace week {

/// The surveyor of one shift, with the program just started. Like the hand's, these functions lay steps down.
class Crew {
public:
    explicit Crew(const Orders &orders);

    /// From the start to the offer of an instrument.
    SurveyorHand &openProject();
    void getKilled();
    void goHome();
    /// After a tool that returns to the menu.
    SurveyorHand &backToMap() { return hand.backToMap(); }
    SurveyorHand &openFile(const QString &title, const QString &officeFile);
    SurveyorHand &chooseCode(const QString &code);
    SurveyorHand &chooseMode(const QString &mode);
    SurveyorHand &awaitRest();
    /// Ends the point dialog with this button, and notes where the point must lie.
    SurveyorHand &store(const Mark &mark, const QString &code, const QString &button = QStringLiteral("Store"));
    void note(const Mark &mark, const QString &code);
    /// Waits for the text of the page on top, and expects the number after the label.
    SurveyorHand &expectFigure(const QString &label, double value, double tolerance);

    /// From the offer of an instrument, with the profile of Tuesday, to a fixed position.
    void connectRover();
    SurveyorHand &awaitFix();
    /// Up to the result of the measurement.
    SurveyorHand &occupy(const Spot &spot);

    static constexpr double prismPoleMetres = 1.8;
    /// Up to the question whether the last set-up holds.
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
