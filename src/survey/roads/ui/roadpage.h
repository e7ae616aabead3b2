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
    /// The page takes it over.
    void setMain(QWidget *main);
    CBtn *addAction(int caption, const std::function<void()> &action);
    /// A button that is on or off.
    CBtn *addToggle(int caption, bool isOn, const std::function<void()> &action);
    /// A button that shows or hides the drawing, for a longer list.
    void addDrawingToggle(int caption);
    void setNote(const QString &note);

    CNDCControl &drawing() const { return *m_drawing; }
    /// Empties the drawing and returns where the next one goes.
    scene::Key newDrawing();
    /// The project's map lies behind the drawing from now on.
    void showProjectAsBackground();
    void fitPlan(const scene::Box &box);
    /// Each axis fills the drawing.
    void fitDiagram(const scene::Box &box);
    /// The pages step aside for the map, which shows the plan too, until the surveyor comes back.
    virtual void lookAtMap();
    /// Steps aside for a map with what `draw` puts into a sketch; it returns the box to look at.
    void showOnMap(const std::function<scene::Box(scene::Key sketch)> &draw, const std::function<void()> &back = {});

    /// From a small menu; -1 when none was chosen.
    int chooseEntry(const QStringList &entries);
    bool confirmDelete(const QString &title, const QString &question);
    /// `check` returns why a name is refused, and it is asked for again.
    std::optional<QString> askForName(const QString &title, const QString &question, QString name,
        const std::function<std::optional<Failure>(const QString &)> &check);
    void tell(const QString &message);
    /// Tells the surveyor of a failure.
    bool succeeds(const std::optional<Failure> &failure);

    void arrange() override;

    Workbench &m_bench;
    QList<CBtn *> m_actions;

private:
    /// Returns the height that they take at the bottom of the room.
    int placeActions(const QRect &room, int columns);
    int placeNote(const QRect &room);

    QWidget *m_panel;
    QWidget *m_main = nullptr;
    CNDCControl *m_drawing;
    QLabel *m_note;
    scene::Key m_sketch;
    scene::Box m_planBox;
};

/// The first of a text's numbered names, such as "Road %1", that is not taken.
QString freeName(int text, int first, const std::function<bool(const QString &)> &isTaken);
/// The check for RoadPage::askForName that refuses a name that is taken, with a text that has a place for it.
std::function<std::optional<Failure>(const QString &)> refusing(
    const std::function<bool(const QString &)> &isTaken, int text);
