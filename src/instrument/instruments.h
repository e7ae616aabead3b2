#pragma once

#include "instrument/measuretool.h"

#include <QJsonObject>

#include <map>
#include <memory>
#include <vector>

/// The instrument in use and the measuring mode. Tools connect to its signals, so that they need not follow a change of
/// instrument themselves.
class Instruments : public QObject {
    Q_OBJECT
public:
    Instruments();
    ~Instruments() override;

    /// Returns the instrument in use; without one, a substitute that is never connected.
    Instrument &current() const { return *m_current; }
    /// Sets the instrument in use, which is borrowed; nullptr for none. If it is another one, the mode is reset.
    void setCurrent(Instrument *instrument);
    /// Call this when the instrument in use was connected. `instrument` is a text that identifies it. With the same
    /// instrument, the mode continues. With another one it ends, unless the surveyor stays because of unstored
    /// measurements.
    void noteConnected(const QString &instrument);

    /// Adds the tool of a mode. The tool is borrowed until removeTool() is called.
    void addTool(MeasureMode mode, MeasureTool &tool, ModeListing listing = {});
    void removeTool(const MeasureTool &tool);
    struct OfferedMode {
        MeasureMode mode;
        QString title;
        QString icon;
    };
    std::vector<OfferedMode> offeredModes() const;

    MeasureMode mode() const { return m_mode; }
    /// Returns the tool of the current mode; nullptr if the mode has none.
    MeasureTool *tool() const { return toolOf(m_mode); }
    /// Handles the surveyor's choice of a mode, in the list or by a key. The mode does not change if its tool refuses,
    /// or if the surveyor stays because of unstored measurements.
    void OnModeCommand(MeasureMode mode);

    /// Asks the surveyor whether unstored measurements may be lost. Set by the owner of the windows; without one, they
    /// may.
    std::function<bool(const QString &mode, const QString &question)> confirmDiscard
        = [](const QString &, const QString &) { return true; };
    /// Returns whether the current mode may end. Asks the surveyor if its tool has unstored measurements.
    bool confirmLeaveMode() const;
    /// Ends the current mode if confirmLeaveMode() allows it. Returns whether it has ended.
    bool LeaveMode();
    /// Returns whether the project may be closed. Asks the surveyor for each tool with unstored measurements.
    bool confirmCloseProject() const;
    /// Returns the unstored measurements of all tools, by mode; empty if there are none.
    QJsonObject unsavedWork() const;
    /// Gives the result of unsavedWork() back to the tools, which continue with it.
    void restoreWork(const QJsonObject &unsaved);

    /// Sets the mode. Cancels a running measurement and ends the mode before.
    void SetMeasureMode(MeasureMode mode);
    /// Returns to the last plain mode when a method has ended. Does nothing while MeasureTool::leave() is running.
    void RestoreMeasureMode();
    /// Sets the default mode of the instrument, after it was connected or set up, or after another project was opened.
    void ResetMeasureMode();

    /// Returns whether a new set-up is being measured. The instrument may then stand elsewhere than in the current
    /// set-up, so that positions are unknown.
    bool isMeasuringSetup() const;

    bool canMeasure() const;
    /// Returns what the surveyor must do before the large button can measure; empty if there is nothing to tell.
    QString whyNotReady() const;
    /// Handles the large button: measures for the current tool, or ends a series.
    void Measure();

signals:
    /// The instrument, its state or the mode has changed. A tool also emits this when its caption or readiness has
    /// changed.
    void changed();
    /// The result of current().live() has changed.
    void liveChanged();
    void targetHeightChanged();
    /// Emitted before a measurement that the surveyor has started, by whatever key or button.
    void pressed();
    void measured(const Reading &reading);
    /// Something failed, usually a measurement. Show `text` to the surveyor.
    void failed(const QString &text);

private:
    struct Entry {
        MeasureTool *tool = nullptr;
        ModeListing listing;
    };
    MeasureTool *toolOf(MeasureMode mode) const;
    bool confirmDiscardWork(const Entry &entry) const;
    /// Returns whether the entry belongs to the current mode, or works beside all modes.
    bool isActive(MeasureMode mode, const Entry &entry) const { return mode == m_mode || entry.listing.isCommand; }

    std::unique_ptr<Instrument> m_none;
    Instrument *m_current;
    // The kind of m_current when it was set: one receiver may serve as rover and as base.
    InstrumentKind m_kind = InstrumentKind::None;
    QString m_connected; // identifies the instrument that was connected last
    std::map<MeasureMode, Entry> m_entries;
    MeasureMode m_mode = MeasureMode::Idle;
    MeasureMode m_savedMode = MeasureMode::Idle;
    bool m_isLeaving = false;
    bool m_isPressed = false;
};
