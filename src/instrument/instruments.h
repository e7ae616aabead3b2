#pragma once

#include "instrument/measuretool.h"

#include <QJsonObject>

#include <map>
#include <memory>
#include <vector>

/// The instrument in use and the measuring mode. Tools listen here, so that they need not follow a change of
/// instrument themselves.
class Instruments : public QObject {
    Q_OBJECT
public:
    Instruments();
    ~Instruments() override;

    /// Without an instrument it is one that is never connected.
    Instrument &current() const { return *m_current; }
    /// The instrument is borrowed; null stands for none. The mode is reset when it is another one.
    void setCurrent(Instrument *instrument);
    /// The instrument in use was connected; the text is the same only for the same one. A mode belongs to the work, so
    /// it goes on, unless the surveyor ends it with another instrument.
    void noteConnected(const QString &instrument);

    /// The tool is borrowed until it is removed.
    void addTool(MeasureMode mode, MeasureTool &tool, ModeListing listing = {});
    void removeTool(const MeasureTool &tool);
    struct OfferedMode {
        MeasureMode mode;
        QString title;
        QString icon;
    };
    std::vector<OfferedMode> offeredModes() const;

    MeasureMode mode() const { return m_mode; }
    /// Of the present mode; null when it has none.
    MeasureTool *tool() const { return toolOf(m_mode); }
    /// The surveyor chose a mode, in the list or by a key; its tool is asked first.
    void OnModeCommand(MeasureMode mode);

    /// Asks him. To be set by whoever shows windows.
    std::function<bool(const QString &mode, const QString &question)> confirmDiscard
        = [](const QString &, const QString &) { return true; };
    /// The surveyor wants to leave the present mode. What it holds is lost only when he agrees; false: he stays.
    bool confirmLeaveMode() const;
    /// Asks as confirmLeaveMode() does; then the mode ends.
    bool LeaveMode();
    /// Before the project is closed: asks for all that any tool holds.
    bool confirmCloseProject() const;
    /// What the tools hold, by their modes; empty when nothing is.
    QJsonObject unsavedWork() const;
    /// Gives it back to them, and the surveyor goes on with it.
    void restoreWork(const QJsonObject &held);

    /// A measurement that runs is cancelled, and the tool before is left.
    void SetMeasureMode(MeasureMode mode);
    /// Back to the last plain mode, when a method has ended. It does nothing within MeasureTool::leave().
    void RestoreMeasureMode();
    /// To the instrument's default mode: it was connected or set up, or another project was opened.
    void ResetMeasureMode();

    /// A new set-up is in the making. The instrument may stand elsewhere than the one in force says, so that places are
    /// unknown.
    bool isMeasuringSetup() const;

    bool canMeasure() const;
    /// What the surveyor must do before the large button can measure; empty when it can.
    QString whyNotReady() const;
    /// The large button: measures for the tool, or ends a series.
    void Measure();

signals:
    /// Another instrument or mode, or a change of the instrument's state. A tool emits it when its caption or its
    /// readiness has changed.
    void changed();
    /// current().live() is another one, or gone.
    void liveChanged();
    void targetHeightChanged();
    /// The surveyor asked for a measurement, by whatever key or button.
    void pressed();
    void measured(const Reading &reading);
    /// A press of the large button failed; the surveyor is to be told.
    void failed(const QString &text);

private:
    struct Entry {
        MeasureTool *tool = nullptr;
        ModeListing listing;
    };
    MeasureTool *toolOf(MeasureMode mode) const;
    bool confirmDiscardWork(const Entry &entry) const;
    /// It is in the present mode, or works beside all modes.
    bool isActive(MeasureMode mode, const Entry &entry) const { return mode == m_mode || entry.listing.isCommand; }

    std::unique_ptr<Instrument> m_none;
    Instrument *m_current;
    InstrumentKind m_kind = InstrumentKind::None; // one receiver may be rover and base
    QString m_connected; // the instrument, to know it again
    std::map<MeasureMode, Entry> m_entries;
    MeasureMode m_mode = MeasureMode::Idle;
    MeasureMode m_savedMode = MeasureMode::Idle;
    bool m_isLeaving = false;
    bool m_isPressed = false;
};
