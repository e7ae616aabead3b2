#pragma once

#include "job/raw/namedpoints.h"

#include <QStringList>

#include <array>
#include <optional>

/// Notes while a replay reads which values each record uses. It costs nothing until it is asked for.
class FootingNotes {
public:
    using Value = Footing::Value;
    /// What holds until another record of its kind.
    enum Kind { Units, InstrumentHeight, TargetHeight, Setup, Antenna, Position, Fit, KindCount };
    enum Points {
        None, ///< nothing is noted
        InUse, ///< only those that rest on something, or on which something rests; a million imported ones cost nothing
        All,
    };

    /// From the first pass on. Which points had their names before that line is kept, too.
    void keep(Points points, qint64 before = 0)
    {
        m_points = points;
        m_lineAfter = before;
    }
    bool isKept() const { return m_points != None; }
    /// Everything is read from the beginning.
    void beginPass();
    void begin(qint64 line);

    void use(std::initializer_list<Kind> kinds);
    void usePoint(const QString &name);
    /// The record gives the value of this kind from now on.
    void give(Kind kind);
    void giveSetup(const QString &station, const QString &backsight);
    void end(Kind kind) { m_inForce[kind] = 0; }
    /// The next point rests on what the record gives, such as a sight of a free station.
    void giveToNextPoint();
    /// The next point of that name was computed from this one.
    void useForPoint(const QString &name, const QString &base);

    enum Beginning {
        SamePoint, ///< the record tells it anew, perhaps at a better place
        OtherPoint,
        MovedPoint, ///< its old place, moved by hand
    };
    void givePoint(const QString &name, Beginning beginning);
    void removePoint(const QString &name);
    /// The point just given has its place from a receiver.
    void markAsMeasured(const QString &name);
    void readNote(const ReplayNote &note);

    const Footing &footing() const { return m_footing; }
    const NamedPoints &named() const { return m_named; }
    const NamedPoints &namedBefore() const { return m_before ? *m_before : m_named; }
    Value inForce(Kind kind) const { return m_inForce[kind]; }
    /// The present points of these fates, in the order of the records.
    QStringList names(const Footing::Fates &fates, std::initializer_list<Footing::Fate> which) const;
    /// Points that were measured by a receiver, and that no name stands for any more.
    std::vector<Value> formerMeasured() const;
    struct Standing {
        Value station = 0;
        Value backsight = 0; ///< 0 when an azimuth was given
    };
    const std::vector<Standing> &setups() const { return m_setups; }

private:
    Points m_points = None;
    Footing m_footing;
    NamedPoints m_named;
    std::array<Value, KindCount> m_inForce = {};
    std::vector<Value> m_forNext;
    std::vector<Value> m_measured;
    std::vector<Standing> m_setups;
    QHash<QString, std::vector<Value>> m_forNamed;
    qint64 m_line = 0;
    qint64 m_lineAfter = 0;
    std::optional<NamedPoints> m_before;
};
