#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

class CTDSRaw;
struct PntXYZ;
class FootingNotes;
class PositionConverter;

/// One is above the other: directions to them are the same.
bool isAtPlaceInPlan(const PntXYZ &one, const PntXYZ &other);
/// Or none of them has an elevation.
bool isAtElevation(const PntXYZ &one, const PntXYZ &other);

/// What a change does to the rest of the job. Names are in the order of the records.
struct Consequences {
    QStringList held; ///< stay, because their own records have their place
    QStringList behind; ///< measured or computed from what stays, at first hand or through others
    // Of those behind a moved point: what a correction in the raw data file would take along, and what it would not,
    // because its own record has its place, such as a free station. The others rest on these.
    QStringList corrected, toMeasureAgain;
    QStringList calculated; ///< of those behind a moved point: no sight gives them, so no correction takes them along
    QStringList alike; ///< others that rest on the same value in another record, where it may be right
    QStringList staked; ///< where they lay, with the names of their stakes: on lines, those without a recipe, and all
                        ///< of a point that has another name by now
    QStringList stakedBehind; ///< stakes of points that are held or behind, or on lines through these
    QStringList checked; ///< known points: where they were last checked lies elsewhere now, and they do not
    QStringList savedSurfaces; ///< files that keep the ground with the moved points where they lay
    bool areMeasuredAgain = false; ///< the moved points: what they mark may have been moved, and was right before
    bool ofBorrowed = false; ///< the lifted point had the elevation of another one until now
    bool ofFit = false; ///< the local transformation in force was computed from it
    bool ofHeightShift = false; ///< that one has a height shift of its own, which may have been found from moved points
    QStringList pairs; ///< of that, by control point: they keep the coordinates that were taken from it
    bool ofSetup = false; ///< the total station's set-up holds no longer; of points, the job knows
    /// Its station or backsight is among these, though no point that it was made on lies elsewhere. The one who makes
    /// the change ends it.
    bool standsOnThese = false;
    qsizetype movedPoints = 0; ///< by changed records: those that follow
    QStringList firstMoved; ///< as many as a message has room for
    /// What was measured without becoming a point follows, too; only told where nothing else does.
    bool ofResults = false;

    /// For the surveyor, before it happens or after; empty where nothing else is concerned.
    QString text() const;
    /// Of that, what has to be done anew before work goes on.
    QStringList inForce() const;
    /// Before the points are deleted, which may have been wrong.
    QString textOfDeletion() const;

private:
    QString wayOutOfBehind() const;
};

/// These points are about to lie elsewhere, or to be others. Their old records stay, so nothing that was measured or
/// computed from them follows. With `since` it has happened: by the records that begin there in the file. Those that
/// are only `lifted` turn no set-up, and those that move only `inPlan` are as good benchmarks as before.
[[nodiscard]] std::optional<Failure> findConsequences(const CTDSRaw &raw, const QStringList &points,
    Consequences &found, std::optional<qint64> since = std::nullopt, const QStringList &lifted = {},
    const QStringList &inPlan = {});

/// Records that take the place of others. Both lists have the same lines.
struct RecordChange {
    QStringList before;
    QStringList after;
    /// Records to be inserted above such a line, one at most above each, in the order of the file.
    std::vector<std::pair<qsizetype, QString>> inserted = {};
    /// Records that keep the corrected value, each with its line and what it would say with the new one.
    std::vector<std::pair<qsizetype, QString>> alike = {};
    /// Lines of sights to marks with a target height that was corrected elsewhere. They are asked about apart.
    std::vector<qsizetype> alikeMarks = {};
    /// Lines of free stations and adjusted points that were computed from the records as they are afterwards. Where
    /// such a point lies is right, whether it has moved or not.
    std::unordered_set<qsizetype> adjusted = {};
    /// The local transformation in force is still that of its pairs. Nothing where it was none of theirs before.
    std::optional<bool> holdsFit = {};
    /// It has a height shift that somebody typed behind measured points that lie higher or lower afterwards.
    bool keepsHeightShift = false;
    /// Lines of shots to points that nothing else is about, in their order, each with whether it leads elsewhere
    /// afterwards. Nobody needs to compute these.
    std::vector<std::pair<qsizetype, bool>> alone = {};
    /// Lines that only tell such a point again.
    std::vector<qsizetype> toldAgain = {};
};
/// What is computed from changed records follows. The rest that should is held or behind.
Consequences findConsequences(const CTDSRaw &raw, const RecordChange &change, PositionConverter *positions);

/// What rests on what by now, of all points that are in use.
[[nodiscard]] std::optional<Failure> readFooting(const CTDSRaw &raw, FootingNotes &notes);
