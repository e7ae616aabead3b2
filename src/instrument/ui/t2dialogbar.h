#pragma once

#include "instrument/ui/instrumentkindentry.h"

#include <QWidget>

class CBtn;
class Instruments;

/// The measuring bar beside the map, for every kind of instrument: its own cells on top, the mode, its tasks, and one
/// large button that measures for the tool of the mode.
class CT2DialogBar : public QWidget {
    Q_OBJECT
public:
    /// The instruments are borrowed.
    explicit CT2DialogBar(Instruments &instruments, QWidget *parent = nullptr);

    /// Lays the bar out for another kind.
    void CreateButtons(const InstrumentKindEntry &offer);
    /// The list of modes. False when the surveyor left it without a choice.
    bool ChooseMeasureMode();
    /// The large button.
    void measure();
    CBtn &measureButton() const { return *m_measure; }
    /// The mode button: what the running method offers, or else the list of modes.
    void OnModeMenu();

signals:
    /// The task button was pressed while nothing is connected.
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
