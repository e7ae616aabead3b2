#pragma once

#include "coding/path.h"
#include "drawing/ndcmodel.h"
#include "shell/ui/tools/toolbar.h"

/// A point field that reports when its name is complete: after Enter, when it loses the focus, or when the name was
/// fetched.
class EnteredPointField : public PointField {
public:
    explicit EnteredPointField(const CSurveyUtility &units, int modes = PointName);

    /// Called shortly after a new name is complete, once for each name.
    std::function<void()> entered;
    /// Calls `entered` at once if a call is pending.
    void callEnteredIfPending();
    /// Sets the name without a call of `entered`.
    void showName(const QString &name);
    void ModeReturn(const QString &text, double value) override;

protected:
    void focusOutEvent(QFocusEvent *event) override;

private:
    void scheduleEntered();

    QString m_reportedName;
    bool m_isCallPending = false;
};

/// The base class of the bars for coordinate geometry.
class CogoBar : public ToolBar {
protected:
    using ToolBar::ToolBar;
    void finishEntries() override;

    double scale() const;
    /// Adds a button with a short caption. `tip` is a longer text that appears while the button is held.
    CBtn *addCommand(int caption, const QString &icon, int command, int tip = 0);
    /// Adds a button with only an icon, which leaves more room for fields. `name` is its tip.
    CBtn *addIconCommand(int name, const QString &icon, int command);
    CBtn *addSmallDoneButton();
    EnteredPointField *addEnteredPoint(int label, std::function<void()> entered);
    static void setLabel(QWidget *field, int label);
    static void focus(CEditEx *field);
    /// Shows a title over the map until the tool changes.
    void setTitle(const QString &title);
    /// Shows a report on a page of its own. The values whose labels are in `figures` are shown large.
    void showResult(const QString &title, const QString &report, const QStringList &figures = {});
    /// Returns the points on which the result depends: those named in visible fields, and those between which a visible
    /// value was taken.
    QStringList sourcePoints() const;
    /// Returns the points between which the values in visible fields were taken.
    QStringList sourcePointsOfValues() const;
    /// Returns what is wrong with the first visible field whose entry cannot be used, or an empty text.
    QString entryProblem() const;

    void markKnown(scene::Key sketch, const PntXYZ &place);
    void markResult(scene::Key sketch, const PntXYZ &place, const QString &label = {});
    void drawPath(scene::Key sketch, const Path &path, const SketchLine &look);
    /// Returns the style for lines that only show how a point is constructed.
    static SketchLine constructionLineStyle();
    static constexpr double rayLength = 1000; // drawn length of a direction without a distance

private:
    QList<EnteredPointField *> m_enteredPoints;
};
