#pragma once

#include "uikit/ui/bars/xgtoolbar.h"

class TopoState;

/// The bar below the map while points are collected. It shows what the next point gets, and how it joins the line work.
class CTopoToolbar1 : public CXGToolbar {
    Q_OBJECT

public:
    enum Command {
        MainMenu = 49,
        Compact = 26,
        Line = 2878,
        Curve = 2894,
        Arc = 2895,
        UserButton = 1151,
        Code = 2780,
        Figure = 2934
    };

    /// Borrows `state`. The bar handles only the three line buttons itself; the program handles the other commands.
    explicit CTopoToolbar1(TopoState &state, QWidget *parent = nullptr);

    bool IsPointIdFocused() const;

private:
    void show();
    CBtn *addMode(const QString &icon, int tip, int command, int mode);

    TopoState &m_state;
    CEditEx *m_pointId;
    CBtn *m_code;
    CBtn *m_figure;
    CBtn *m_line;
    CBtn *m_curve;
    CBtn *m_arc;
};

/// A bar with four buttons that replaces the large one, to leave more room for the map.
class CTopoToolbar2 : public CXGToolbar {
    Q_OBJECT

public:
    enum Command { Full = 1889, MainMenu = 1726, ViewBar = 1892, MeasuringBar = 1890 };

    explicit CTopoToolbar2(QWidget *parent = nullptr);
    void showState(bool hasViewBar, bool hasMeasuringBar);

private:
    CBtn *m_viewBar;
    CBtn *m_measuringBar;
};

/// A bar with six buttons for tools that make points without measuring. No bar mode shows it.
class CTopoToolbar3 : public CXGToolbar {
public:
    enum Command { MainMenu = 49, Draw = 50, Staking = 1995, Inverse = 2683, Offset = 2684, Pattern = 2685 };

    explicit CTopoToolbar3(QWidget *parent = nullptr);
};
