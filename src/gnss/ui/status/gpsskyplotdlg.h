#pragma once

#include "gnss/g2.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CForm;
class GridView;
class QStackedWidget;
class SkyPlotView;
class SwitchBtn;

/// Shows the satellites as a plot and as a list, and lets the surveyor choose which systems the receiver uses.
class CGPSDlgSkyPlot : public CXGDialog {
    Q_OBJECT
public:
    enum Mode { Plot = 0, List = 1, Constellations = 2 };

    explicit CGPSDlgSkyPlot(G2 &gnss, QWidget *parent = nullptr);

    void SetMode(int mode);
    int mode() const { return m_mode; }
    void RefreshData();

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void showSatellites();
    void fillList();
    void buildSystems();
    void applyConstellations();

    G2 &m_gnss;
    int m_mode = Plot;
    int m_previousMode = Plot;
    QTimer m_timer;
    RowModel m_rows;
    int m_signalMask = -1; // the signals for which the columns of the list were created
    QStackedWidget *m_pages;
    SkyPlotView *m_plot;
    GridView *m_list;
    CForm *m_systems;
    QList<std::pair<int, SwitchBtn *>> m_switches;
};
