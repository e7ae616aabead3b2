#pragma once

#include "uikit/ui/bars/xgtoolbar.h"

#include <optional>

class CEdFcfDoc;
class CFigures;
class TopoState;

/// Lets the surveyor choose one of the project's feature codes; an empty one stands for none.
std::optional<QString> chooseCode(const CEdFcfDoc &codes, const QString &present, QWidget *parent);

/// The bar below the map while points are collected: what the next point gets, and how it joins the line work.
class CTopoToolbar1 : public CXGToolbar {
    Q_OBJECT

public:
    enum Command { MainMenu = 49, Compact = 26, Line = 2878, Curve = 2894, Arc = 2895, UserButton = 1151 };

    /// All borrowed. MainMenu, Compact and UserButton are left to the program.
    CTopoToolbar1(TopoState &state, CEdFcfDoc &codes, CFigures &figures, QWidget *parent = nullptr);

    bool IsPointIdFocused() const;
    void ChooseCode();
    void ChooseFigure();

private:
    void show();
    CBtn *addMode(const QString &icon, int tip, int command, int mode);

    TopoState &m_state;
    CEdFcfDoc &m_codes;
    CFigures &m_figures;
    CEditEx *m_pointId;
    CBtn *m_code;
    CBtn *m_figure;
    CBtn *m_line;
    CBtn *m_curve;
    CBtn *m_arc;
};

/// Four buttons in its place, so that the map is larger.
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
