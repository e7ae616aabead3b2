#pragma once

#include "kit/scene/scene.h"
#include "shell/barmodes.h"
#include "shell/mappick.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "uikit/ui/bars/xgtoolbar.h"
#include "uikit/ui/controls/typedfields.h"

#include <QHash>

class CStaticEx;

/// The bar of a tool on the map: its fields, one recompute() that calls a plain solver and draws the sketch, and the
/// buttons Store, Report and Done. It is made on first use and dies with the project.
///     class MidpointBar : public ToolBar {
///     public:
///         static constexpr BarMode barMode = ...;
///         explicit MidpointBar(Workbench &bench) : ToolBar(bench, barMode) { m_from = addField<PointField>(from); ...
///         }
///     protected:
///         Outcome recompute(scene::Key sketch) override;
///         void store() override;
///     };
///     ToolBar::of<MidpointBar>(bench).open();
class ToolBar : public CXGToolbar {
    Q_OBJECT

public:
    template <class Bar> static Bar &of(Workbench &bench)
    {
        if (!bench.frame.toolbar(Bar::barMode))
            bench.frame.addProjectToolbar(Bar::barMode, new Bar(bench));
        return *static_cast<Bar *>(bench.frame.toolbar(Bar::barMode));
    }

    /// Over the present tool, which comes back when this one ends.
    void open();
    /// In place of the present tool.
    void openInstead();
    void end();
    /// Open, and no other tool lies over it.
    bool isInFront() const { return m_bench.frame.isShown(m_mode); }

protected:
    ToolBar(Workbench &bench, BarMode mode);

    /// What the inputs give.
    struct Outcome {
        QString text = {}; // the result in a few lines, or what is missing
        bool canStore = false;
    };
    /// Called while the bar is in front, whenever a field, a point, a figure or a setting has changed. The sketch is
    /// empty, and goes with the bar.
    virtual Outcome recompute(scene::Key sketch) = 0;
    /// Only called when the last outcome allowed it, and right after that was computed.
    virtual void store() { }
    /// Before each command. An entry whose result comes a moment after the field was left counts for the button that a
    /// quick finger taps next.
    virtual void finishEntries() { }
    /// The commands of the bar's own buttons, which are numbered from FirstOwnCommand.
    virtual void run(int /*command*/) { }
    /// Asks the map for what the tool wants, each time that it comes to the front. Without an override a tap fills the
    /// point field that had the focus last, and goes on to the next one.
    virtual void askMap();
    /// Before Done or Escape ends the tool. It may ask the surveyor; with false he stays.
    virtual bool mayEnd() { return true; }
    /// The tool has ended, in whichever way.
    virtual void ended() { }

    /// One of the typed fields.
    template <class Field, class... Modes> Field *addField(const QString &label, Modes... modes)
    {
        auto *field = new Field(m_bench.units, modes...);
        adoptField(label, field);
        return field;
    }
    /// The items have the numbers 0, 1, 2.
    CComboEx *addChoice(const QString &label, const QStringList &items);
    /// The row that shows the outcome's text.
    void addOutcome();
    CBtn *addStoreButton(const QString &caption = {}, const QString &icon = {});
    /// Writes the outcome's report into the history, once, and shows that.
    CBtn *addDoneButton(const QString &caption = {});
    /// Shows or hides a piece with its label.
    void setShown(QWidget *piece, bool isShown);

    void refresh();
    /// The field that the next tap fills.
    void pickInto(CEditEx *field);
    /// A tap fills this one, too: with the direction that leads to the tapped point. Another station has another one.
    void pairDirectionField(PointField *station, CEditEx *direction) { m_stations.insert(direction, station); }

    enum BarCommand { Store = 100, FirstOwnCommand };
    Workbench &m_bench;

    bool eventFilter(QObject *watched, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void adoptField(const QString &label, CEditEx *field);
    void followFrame();
    void focusFirstField();
    void carryOut(int command);
    void takePoint(const MapPick &pick);
    void takeDirection(const MapPick &pick);
    void focusNextTapField();
    QList<CEditEx *> tappableFields() const;
    QString sketchName() const { return QStringLiteral("tool%1").arg(int(m_mode)); }

    BarMode m_mode;
    bool m_isOpen = false;
    Outcome m_outcome;
    QList<CEditEx *> m_fields;
    QHash<const QObject *, PointField *> m_stations; // by the field of the direction from there
    CEditEx *m_picking = nullptr;
    bool m_isEntering = false; // something was typed since the focus came
    CStaticEx *m_text = nullptr;
    CBtn *m_store = nullptr;
};
