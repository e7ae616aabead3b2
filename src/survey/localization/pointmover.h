#pragma once

#include "foundation/failure.h"
#include "survey/localization/pointmove.h"

#include <QObject>

class CQuillmarkDoc;
class RawRecords;
struct PointNews;

/// Rotates, shifts and scales points of the open project as one step, and takes the last such step back. It ends with
/// the project.
class PointMover : public QObject {
public:
    explicit PointMover(CQuillmarkDoc &project);

    struct Outcome {
        std::optional<Failure> failure = {}; // then nothing has changed
        int count = 0;
        bool hasEndedSetup = false; // the station or its backsight has moved
        QStringList left = {}; // not put back, because they were moved, renamed or deleted since
    };

    /// The project's points that a typed list such as "1-20, 35" names.
    [[nodiscard]] std::optional<Failure> findPoints(const QString &list, QStringList &names) const;
    /// A move that is not active writes nothing, and the one before it can still be undone.
    Outcome ApplyToPoints(const PointMove &move, const QStringList &names);

    bool canUndo() const { return !m_before.empty(); }
    Outcome undo();

private:
    [[nodiscard]] std::optional<Failure> whyNot(const PointMove &move) const;
    Outcome store(const std::vector<Pnt> &places, const RawRecords &records);
    void noteChanges(const std::vector<PointNews> &news);

    CQuillmarkDoc &m_project;
    std::vector<Pnt> m_before;
    std::vector<Pnt> m_after;
    bool m_haveOthersMoved = false; // since the last move: its points may then no longer fit their observations
};
