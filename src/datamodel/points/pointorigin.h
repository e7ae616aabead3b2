#pragma once

#include <QStringList>

#include <cstdint>

/// How a point came to be. Whoever stores a point says it, by one of the names below. What may happen to the point by
/// itself follows from that in one table (pointorigin.cpp), and nowhere else. The surveyor may still choose otherwise
/// for a single point.
class PointOrigin {
public:
    /// Aloft: above the ground on which the pole stood.
    enum Elevation : std::uint8_t { OnGround, AboveGround };

    /// For its own sake: the line that is being drawn takes it.
    static PointOrigin measured(Elevation elevation) { return {Measured, 0, {}, elevation}; }
    /// For another: a station, a backsight, a target of sets, a check, a pair of the site fit. Or one of many, by the
    /// instrument itself.
    static PointOrigin measuredAuxiliary() { return {Auxiliary}; }
    /// A detail that no sight gives: from measured distances or lines.
    static PointOrigin computedDetail(const QStringList &from) { return {Measured, 0, from}; }
    /// Where the pole stood. The design point, if it is one of the project's, is done with in the staking list.
    static PointOrigin staked(const QString &design) { return {Staked, 0, {design}}; }
    static PointOrigin typed() { return {Typed}; }
    /// Taken from a design or a drawing. Roles are those of EnumSurveyRoleType.
    static PointOrigin designed(int role = 0) { return {Designed, role}; }
    /// From these points, by a calculation.
    static PointOrigin computed(const QStringList &from) { return {Computed, 0, from}; }
    /// Many at once, beside or between these.
    static PointOrigin generated(const QStringList &from) { return {Generated, 0, from}; }
    /// One of a whole file.
    static PointOrigin imported(int role = 0) { return {Imported, role}; }
    /// The stored point, corrected. An adjusted one has only got a better place.
    static PointOrigin correction(bool isAdjusted = false) { return {isAdjusted ? Adjusted : Edited}; }
    /// The stored point, moved together with others so that they fit these.
    static PointOrigin fitted(const QStringList &onto) { return {Adjusted, 0, onto}; }
    /// From the records.
    static PointOrigin replayed(int role) { return {Replayed, role}; }

    /// The instrument will stand there next.
    PointOrigin asNextStation() const { return {Auxiliary, 0, {}, m_elevation}; }

    /// One of EnumSurveyRoleType; 0 leaves a stored point its own.
    int role() const;
    /// One of EnumDTMAttributeType: whether surfaces leave it out, or its code decides. 0 leaves a stored point its
    /// own.
    int dtmAttribute() const;
    /// Points of this role were measured, or computed from what was: a mean of double measurements is as good as each
    /// of them.
    static bool isFieldRole(int role);
    /// Whether it joins the line that is being drawn. The line goes on after any other point.
    bool joinsLine() const;
    /// Somebody was there: the point is as old as this, whatever had its name before.
    bool isMeasured() const { return m_kind <= Staked; }
    /// By the surveyor, point after point. These go on from each other, and not from those that were measured.
    bool isTyped() const { return m_kind == Typed; }
    /// By "undo last point".
    bool canBeUndone() const;
    /// All that is not said anew stays as the stored point has it.
    bool isStoredPoint() const { return m_kind == Edited || m_kind == Adjusted || m_kind == Replayed; }
    bool isAdjusted() const { return m_kind == Adjusted; }
    /// By a word on where it is, not by a sight or a calculation.
    bool hasGivenCoordinates() const { return m_kind == Typed || m_kind == Imported || m_kind == Edited; }
    /// The points that it was computed from.
    QStringList bases() const { return m_kind == Staked ? QStringList() : m_from; }
    /// The point that it stakes out; empty for none.
    QString stakedPoint() const { return m_kind == Staked ? m_from.value(0) : QString(); }

private:
    enum Kind : std::uint8_t {
        Measured,
        Auxiliary,
        Staked,
        Typed,
        Designed,
        Computed,
        Generated,
        Imported,
        Edited,
        Adjusted,
        Replayed
    };
    struct Rule;

    PointOrigin(Kind kind, int role = 0, const QStringList &from = {}, Elevation elevation = OnGround)
        : m_kind(kind),
          m_role(role),
          m_from(from),
          m_elevation(elevation)
    {
    }
    const Rule &rule() const;

    Kind m_kind;
    int m_role;
    QStringList m_from;
    Elevation m_elevation;
};
