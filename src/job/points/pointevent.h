#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "job/points/linecommand.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

/// One point that changed. Deleted and renamed points are gone under their old name. Small: an import brings a million.
struct PointEvent {
    enum Kind : std::uint8_t { Added, Changed, Renamed, Deleted };
    const QString &oldName() const { return before->name; }

    QString name;
    std::shared_ptr<const Pnt> before = nullptr; // of a changed, renamed or deleted point
    LineJoin line = {}; // that a stored point joins
    int role = 0;
    Kind kind : 2 = Added;
    bool lookChanged : 1 = false; // code or surface attribute
    bool isMovedByStep : 1 = false; // else what it was computed from has moved it
    bool isUndo : 1 = false; // the step of that number is taken back: all is to be as it was before
    std::uint16_t step = 0; // the number of a step that "undo last point" can take back; else 0
    bool canBeUndone() const { return step != 0 && !isUndo; }
};

/// Whoever keeps a file of its own in step with the points, as the figures do. Its change belongs to the same step.
class PointListener {
public:
    virtual ~PointListener() = default;
    /// The points are about to change like this. What is written must be on the medium on return; a failure takes the
    /// whole step back.
    [[nodiscard]] virtual std::optional<Failure> follow(const std::vector<PointEvent> &events) = 0;
    /// The step failed elsewhere: everything as it was before follow().
    virtual void undo() = 0;
};
