#pragma once

#include <QStringList>

#include <cstdint>

/// How a point came to be. Whoever stores a point states it with one of the functions below. Its role and whether it
/// joins the current line or can be undone follow from the table in pointorigin.cpp. The surveyor may choose otherwise
/// for a single point.
class PointOrigin {
public:
    /// Surfaces leave out all but OnGround. AboveGround is for points higher than the ground on which the pole stood,
    /// and ComparedWithPoints for stakes whose design elevation is that of the surface of the points.
    enum Elevation : std::uint8_t { OnGround, AboveGround, ComparedWithPoints };

    /// A detail, measured for its own sake. It joins the line that is being drawn.
    static PointOrigin measured(Elevation elevation) { return {Measured, 0, {}, elevation}; }
    /// A point measured for another purpose: a station, a backsight, a target of sets, a check or a pair of the site
    /// localisation. Also one of many that the instrument measures by itself.
    static PointOrigin measuredAuxiliary() { return {Auxiliary}; }
    /// A detail that was not sighted but computed from measured distances or lines and the points `from`.
    static PointOrigin computedDetail(const QStringList &from) { return {Measured, 0, from}; }
    /// The place where the pole stood in a stake-out. If `design` is a point of the project, it is then marked as
    /// staked out.
    static PointOrigin staked(const QString &design, Elevation elevation = OnGround)
    {
        return {Staked, 0, {design}, elevation};
    }
    static PointOrigin typed() { return {Typed}; }
    /// A point taken from a design or a drawing. `role` is one of EnumSurveyRoleType.
    static PointOrigin designed(int role = 0) { return {Designed, role}; }
    /// A point calculated from the points `from`.
    static PointOrigin computed(const QStringList &from) { return {Computed, 0, from}; }
    /// One of many points created together beside or between the points `from`.
    static PointOrigin generated(const QStringList &from) { return {Generated, 0, from}; }
    /// A point of an imported file. `role` is one of EnumSurveyRoleType.
    static PointOrigin imported(int role = 0) { return {Imported, role}; }
    /// A correction of the stored point. With `isAdjusted`, only its coordinates became more accurate.
    static PointOrigin correction(bool isAdjusted = false) { return {isAdjusted ? Adjusted : Edited}; }
    /// The stored point, moved together with others so that they fit the points `onto`.
    static PointOrigin fitted(const QStringList &onto) { return {Adjusted, 0, onto}; }
    /// A point as the replay of the records gives it.
    static PointOrigin replayed(int role) { return {Replayed, role}; }

    /// Returns the origin of the same point if the instrument will stand on it next.
    PointOrigin asNextStation() const { return {Auxiliary, 0, {}, m_elevation}; }

    /// Returns one of EnumSurveyRoleType; 0 leaves the role of a stored point unchanged.
    int role() const;
    /// Returns one of EnumDTMAttributeType: the code decides whether surfaces include a point on the ground. 0 leaves
    /// the setting of a stored point unchanged.
    int dtmAttribute() const;
    /// Returns whether points of this role were measured, or computed from measurements, such as the mean of a double
    /// measurement.
    static bool isFieldRole(int role);
    /// Returns whether the point joins the line that is being drawn. That line continues after a point that does not.
    bool joinsLine() const;
    /// Returns whether the point was recorded on site. If a point of its name exists, it then gets a new time stamp.
    bool isMeasured() const { return m_kind <= Staked; }
    /// Returns whether the surveyor typed the coordinates of a new point.
    bool isTyped() const { return m_kind == Typed; }
    /// Returns whether "undo last point" can take the point back.
    bool canBeUndone() const;
    /// Returns whether this changes a stored point, which then keeps all values that are not given again.
    bool isStoredPoint() const { return m_kind == Edited || m_kind == Adjusted || m_kind == Replayed; }
    bool isAdjusted() const { return m_kind == Adjusted; }
    /// Returns whether the coordinates were typed or imported, not measured or calculated.
    bool hasGivenCoordinates() const { return m_kind == Typed || m_kind == Imported || m_kind == Edited; }
    /// Returns the points from which this one was computed, or which it was moved to fit.
    QStringList bases() const { return m_kind == Staked ? QStringList() : m_from; }
    /// Returns the point that was staked out, or an empty text.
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
