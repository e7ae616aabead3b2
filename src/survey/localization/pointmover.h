#pragma once

#include "foundation/failure.h"
#include "survey/localization/pointmove.h"

class CQuillmarkDoc;
class RawRecords;

/// Rotates, shifts and scales points of the open project as one step, and takes the last such step back. It ends with
/// the project.
class PointMover {
public:
    explicit PointMover(CQuillmarkDoc &project) : m_project(project) { }

    struct Outcome {
        std::optional<Failure> failure = {}; // then nothing has changed
        int count = 0;
        QStringList left = {}; // not put back, because they were moved, renamed or deleted since
        bool endsSetup = false; // the station or the backsight lies elsewhere
    };

    /// The project's points that a typed list such as "1-20, 35" names.
    [[nodiscard]] std::optional<Failure> findPoints(const QString &list, QStringList &names) const;
    /// A move that is not active writes nothing, and the one before it can still be undone.
    Outcome ApplyToPoints(const PointMove &move, const QStringList &names);

    /// Once the points have been computed again, the move stays.
    bool canUndo() const;
    Outcome undo();

private:
    [[nodiscard]] std::optional<Failure> checkMove(const PointMove &move) const;
    Outcome store(const std::vector<Pnt> &places, const RawRecords &records);

    CQuillmarkDoc &m_project;
    std::vector<Pnt> m_before;
    std::vector<Pnt> m_after;
    std::uint16_t m_step = 0; // of the point store
    int m_replays = 0; // that it had taken over by then
};
