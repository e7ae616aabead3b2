#pragma once

#include "project/storecontroller.h"

#include <QStringList>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class CQuillmarkDoc;
struct MeasuredHeight;
class PositionConverter;
class QWidget;

/// A command that a tool adds to the point list. It gets the points that are selected there.
struct PointCommand {
    enum Chosen { Any, Some, One };

    int caption; // the number of a text
    const char *icon;
    std::function<void(const QStringList &names)> run;
    // the page of buttons on which it stands; on the first, 0, it is only shown while several points are selected
    int page = 2;
    // which selection it needs; with One, the list closes first, because the tool continues beside the map
    Chosen chosen = Some;

    bool takes(qsizetype count) const { return chosen == Any || (chosen == One ? count == 1 : count >= 1); }
};

/// What the point windows work with. The program has one such object.
struct PointContext : StoreContext {
    Q_OBJECT
public:
    /// Borrows all arguments, which must outlive this object.
    PointContext(CQuillmarkDoc &project, ProjectCoding &coding, ProjectCoordSys &coordSys);

    bool asksForNewCodes = true;
    bool listsUsedCodesOnly = false; // the surveyor's last choice in the list of codes
    QStringList ignoredCodes; // codes that are used without being in the list, until the project closes
    QString folder; // folder in which file dialogs start

    std::function<void()> allowLetters = [] {}; // allows letters in the names of all points

    std::vector<PointCommand> commands;
    /// Shows the point list to select points for the command with this caption.
    std::function<void(int caption)> chooseFor;
    /// Runs the command with this caption, as if the points were selected in the list and its button tapped.
    void run(int caption, const QStringList &names) const;
    /// Returns the present value of the height with which the point was measured, or of what stood on it; nullopt if
    /// there is none.
    std::optional<MeasuredHeight> heightOf(const QString &point) const;
    /// Returns whether the target height comes from the instrument's profile, so that it is not typed.
    std::function<bool()> hasTargetProfile = [] { return false; };

    /// Returns a converter from GNSS positions to project coordinates, or nullptr without a coordinate system.
    std::unique_ptr<PositionConverter> positions() const;
    /// Shows the list of codes. Returns nullopt if the surveyor chose none.
    std::optional<QString> ShowAutomapListDlg(const QString &present, QWidget *parent = nullptr);
};
