#pragma once

#include "survey/cogo/constructions.h"

#include <functional>

/// The figure that the surveyor puts together for an area: corners, and at most one arc entry between two of them.
class AreaFigure {
public:
    /// All pieces one behind the other.
    Path path() const;
    int GetEntryCount() const { return int(path().vertices.size()); }
    bool HasEntries() const { return !m_now.pieces.empty(); }

    /// A corner, or the centre of an arc or a point on it; the arc's end must follow.
    void AddToFigure(const Pnt &point, int kind = Straight);
    /// A straight or an arc. It joins what it touches, whichever way that was drawn and whatever was added first.
    void AddToFigure(const Path &segment);
    /// Joins a segment among points, which close their outline by themselves; false when it touches neither end.
    bool GoOnAlong(const Path &segment);
    /// In place of all else. An open line is closed like points. That of a deed, which misses its beginning a little,
    /// ends there, and the figure knows by how much it missed.
    void TakeWhole(const Path &line, double scale = 1);
    const std::optional<Misclosure> &missed() const { return m_now.missed; }
    /// Whether this segment is a side already, in either direction.
    bool contains(const Path &segment) const;
    /// All that was added last, with the arc that led to it.
    void RemoveLastSegment();
    /// Whether lines are still missing. Points close their outline by themselves.
    bool isOpen() const;
    /// Not where the last segment starts at the end of an arc, which would then end beside its circle.
    bool CanReverse() const;
    /// Leaves the side before it, where there is one.
    void ReverseLastSegment();
    void clear() { *this = {}; }
    void pointRenamed(const QString &oldName, const QString &newName);
    /// What it was put together from, now and before each addition, to follow the points and lines of the project.
    void eachPiece(const std::function<void(Path &)> &follow);

private:
    struct State {
        std::vector<Path> pieces; // lines that don't touch each other yet
        bool endsWithLine = false;
        bool isTurned = false; // by the surveyor, whose order counts from then on
        std::optional<Misclosure> missed = {};
    };

    State m_now;
    std::vector<State> m_before; // each addition
};
