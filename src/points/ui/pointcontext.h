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

/// A command that a tool adds to the point list. It gets the points that are chosen there.
struct PointCommand {
    enum Chosen { Any, Some, One };

    int caption; // the number of a text
    const char *icon;
    std::function<void(const QStringList &names)> run;
    int page = 2; // of the list's buttons; on the first one, 0, are those for several points
    Chosen chosen = Some; // what it needs. With one point the tool goes on beside the map, so the list closes before.

    bool takes(qsizetype count) const { return chosen == Any || (chosen == One ? count == 1 : count >= 1); }
};

/// All that the point windows work with. The program has one.
struct PointContext : StoreContext {
    Q_OBJECT
public:
    /// All borrowed.
    PointContext(CQuillmarkDoc &project, ProjectCoding &coding, ProjectCoordSys &coordSys);

    bool asksForNewCodes = true;
    bool listsUsedCodesOnly = false; // the surveyor's last choice in the list of codes
    QStringList ignoredCodes; // of the list, as the surveyor wants it until the project closes
    QString folder; // where files are looked for at first

    std::function<void()> allowLetters = [] {}; // in the names of all points

    std::vector<PointCommand> commands;
    /// Shows the list of points to choose some for one of these, by its caption.
    std::function<void(int caption)> chooseFor;
    /// As if the points were chosen in the list, and this button tapped.
    void run(int caption, const QStringList &names) const;
    /// With which the point was measured, or which something had that stood on it; as it is known by now.
    std::optional<MeasuredHeight> heightOf(const QString &point) const;
    /// The target's height comes from the instrument's profile and is not typed.
    std::function<bool()> hasTargetProfile = [] { return false; };

    /// GNSS positions into project coordinates; none without a coordinate system.
    std::unique_ptr<PositionConverter> positions() const;
    /// Shows the list of codes; none when the surveyor leaves it without a choice.
    std::optional<QString> ShowAutomapListDlg(const QString &present, QWidget *parent = nullptr);
};
