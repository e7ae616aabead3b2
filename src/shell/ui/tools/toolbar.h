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

/// The base class for the bar of a map tool. A derived class adds its fields and buttons, and overrides recompute() to
/// call a solver and draw a sketch. The bar is created on first use and deleted with the project.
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

    /// Opens the tool over the current one, which comes back when this one ends.
    void open();
    /// Opens the tool in place of the current one.
    void openInstead();
    void end();
    /// Returns whether the tool is open and no other one lies over it.
    bool isInFront() const { return m_bench.frame.isShown(m_mode); }

protected:
    ToolBar(Workbench &bench, BarMode mode);

    /// The result of the current entries.
    struct Outcome {
        QString text = {}; // the result in a few lines, or what is missing
        bool canStore = false;
    };
    /// Called while the bar is in front, whenever a field, a point, a figure, the design or a setting has changed.
    /// `sketch` is empty, and is deleted when the bar is no longer in front.
    virtual Outcome recompute(scene::Key sketch) = 0;
    /// Called when Store is pressed, right after recompute() and only if its outcome can be stored.
    virtual void store() { }
    /// Called before each command. Completes entries whose result would arrive only a moment after the field was left,
    /// so that they count even if the surveyor taps a button quickly.
    virtual void finishEntries() { }
    /// Carries out the commands of the bar's own buttons, which are numbered from FirstOwnCommand.
    virtual void run(int /*command*/) { }
    /// Asks the map for the picks that the tool needs, each time the tool comes to the front. By default, a tap fills
    /// the point field that had the focus last, and moves on to the next one.
    virtual void askMap();
    /// Called before Done or Escape ends the tool. It may ask the surveyor; if it returns false, the tool stays open.
    virtual bool mayEnd() { return true; }
    /// Called when the tool has ended, for whatever reason.
    virtual void ended() { }

    /// Adds one of the fields from typedfields.h.
    template <class Field, class... Modes> Field *addField(const QString &label, Modes... modes)
    {
        auto *field = new Field(m_bench.units, modes...);
        adoptField(label, field);
        return field;
    }
    /// Adds a list to choose from. Its items have the numbers 0, 1, 2 and so on.
    CComboEx *addChoice(const QString &label, const QStringList &items);
    /// Adds the row that shows the text of the outcome.
    void addOutcome();
    CBtn *addStoreButton(const QString &caption = {}, const QString &icon = {});
    /// Adds the button that ends the tool. Without a caption it says Done, with an arrow; with one, such as Cancel, it
    /// has a cross.
    CBtn *addDoneButton(const QString &caption = {});
    /// Shows or hides a widget together with its label.
    void setShown(QWidget *piece, bool isShown);

    void refresh();
    /// Lets the next tap on the map fill this field.
    void pickInto(CEditEx *field);
    /// Lets a tap fill the field `direction` as well, with the direction from the point in `station` to the tapped
    /// point.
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
    QHash<const QObject *, PointField *> m_stations; // the station of each direction field
    CEditEx *m_picking = nullptr;
    bool m_isEntering = false; // something was typed since the field got the focus
    CStaticEx *m_text = nullptr;
    CBtn *m_store = nullptr;
};
