#pragma once

#include "instrument/measuretool.h"

#include <map>
#include <memory>

/// The instrument in use and the measuring mode. Tools listen here, so that they need not follow a change of
/// instrument themselves.
class Instruments : public QObject {
    Q_OBJECT
public:
    Instruments();
    ~Instruments() override;

    /// Without an instrument it is one that is never connected.
    Instrument &current() const { return *m_current; }
    /// The instrument is borrowed; null stands for none. The mode is reset.
    void setCurrent(Instrument *instrument);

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
    /// A measurement that runs is cancelled, and the tool before is left.
    void SetMeasureMode(MeasureMode mode);
    /// Back to the last plain mode, when a method has ended. It does nothing within MeasureTool::leave().
    void RestoreMeasureMode();
    /// To the instrument's default mode: it was connected or set up, or another project was opened.
    void ResetMeasureMode();

    bool canMeasure() const;
    /// The large button: measures for the tool, or ends a series.
    void Measure();

signals:
    /// Another instrument or mode, or a change of the instrument's state. A tool emits it when its caption or its
    /// readiness has changed.
    void changed();
    /// current().live() is another one, or gone.
    void liveChanged();
    void targetHeightChanged();
    void measured(const Reading &reading);
    /// A press of the large button failed; the surveyor is to be told.
    void failed(const QString &text);

private:
    struct Entry {
        MeasureTool *tool = nullptr;
        ModeListing listing;
    };
    MeasureTool *toolOf(MeasureMode mode) const;

    std::unique_ptr<Instrument> m_none;
    Instrument *m_current;
    std::map<MeasureMode, Entry> m_entries;
    MeasureMode m_mode = MeasureMode::Idle;
    MeasureMode m_savedMode = MeasureMode::Idle;
    bool m_isLeaving = false;
    bool m_isPressed = false;
};
