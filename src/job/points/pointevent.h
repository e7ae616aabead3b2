#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "job/points/linecommand.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

/// The change of one point. Points that were deleted or renamed no longer exist under their old name. Kept small, since
/// an import may bring a million.
struct PointEvent {
    enum Kind : std::uint8_t { Added, Changed, Renamed, Deleted };
    const QString &oldName() const { return before->name; }

    QString name;
    std::shared_ptr<const Pnt> before = nullptr; // the former state; nullptr for a new point
    LineJoin line = {}; // the line that the point joins
    int role = 0;
    Kind kind : 2 = Added;
    bool lookChanged : 1 = false; // code or surface attribute
    bool isMovedByStep : 1 = false; // by the step itself, not by a recomputation
    bool isUndo : 1 = false; // the step with this number is undone: restore everything that belonged to it
    std::uint16_t step = 0; // number of the step if "undo last point" can take it back, else 0
    bool canBeUndone() const { return step != 0 && !isUndo; }
};

/// The interface of a class that keeps a file of its own in step with the points, as the figures do. Its changes belong
/// to the same step.
class PointListener {
public:
    virtual ~PointListener() = default;
    /// Called when the points are about to change. What is written must be on the medium on return. A failure undoes
    /// the whole step.
    [[nodiscard]] virtual std::optional<Failure> follow(const std::vector<PointEvent> &events) = 0;
    /// Called when the step failed later: restores everything as it was before follow().
    virtual void undo() = 0;
};
