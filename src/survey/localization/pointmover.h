#pragma once

#include "foundation/failure.h"
#include "survey/localization/pointmove.h"

class CQuillmarkDoc;
class RawRecords;

/// Rotates, shifts and scales points of the open project in one step, and undoes the last such step. Lives as long as
/// the project is open.
class PointMover {
public:
    explicit PointMover(CQuillmarkDoc &project) : m_project(project) { }

    struct Outcome {
        std::optional<Failure> failure = {}; // if set, nothing has changed
        int count = 0;
        QStringList left = {}; // not put back, because they were moved, renamed or deleted since
        bool endsSetup = false; // the station or the backsight has moved
    };

    /// Finds the project's points in a typed list such as "1-20, 35". Fails if there are none.
    [[nodiscard]] std::optional<Failure> findPoints(const QString &list, QStringList &names) const;
    /// Moves the points. A move without an effect writes nothing, and the previous one can still be undone.
    Outcome ApplyToPoints(const PointMove &move, const QStringList &names);

    /// Returns whether the last move can be undone. It cannot once the points were recomputed.
    bool canUndo() const;
    Outcome undo();

private:
    [[nodiscard]] std::optional<Failure> checkMove(const PointMove &move) const;
    Outcome store(const std::vector<Pnt> &places, const RawRecords &records);

    CQuillmarkDoc &m_project;
    std::vector<Pnt> m_before;
    std::vector<Pnt> m_after;
    std::uint16_t m_step = 0; // the move's number among the undo steps of the point store
    int m_replays = 0; // the number of replays before the move, since a later one makes it final
};
