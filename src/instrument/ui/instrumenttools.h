#pragma once

#include "coordsys/projectposition.h"
#include "instrument/instruments.h"
#include "instrument/ui/instrumentkindentry.h"
#include "instrument/ui/liveposition.h"
#include "instrument/ui/storereading.h"

#include <QTimer>

class CT2DialogBar;
struct Workbench;

/// Instruments in the running program: the choice among the kinds, the measuring bar, the read-out, the position on the
/// map, and the way of a reading into the project. A subject that measures or drives an instrument gets it as the
/// second argument of its install function, and outlives none of it.
class InstrumentTools : public QObject {
    Q_OBJECT
public:
    explicit InstrumentTools(Workbench &bench);

    // For tools that measure
    Instruments &instruments() { return m_instruments; }
    CObservationToolbar &readout() const { return *m_readout; }
    CT2DialogBar &bar() const { return *m_bar; }
    /// See storeReading().
    std::optional<StoredReading> store(const Reading &reading, const StoreOptions &options);
    void showReadout(bool isShown);

    // For the owners of instruments
    /// It becomes the kind in use at once if the settings name it.
    void addKind(InstrumentKindEntry offer);
    /// Before its instrument is destroyed.
    void removeKind(InstrumentKind kind);
    /// Its kind, profile and model; another text stands for another instrument.
    QString instrumentInUse() const;
    /// The instrument in use was connected: read-out and map show it. See Instruments.
    void noteConnected();
    /// Profiles and tolerances are the administrator's to change.
    bool isAdministrator() const;
    void clearTrack() { m_position.clearTrack(); }

    InstrumentKind kind() const { return m_kind; }
    void setKind(InstrumentKind kind);
    /// Lets the surveyor choose and connect an instrument.
    void ChooseInstrument();

signals:
    /// The surveyor has left the choice of instruments, perhaps with another one.
    void instrumentChosen();

private:
    const InstrumentKindEntry &offer() const;
    void buildBars();
    void bindKeysAndMenu();
    void followInstrument();
    void followProject();
    void beginWork(bool isNewProject);
    void WriteSelectionNote();
    void showSoon(const std::optional<Reading> &measured);
    void showReading();
    void showWhyNotReady();
    void fillReadout();

    Workbench &m_bench;
    Instruments m_instruments;
    std::map<InstrumentKind, InstrumentKindEntry> m_kindEntries; // in the order of the choice
    InstrumentKind m_kind = InstrumentKind::None;
    bool m_wasConnected = false; // since the choice was opened from the menu
    CT2DialogBar *m_bar = nullptr; // both are the frame's
    CObservationToolbar *m_readout = nullptr;
    LivePosition m_position;
    std::optional<ProjectPositions> m_trackPositions; // what the track on the map was computed with
    std::optional<Reading> m_measured; // not shown yet, and newer than the live reading
    QTimer m_showTimer;
};

InstrumentTools &installInstrumentTools(Workbench &bench);
