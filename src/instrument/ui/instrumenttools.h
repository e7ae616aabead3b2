#pragma once

#include "coordsys/projectposition.h"
#include "instrument/instruments.h"
#include "instrument/ui/instrumentkindentry.h"
#include "instrument/ui/liveposition.h"
#include "instrument/ui/storereading.h"

#include <QTimer>

class CT2DialogBar;
struct Workbench;

/// The instruments in the running program: the choice among them, the measuring bar, the read-out, the position on the
/// map, and the storing of readings. Each part of the program that measures or drives an instrument gets this object as
/// the second argument of its install function, and is destroyed before it.
class InstrumentTools : public QObject {
    Q_OBJECT
public:
    explicit InstrumentTools(Workbench &bench);

    // For tools that measure
    Instruments &instruments() { return m_instruments; }
    CObservationToolbar &readout() const { return *m_readout; }
    CT2DialogBar &bar() const { return *m_bar; }
    /// Stores a reading as a point; see storeReading().
    std::optional<StoredReading> store(const Reading &reading, const StoreOptions &options);
    void showReadout(bool isShown);

    // For the owners of instruments
    /// Adds a kind of instrument. If the settings name it, it becomes the kind in use at once.
    void addKind(InstrumentKindEntry offer);
    /// Removes a kind of instrument. Call this before the instrument is destroyed.
    void removeKind(InstrumentKind kind);
    /// Returns a text that identifies the instrument in use by its kind, profile and model.
    QString instrumentInUse() const;
    /// Call this when the instrument in use was connected. Shows it on the read-out and the map; see
    /// Instruments::noteConnected().
    void noteConnected();
    /// Returns whether profiles and tolerances may be changed, which is up to the administrator.
    bool isAdministrator() const;
    void clearTrack() { m_position.clearTrack(); }

    InstrumentKind kind() const { return m_kind; }
    void setKind(InstrumentKind kind);
    /// Lets the surveyor choose and connect an instrument.
    void ChooseInstrument();

signals:
    /// The surveyor has left the choice of instruments, perhaps with another instrument.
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
    std::map<InstrumentKind, InstrumentKindEntry> m_kindEntries; // in the order in which they are offered
    InstrumentKind m_kind = InstrumentKind::None;
    bool m_wasConnected = false; // an instrument was connected since the menu opened the choice
    CT2DialogBar *m_bar = nullptr; // this and m_readout are owned by the main window
    CObservationToolbar *m_readout = nullptr;
    LivePosition m_position;
    std::optional<ProjectPositions> m_trackPositions; // the conversion with which the track on the map was computed
    std::optional<Reading> m_measured; // a measured reading that is not shown yet, and has precedence over the live one
    QTimer m_showTimer;
};

InstrumentTools &installInstrumentTools(Workbench &bench);
