#pragma once

#include <QtGlobal>

#include <unordered_set>
#include <utility>
#include <vector>

/// What rests on what in a raw data file. A value is known by the record that gave it, and rests on all that this
/// record used: a shot on the set-up and the heights in force, on the station and on the backsight.
class Footing {
public:
    /// 0 for none; negative for a point that no record gave.
    using Value = qint32;
    using Values = std::unordered_set<Value>;
    /// A record can give two, such as the heights of instrument and target.
    static Value valueAt(qint64 line, int which = 0) { return Value(4 * line + which); }

    /// The next record.
    void begin() { m_used.clear(); }
    void use(Value on);
    bool hasUsed() const { return !m_used.empty(); }
    /// The value rests on all that the record has used.
    void give(Value value);
    void add(Value value, Value on);

    /// All that rests on these, directly or through others, and they themselves.
    Values restingOn(const std::vector<Value> &changed) const;

private:
    std::vector<std::pair<Value, Value>> m_pairs; // each value with one that it rests on
    std::vector<Value> m_used;
    std::vector<Value> m_shared; // by the shots of one set-up
    Value m_sharedNode = 0;
};
