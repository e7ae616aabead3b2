#pragma once

#include "uikit/ui/bars/xgtoolbar.h"
#include "units/surveyutility.h"

#include <functional>
#include <optional>

class CMainFrame;
class CStaticEx;
class CSvPnts;
class CViewControlDlg;
class NDCModel;
class SwitchBtn;

/// Chooses one point of the project for another tool: by its name, on the map, from the list, or by storing a new one.
class CSelectPointToolbar : public CXGToolbar {
    Q_OBJECT

public:
    /// The point's name, or nothing when the surveyor leaves.
    using Done = std::function<void(const std::optional<QString> &name)>;

    /// All borrowed.
    CSelectPointToolbar(
        CMainFrame &frame, CSvPnts &points, CSurveyUtility &units, NDCModel &model, CViewControlDlg &viewBar);

    void start(const QString &title, const QString &name, Done done);

private:
    enum Command { Accept = 1, Leave = 52, Database = 1158, NewPoint = 2807 };
    void run(int command);
    void take(const QString &name);
    void refresh();
    void finish(const std::optional<QString> &name);
    void askMap();

    CMainFrame &m_frame;
    CSvPnts &m_points;
    CSurveyUtility &m_units;
    NDCModel &m_model;
    CViewControlDlg &m_viewBar;
    QString m_title;
    Done m_done;
    int m_colourMode = 1;
    CEditEx *m_name;
    CStaticEx *m_place;
    CBtn *m_accept;
    SwitchBtn *m_atOnce;
};
