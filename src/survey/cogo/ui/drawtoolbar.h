#pragma once

#include "survey/cogo/constructions.h"
#include "survey/cogo/drawsteps.h"
#include "survey/cogo/ui/cogobar.h"

struct T2DistoReading;

/// Draws line work: new points by direction and distance or along arcs, or lines between stored points.
class CDrawToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = DrawMode;
    explicit CDrawToolbar(Workbench &bench);

    /// Opens the bar to draw from the end of `figure` or from the point `start`. Without either, drawing continues
    /// where it last ended.
    void Open(const QString &start = {}, const figure_rec *figure = nullptr);
    /// Opens the bar to join stored points. They extend `figure`, or begin a new one if it is nullptr.
    void JoinPoints(const figure_rec *figure);
    /// Opens the bar to add a corner to `figure` by direction and distance, for corners that cannot be measured.
    void AddCorner(const figure_rec *figure);

protected:
    Outcome recompute(scene::Key sketch) override { return UpdatePreview(sketch); }
    void store() override { storeStep(false); }
    void run(int command) override;
    void ended() override { m_steps.clear(); }
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    enum Command { TurnLeft = FirstOwnCommand, TurnRight, StoreThroughDialog, Undo, JoinTyped };
    enum Mode { Line, Arc, LinePoints, ArcPoints, Join };
    enum JoinKind { JoinLine, JoinArcRight, JoinArcLeft, JoinArcThrough, JoinSpline };

    // Defined in drawtoolbarlayout.cpp
    void addValueFields();
    void addButtons();
    void showMode();
    int hintFor(const QObject *control) const;

    Mode mode() const;
    bool isArcMode() const { return mode() == Arc || mode() == ArcPoints; }
    bool needsThirdPoint() const;
    double turnAngle() const;
    /// Records that the line arrives at the point `at` from the point `from`, and enters `direction` for the next
    /// segment.
    void setArrival(const QString &at, const QString &from, double direction, const QStringList &sourcePoints = {});
    bool keepsDirection() const;
    /// Returns the point from which the line arrives at the start point. It is empty if the surveyor has changed the
    /// direction or the start.
    QString previousPoint() const;
    ArcInput arcInput() const;
    Outcome UpdatePreview(scene::Key sketch);
    Outcome previewLine(scene::Key sketch, const Pnt &start);
    Outcome previewArc(scene::Key sketch, const Pnt &start);
    void askForNextPoint();
    void join();
    void storeStep(bool throughDialog);
    bool resolvePoint(DrawStep &step, bool isCentre, bool throughDialog);
    bool commit(const DrawStep &step);
    void undo();
    /// Takes over a reading that a distance meter sent on its own. In the line modes, a distance also stores the step.
    void takeMeterReading(const T2DistoReading &reading, bool isDirection);

    DrawSteps m_steps;
    std::optional<DrawStep> m_next; // what the preview shows
    double m_nextDirection = undefined;
    struct {
        QString at, from;
        double direction = undefined;
        QStringList sourcePoints; // points between which `direction` was taken, before any turn to the left or right
    } m_arrival;

    CComboEx *m_mode, *m_turn, *m_definition, *m_rotation, *m_joinKind;
    EnteredPointField *m_start, *m_second, *m_third;
    TypedField *m_direction, *m_distance, *m_otherTurn, *m_delta, *m_length, *m_radius;
    CBtn *m_left, *m_right, *m_store, *m_storeAs, *m_undo, *m_join;
};
