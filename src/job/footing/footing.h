#pragma once

#include <QtGlobal>

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

/// What rests on what in a raw data file. A value is known by the record that gave it, and rests on all that this
/// record used: a shot on the set-up and the heights in force, on the station and on the backsight.
class Footing {
public:
    /// 0 for none; negative for a point that no record gave.
    using Value = qint32;
    /// A record can give two, such as the heights of instrument and target. One that is to be inserted has the number
    /// of the line that it will stand above.
    static Value valueAt(qint64 line, int which = 0, bool isInserted = false)
    {
        return Value(valuesOfLine * line + which + 4 * isInserted);
    }
    static qint64 lineOf(Value value) { return value / valuesOfLine; }

    /// The next record.
    void begin() { m_used.clear(); }
    void use(Value on);
    bool hasUsed() const { return !m_used.empty(); }
    /// The value rests on all that the record has used.
    void give(Value value);
    void add(Value value, Value on);
    /// It rests on the last one of these, such as several adjustments.
    void addLast(Value value, Value on) { m_last[value] = on; }
    const std::unordered_map<Value, Value> &last() const { return m_last; }
    /// By value, the line of the last record that has told or adjusted it.
    std::unordered_map<Value, qint64> lastLines() const;
    /// Those of these values that rest on none, such as typed points.
    std::unordered_set<Value> withoutBase(std::unordered_set<Value> among) const;
    /// What rests on what there, too.
    void join(const Footing &other);

    /// What becomes of a value when others change.
    enum Fate : char {
        Untouched,
        Follows,
        Held, ///< it stays, because its own record has its place
        Behind, ///< it rests on one that is held, and is wrong even if it moves
    };
    class Fates {
    public:
        Fate of(Value value) const;
        Fate &at(Value value);
        /// What becomes of it is not the same as before.
        bool reach(Value value) const { return of(value) != Untouched; }

    private:
        static constexpr std::size_t valuesOfBlock = 4096;
        std::vector<std::vector<Fate>> m_ofRecords; // by value, in blocks: a change touches few of a large job
        std::unordered_map<Value, Fate> m_ofOthers;
    };
    /// Tells of a value that rests on a changed one whether it follows, is held, or is not touched by that change.
    using Judge = std::function<Fate(Value)>;
    /// Of these and of all that rests on them, directly or through others. Without a judge everything follows. What is
    /// safe stays right even where it rests on one that is held.
    Fates fatesAfter(
        const std::vector<Value> &changed, const Judge &judge = {}, const std::unordered_set<Value> &safe = {}) const;
    /// Those of these values that each of them rests on, but for those that it rests on through others of them.
    std::unordered_map<Value, std::vector<Value>> nearestBases(const std::vector<Value> &among) const;
    /// Leaves those of the values that rest on none of these but themselves, directly or through others.
    void removeBased(std::vector<Value> &values, const Fates &among) const;

private:
    /// Each value with one that it rests on, in the order of the values.
    std::vector<std::pair<Value, Value>> sortedPairs() const;

    static constexpr int valuesOfLine = 16;

    std::vector<std::pair<Value, Value>> m_pairs; // each value with one that it rests on
    std::unordered_map<Value, Value> m_last;
    std::vector<Value> m_used;
    std::vector<Value> m_shared; // by the shots of one set-up
    Value m_sharedNode = 0;
};
