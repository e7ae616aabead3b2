#pragma once

#include "instrument/ui/storereading.h"
#include "survey/setup/setupcommit.h"
#include "survey/setup/setupinforce.h"
#include "survey/setup/ui/heightkeeper.h"

#include <QObject>

class Instruments;
class TotalStationTools;
struct Workbench;

// For the list of measuring modes
bool isStation(Instrument &instrument);
bool isOrientedStation(Instrument &instrument);

/// Leads from the choice of a station to an oriented instrument, and stores what that measures.
class CSetupManager : public QObject {
    Q_OBJECT
public:
    /// Both outlive this object.
    CSetupManager(Workbench &bench, TotalStationTools &station);

    Workbench &bench() const { return m_bench; }
    TotalStationTools &station() const { return m_station; }
    Instruments &instruments() const;

    bool IsInstrumentOriented() const { return m_setup.exists(); }
    /// Whether this is the set-up in force but for its instrument height.
    bool isOtherHeightOnly(const SetupRecord &setup) const;
    /// Whether points can be measured: a receiver needs no set-up. If not, the surveyor is told, or offered to set up.
    bool CheckSetupComplete(bool informOnly = false);

    /// Puts right with which heights the last set-up was made. False when it stays as it is; none where nobody can.
    std::function<bool()> correctLastSetup;
    /// Offers to correct the last set-up where somebody sets up once more with nothing but another instrument height.
    /// Answers as a dialog does: Ok when all that was measured has it now, Extra for a new set-up.
    std::function<int(double height)> offerCorrection;
    /// Asks whether a former set-up should have been this one, and corrects it if so: the last one where this one
    /// contradicts it.
    std::function<void(const SetupRecord &setup, bool contradictsLast)> offerSetupCorrection;
    /// Says in the history of calculations which points have moved since, before more is added to it.
    std::function<void()> noteMovedPoints;

    /// Asks for station and backsight, then lets the measuring bar take the backsight shot; setupEnded() follows.
    void StartSetup(const QString &occupied = {}, const QString &backsight = {});
    /// Only the question, for a method that observes the backsight itself. An instrument is connected first.
    std::optional<SetupRecord> AskSetup(
        const QString &okCaption = {}, const QString &occupied = {}, const QString &backsight = {});
    enum Review { Committed, MeasureAgain, Cancelled, Failed };
    /// Shows how the backsight shot of the set-up fits, and commits it when the surveyor accepts.
    Review ReviewSetup(SetupRecord setup, const SetupSources &sources = {});
    /// Every way to a set-up ends here: circle, records, orientation, and the usual mode. False: the surveyor was told,
    /// and the mode goes on.
    bool CommitSetup(SetupRecord setup, const SetupSources &sources = {});
    /// A set-up has come into force, measured with the instrument in use.
    void noteSetUp();
    /// The surveyor says that the instrument stands where the set-up in force says.
    void noteStanding() { m_setup.noteStanding(); }
    /// Whether this set-up is the one in force once more: the same station and height, on one visit.
    bool hasStayed(const COrientate &setup) const { return m_setup.hasStayed(setup); }
    /// Unless that is known, asks whether the instrument in use stands where the set-up in force says. Without an
    /// answer it does not.
    void confirmSetup();
    /// Asks the surveyor to carry the instrument away. When he does, it is set up no longer; else only by his word.
    bool leaveStation(const std::function<bool()> &carries);
    /// The instrument is set up no longer.
    void ClearOrientation();
    /// Without an orientation, the one in force, unless another is in the making.
    void DrawSetupGraphics(const COrientate *orientation = nullptr);

    /// Through the point dialog, as a side shot or a traverse leg.
    std::optional<StoredReading> StoreMeasuredPoint(const Reading &reading, StoreOptions options);
    /// The traverse has ended: the map leads to no next station any more.
    void stopLeadingOn();
    /// At once, under the next name.
    bool StoreCheckObservation(const Reading &reading);
    /// A method's dialog has asked for a shot: where the settings say so, it is measured without a press.
    void measureIfQuick();

    // For the backsight's measuring mode
    /// The measuring bar takes the backsight shot of this set-up.
    void awaitBacksight(const SetupRecord &setup);
    bool awaitsBacksight() const { return m_working.has_value(); }
    void takeBacksight(const Shot &shot);
    void abandonSetup();

signals:
    void setupEnded(bool isCommitted);

private:
    bool contradictsLast(const SetupRecord &setup) const;
    bool canSetCircle() const;
    bool setCircle(SetupRecord &setup);
    bool offerToStoreBacksight();
    void ReleaseLockForBacksight();
    void endWorkingSetup(bool isCommitted);
    void keepHeights();
    void settleDoubt();
    PntXYZ directionEnd(const COrientate &orientation) const;
    void tell(const std::optional<Failure> &failure);
    void judgeHeldSights();

    Workbench &m_bench;
    TotalStationTools &m_station;
    SetupInForce m_setup;
    HeightKeeper m_heights;
    std::optional<SetupRecord> m_working;
    std::optional<SetupRecord> m_givenUp; // before its backsight was accepted; proposed again until there is a set-up
    CircleChoice m_circleChoice = CircleChoice::Zero;
    bool m_isAsking = false; // for a new set-up
    bool m_wasLocked = false;
    bool m_isDrawn = false;
    bool m_wasBetweenSetups = false;
};
