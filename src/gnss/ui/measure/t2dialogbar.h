#pragma once

#include "gnss/ui/gnssdesk.h"

#include <QWidget>

class BarCell;
class CBtn;

/// The measuring bar beside the map: what the instrument's state is, and one large button that measures. What that does
/// follows from the mode.
class CT2DialogBar : public QWidget {
    Q_OBJECT
public:
    explicit CT2DialogBar(GnssDesk &desk, QWidget *parent = nullptr);

    /// After another instrument was chosen or connected.
    void ResetMeasureMode();
    void SetMeasureMode(int mode);
    int measureMode() const { return m_mode; }
    /// Back to plain points after a tool has measured in a mode of its own.
    void RestoreMeasureMode() { SetMeasureMode(G2::Topo); }
    /// False when the surveyor left the list without a choice.
    bool ChooseMeasureMode();
    void OnModeCommand(int mode);
    /// The large button, also by its key.
    void Measure();

    void Refresh();

protected:
    void paintEvent(QPaintEvent *) override;

private:
    void showSatellites();
    void arrangeForScreen();

    GnssDesk &m_desk;
    int m_mode = G2::Topo;
    bool m_isOpen = false; // a window of the bar's
    BarCell *m_solution;
    BarCell *m_dop;
    BarCell *m_satellites;
    CBtn *m_modeButton;
    CBtn *m_tasks;
    CBtn *m_measure;
};
