#include "coding/ui/topotoolbar.h"

#include "coding/topostate.h"
#include "text_app_ui.h"
#include "text_shell.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/forms/formfield.h"

CTopoToolbar1::CTopoToolbar1(TopoState &state, QWidget *parent) : CXGToolbar(parent), m_state(state)
{
    setTightOnLowScreen(true);
    addButton({}, "list", MainMenu)->setAccessibleName(CLoadStr(text::MainMenu));
    m_pointId = addEdit(CLoadStr(text::NextPoint), {}, {}, CEditEx::FromKeyPad);
    FormField::of(m_pointId)->setStacked();
    m_code = new CBtn({}, "tag");
    m_code->setAccessibleName(CLoadStr(text::NextCode));
    m_code->setIconAbove(true);
    m_code->setShowsName();
    add(m_code, 1);
    breakRow();
    m_line = addMode("slash-lg", text::JoinByLine, Line, DrawLine);
    m_curve = addMode("bezier2", text::JoinByCurve, Curve, DrawSpline);
    m_arc = addMode("curve", text::JoinByArc, Arc, DrawArcThrough);
    m_figure = new CBtn({}, "three-dots"); // opens what a line may need next
    m_figure->setIconAbove(true);
    m_figure->setShowsName();
    m_figure->setAccessibleName(CLoadStr(text::CurrentFigure));
    add(m_figure, 1);
    auto *user = addButton({}, "star", UserButton);
    user->setTip(CLoadStr(text::RunUserAction));
    user->setAccessibleName(CLoadStr(text::RunUserAction));
    auto *compact = addButton({}, "chevron-bar-down", Compact);
    compact->setTip(CLoadStr(text::SmallerBar));
    compact->setAccessibleName(CLoadStr(text::SmallerBar));

    connect(m_pointId, &CEditEx::editingFinished, this, [this] {
        m_pointId->setModified(false); // so that show() can put the next name into the field although it has the focus
        const QString typed = m_pointId->text().trimmed();
        if (typed != m_state.pointId())
            m_state.SetPointId(typed);
        show();
    });
    connect(m_code, &CBtn::clicked, this, [this] { emit commandGiven(Code); });
    connect(m_figure, &CBtn::clicked, this, [this] { emit commandGiven(Figure); });
    connect(&m_state, &TopoState::changed, this, &CTopoToolbar1::show);
    show();
}

CBtn *CTopoToolbar1::addMode(const QString &icon, int tip, int command, int mode)
{
    CBtn *button = addButton({}, icon, command);
    button->setCheckable(true);
    button->setTip(CLoadStr(tip));
    button->setAccessibleName(CLoadStr(tip));
    connect(button, &CBtn::clicked, this, [this, mode] { m_state.ToggleSelectionMode(mode); });
    return button;
}

bool CTopoToolbar1::IsPointIdFocused() const { return m_pointId->hasFocus(); }

void CTopoToolbar1::show()
{
    if (!m_pointId->hasFocus() || !m_pointId->isModified())
        m_pointId->setText(m_state.pointId());
    m_code->setText(m_state.shownDescription());
    m_figure->setText(m_state.figureText());
    const int mode = m_state.selectionMode();
    m_line->setChecked(mode == DrawLine);
    m_curve->setChecked(mode == DrawSpline);
    m_arc->setChecked(mode == DrawArcThrough);
    m_arc->setEnabled(m_state.canDrawArc());
}

CTopoToolbar2::CTopoToolbar2(QWidget *parent) : CXGToolbar(parent)
{
    addButton({}, "chevron-bar-up", Full)->setAccessibleName(CLoadStr(text::LargerBar));
    addButton(CLoadStr(text::MainMenu), "list", MainMenu);
    m_viewBar = addButton({}, "arrows-move", ViewBar);
    m_viewBar->setAccessibleName(CLoadStr(text::ShowViewBar));
    m_viewBar->setTip(CLoadStr(text::ShowViewBar));
    m_viewBar->setCheckable(true);
    m_measuringBar = addButton({}, "rover", MeasuringBar);
    m_measuringBar->setAccessibleName(CLoadStr(text::ShowMeasuringBar));
    m_measuringBar->setTip(CLoadStr(text::ShowMeasuringBar));
    m_measuringBar->setCheckable(true);
}

void CTopoToolbar2::showState(bool hasViewBar, bool hasMeasuringBar)
{
    m_viewBar->setChecked(hasViewBar);
    m_measuringBar->setChecked(hasMeasuringBar);
}

CTopoToolbar3::CTopoToolbar3(QWidget *parent) : CXGToolbar(parent)
{
    constexpr std::tuple<Command, const char *, int> buttons[]
        = {{MainMenu, "list", text::MainMenu}, {Draw, "vector-pen", text::MenuDraw},
            {Staking, "stake", text::MenuStaking}, {Inverse, "arrows-angle-expand", text::MenuInverse},
            {Offset, "distribute-vertical", text::MenuOffset}, {Pattern, "grid-3x3-gap", text::MenuPattern}};
    for (const auto &[command, icon, name] : buttons)
        addButton({}, icon, command)->setAccessibleName(CLoadStr(name));
}
