#pragma once

#include "coding/path.h"
#include "drawing/ndcmodel.h"
#include "shell/ui/tools/toolbar.h"

/// A point field that tells when its name is complete: after Enter, when it is left, or when the name was fetched.
class EnteredPointField : public PointField {
public:
    explicit EnteredPointField(const CSurveyUtility &units, int modes = PointName);

    /// Called a moment later, once for each new name.
    std::function<void()> entered;
    /// Calls it now if it is due.
    void callEnteredIfPending();
    /// A name that the surveyor did not enter.
    void showName(const QString &name);
    void ModeReturn(const QString &text, double value) override;

protected:
    void focusOutEvent(QFocusEvent *event) override;

private:
    void scheduleEntered();

    QString m_reportedName;
    bool m_isCallPending = false;
};

/// What the bars of the calculations have in common.
class CogoBar : public ToolBar {
protected:
    using ToolBar::ToolBar;
    void finishEntries() override;

    double scale() const;
    /// A button with a short caption, and a longer tip for the surveyor who holds it.
    CBtn *addCommand(int caption, const QString &icon, int command, int tip = 0);
    /// A button without a caption, where the room is needed for fields.
    CBtn *addIconCommand(int name, const QString &icon, int command);
    CBtn *addSmallDoneButton();
    EnteredPointField *addEnteredPoint(int label, std::function<void()> entered);
    static void setLabel(QWidget *field, int label);
    static void focus(CEditEx *field);
    /// Over the map, until the tool changes.
    void setTitle(const QString &title);
    /// The values with these labels are shown large.
    void showResult(const QString &title, const QString &report, const QStringList &figures = {});
    /// The points that the shown fields name: what is computed rests on them.
    QStringList sourcePoints() const;
    /// Of these, the ones between which a typed value was taken.
    QStringList sourcePointsOfValues() const;
    /// What is wrong with the first shown field that holds something unusable; empty when there is none.
    QString entryProblem() const;

    void markKnown(scene::Key sketch, const PntXYZ &place);
    void markResult(scene::Key sketch, const PntXYZ &place, const QString &label = {});
    void drawPath(scene::Key sketch, const Path &path, const SketchLine &look);
    /// For lines that only show how a point is constructed.
    static SketchLine constructionLineStyle();
    static constexpr double rayLength = 1000; // of a direction without a distance

private:
    QList<EnteredPointField *> m_enteredPoints;
};
