#pragma once

#include "foundation/failure.h"
#include "kit/scene/scene.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <functional>
#include <optional>

class CNDCControl;
class QLabel;
struct Workbench;

/// The page of every road editor: a list or form, a drawing of what is edited, a note and a few buttons.
class RoadPage : public CXGDialog {
public:
    RoadPage(Workbench &bench, const QString &title, const QString &helpPage);

protected:
    /// Takes ownership of `main`.
    void setMain(QWidget *main);
    CBtn *addAction(int caption, const std::function<void()> &action);
    /// Adds a button that is on or off.
    CBtn *addToggle(int caption, bool isOn, const std::function<void()> &action);
    /// Adds a button that hides the drawing to make room for a longer list, and shows it again.
    void addDrawingToggle(int caption);
    void setNote(const QString &note);

    CNDCControl &drawing() const { return *m_drawing; }
    /// Clears the drawing, and returns the segment for the next one.
    scene::Key newDrawing();
    /// From now on, shows the project's map behind the drawing.
    void showProjectAsBackground();
    /// Fits the box into the drawing, with the same side up as on the map.
    void fitPlan(const scene::Box &box);
    /// Fits the box into the drawing, each axis with its own scale.
    void fitDiagram(const scene::Box &box);
    /// Hides the pages and shows the plan on the map until the surveyor returns.
    virtual void lookAtMap();
    /// Hides the pages and shows the map with what `draw` puts into a sketch. `draw` returns the area to show; `back`
    /// is called when the surveyor returns.
    void showOnMap(const std::function<scene::Box(scene::Key sketch)> &draw, const std::function<void()> &back = {});

    /// Shows a small menu. Returns the index of the chosen entry, or -1.
    int chooseEntry(const QStringList &entries);
    bool confirmDelete(const QString &title, const QString &question);
    /// Asks for a name until `check` accepts it; `check` returns why a name is refused. Returns nullopt if the surveyor
    /// cancelled.
    std::optional<QString> askForName(const QString &title, const QString &question, QString name,
        const std::function<std::optional<Failure>(const QString &)> &check);
    void tell(const QString &message);
    /// Shows the failure, if there is one. Returns true if there is none.
    bool succeeds(const std::optional<Failure> &failure);

    void arrange() override;

    Workbench &m_bench;
    QList<CBtn *> m_actions;

private:
    /// Places the buttons at the bottom of `room`. Returns the height that they take.
    int placeActions(const QRect &room, int columns);
    int placeNote(const QRect &room);

    QWidget *m_panel;
    QWidget *m_main = nullptr;
    CNDCControl *m_drawing;
    QLabel *m_note;
    scene::Key m_sketch;
    scene::Box m_planBox;
};

/// Returns the first free name of a numbered text, such as "Road %1".
QString freeName(int text, int first, const std::function<bool(const QString &)> &isTaken);
/// Returns a check for RoadPage::askForName() that refuses taken names. The text has a placeholder for the name.
std::function<std::optional<Failure>(const QString &)> refusing(
    const std::function<bool(const QString &)> &isTaken, int text);
