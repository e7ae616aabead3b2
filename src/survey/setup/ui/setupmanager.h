#pragma once

#include "instrument/ui/storereading.h"
#include "survey/setup/setupcommit.h"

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

    bool IsInstrumentOriented() const;
    /// Whether points can be measured: a receiver needs no set-up. If not, the surveyor is told, or offered to set up.
    bool CheckSetupComplete(bool informOnly = false);

    /// Asks for station and backsight, then lets the measuring bar take the backsight shot; setupEnded() follows.
    void StartSetup(const QString &occupied = {}, const QString &backsight = {});
    /// Only the question, for a method that observes the backsight itself. An instrument is connected first.
    std::optional<SetupRecord> AskSetup(
        const QString &title, const QString &occupied = {}, const QString &backsight = {});
    enum Review { Committed, MeasureAgain, Cancelled, Failed };
    /// Shows how the backsight shot of the set-up fits, and commits it when the surveyor accepts.
    Review ReviewSetup(SetupRecord setup, const SetupSources &sources = {});
    /// Every way to a set-up ends here: circle, records, orientation, and the usual mode. False: the surveyor was told,
    /// and the mode goes on.
    bool CommitSetup(SetupRecord setup, const SetupSources &sources = {});
    /// A set-up has come into force, measured with the instrument in use.
    void rememberSetupInstrument();
    /// A set-up from before the project was opened, or made with another instrument than that in use: only the surveyor
    /// knows whether it still stands there, and is asked once.
    void confirmSetup();
    /// The instrument is set up no longer.
    void ClearOrientation();
    /// Without an orientation, the one in force, unless another is in the making.
    void DrawSetupGraphics(const COrientate *orientation = nullptr);

    /// Through the point dialog, as a side shot or a traverse leg.
    std::optional<StoredReading> StoreMeasuredPoint(const Reading &reading, StoreOptions options);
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
    void setupEnded();

private:
    bool canSetCircle() const;
    bool setCircle(SetupRecord &setup);
    bool offerToStoreBacksight();
    void ReleaseLockForBacksight();
    void endWorkingSetup();
    PntXYZ directionEnd(const COrientate &orientation) const;
    void tell(const std::optional<Failure> &failure);

    Workbench &m_bench;
    TotalStationTools &m_station;
    QString m_instrument; // that stands as the set-up in force says; empty until the surveyor has said so
    std::optional<SetupRecord> m_working;
    CircleChoice m_circleChoice = CircleChoice::Zero;
    bool m_wasLocked = false;
    bool m_isDrawn = false;
    bool m_wasMeasuringSetup = false;
};
