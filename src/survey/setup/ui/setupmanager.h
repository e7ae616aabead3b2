#pragma once

#include "instrument/ui/storereading.h"
#include "survey/setup/setupcommit.h"

#include <QObject>

class Instruments;
class TotalStationTools;
struct Workbench;

// Whether to offer a measuring mode with this instrument
bool isStation(Instrument &instrument);
bool isOrientedStation(Instrument &instrument);

/// Guides the surveyor through the set-up of a total station, and stores the points measured with it.
class CSetupManager : public QObject {
    Q_OBJECT
public:
    /// Borrows both; they must outlive this object.
    CSetupManager(Workbench &bench, TotalStationTools &station);

    Workbench &bench() const { return m_bench; }
    TotalStationTools &station() const { return m_station; }
    Instruments &instruments() const;

    bool IsInstrumentOriented() const;
    /// Returns whether points can be measured: a receiver needs no set-up. If not, offers to set up or, with
    /// `informOnly`, only tells the surveyor.
    bool CheckSetupComplete(bool informOnly = false);

    /// Asks for the station and backsight, then waits for the backsight shot from the measuring bar. Emits setupEnded()
    /// when the set-up is in force or given up.
    void StartSetup(const QString &occupied = {}, const QString &backsight = {});
    /// Only asks for the station and backsight, for a method that observes the backsight itself. Without a total
    /// station, the surveyor can connect one first. Returns nullopt if cancelled.
    std::optional<SetupRecord> AskSetup(
        const QString &title, const QString &occupied = {}, const QString &backsight = {});
    enum Review { Committed, MeasureAgain, Cancelled, Failed };
    /// Shows how well the backsight shot fits, and commits the set-up if the surveyor accepts it.
    Review ReviewSetup(SetupRecord setup, const SetupSources &sources = {});
    /// Puts a set-up in force: sets the circle, writes the records, and returns to the default measuring mode. Returns
    /// false if the surveyor was told of a failure; the present mode then continues.
    bool CommitSetup(SetupRecord setup, const SetupSources &sources = {});
    /// Notes that the set-up in force was measured with the instrument in use.
    void rememberSetupInstrument();
    /// Asks whether the set-up in force still holds, if it was made before the project was opened or with another
    /// instrument. Ends the set-up if the surveyor says no, or has switched this question off.
    void confirmSetup();
    /// Ends the set-up in force.
    void ClearOrientation();
    /// Draws station and backsight on the map. Without `orientation` these are those of the set-up in force, unless
    /// another one is being made.
    void DrawSetupGraphics(const COrientate *orientation = nullptr);

    /// Stores a measured point, usually through the point dialog; a shot may become a side shot or a traverse leg.
    std::optional<StoredReading> StoreMeasuredPoint(const Reading &reading, StoreOptions options);
    /// Stores the point at once, under the next name.
    bool StoreCheckObservation(const Reading &reading);
    /// Starts a measurement without a press on Measure, if the settings say so. Called when a method's dialog has asked
    /// for a shot.
    void measureIfQuick();

    /// Waits for the backsight shot of `setup` from the measuring bar.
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
    QString m_instrument; // with which the set-up in force was made or confirmed; empty until then
    std::optional<SetupRecord> m_working;
    CircleChoice m_circleChoice = CircleChoice::Zero;
    bool m_wasLocked = false;
    bool m_isDrawn = false;
    bool m_wasMeasuringSetup = false;
};
