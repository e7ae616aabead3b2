#pragma once

#include "instrument/ui/instrumentkindentry.h"

#include <QWidget>

class CBtn;
class Instruments;

/// The measuring bar beside the map, for every kind of instrument: the instrument's cells at the top, then the buttons
/// for mode and tasks, and the large button that measures for the tool of the mode.
class CT2DialogBar : public QWidget {
    Q_OBJECT
public:
    /// Borrows `instruments`, which must outlive this object.
    explicit CT2DialogBar(Instruments &instruments, QWidget *parent = nullptr);

    /// Arranges the bar for another kind of instrument.
    void CreateButtons(const InstrumentKindEntry &offer);
    /// Shows the list of modes. Returns false if the surveyor left it without a choice.
    bool ChooseMeasureMode();
    /// Handles the large button.
    void measure();
    CBtn &measureButton() const { return *m_measure; }
    /// Handles the mode button: shows what the current method offers, or else the list of modes.
    void OnModeMenu();

signals:
    /// The surveyor wants to choose or connect an instrument.
    void connectionWanted();

protected:
    void paintEvent(QPaintEvent *) override;

private:
    CBtn *addButton();
    void showTasks();
    void refresh();
    void adoptButton(CBtn *button);
    void arrangeForScreen();

    Instruments &m_instruments;
    InstrumentKindEntry m_kindEntry;
    std::unique_ptr<QWidget> m_cells;
    CBtn *m_modeButton;
    CBtn *m_tasks;
    CBtn *m_measure;
};
