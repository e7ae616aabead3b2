#include "job/raw/footing.h"

#include <algorithm>

namespace {

constexpr int nodeOfRecord = 2; // beside the two values that it can give

} // namespace

void Footing::use(Value on)
{
    if (on != 0 && std::ranges::find(m_used, on) == m_used.end())
        m_used.push_back(on);
}

void Footing::add(Value value, Value on)
{
    if (value != on && value != 0 && on != 0)
        m_pairs.emplace_back(value, on);
}

// A day has thousands of shots from one set-up, which use the same: they rest on one node, and that on the rest.
void Footing::give(Value value)
{
    if (m_used.size() < 2) {
        for (const Value on : m_used)
            add(value, on);
        return;
    }
    if (m_used != m_shared) {
        m_shared = m_used;
        m_sharedNode = value + nodeOfRecord;
        for (const Value on : m_used)
            add(m_sharedNode, on);
    }
    add(value, m_sharedNode);
}

Footing::Values Footing::restingOn(const std::vector<Value> &changed) const
{
    std::vector<std::pair<Value, Value>> byBase;
    byBase.reserve(m_pairs.size());
    for (const auto &[value, on] : m_pairs)
        byBase.emplace_back(on, value);
    std::ranges::sort(byBase);
    Values found(changed.begin(), changed.end());
    for (std::vector<Value> next = changed; !next.empty();) {
        const Value base = next.back();
        next.pop_back();
        for (const auto &[on, value] : std::ranges::equal_range(byBase, base, {}, &std::pair<Value, Value>::first)) {
            if (found.insert(value).second)
                next.push_back(value);
        }
    }
    return found;
}
