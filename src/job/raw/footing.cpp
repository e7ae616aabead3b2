#include "job/raw/footing.h"

#include <algorithm>

namespace {

constexpr int nodeOfRecord = 2; // beside the two values that it can give

bool isNode(Footing::Value value) { return value & nodeOfRecord; }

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

void Footing::join(const Footing &other)
{
    m_pairs.insert(m_pairs.end(), other.m_pairs.begin(), other.m_pairs.end());
    for (const auto &[value, on] : other.m_last)
        add(value, on);
}

Footing::Fates Footing::fatesAfter(const std::vector<Value> &changed, const Judge &judge) const
{
    std::vector<std::pair<Value, Value>> byBase;
    byBase.reserve(m_pairs.size() + m_last.size());
    for (const auto &[value, on] : m_pairs)
        byBase.emplace_back(on, value);
    for (const auto &[value, on] : m_last)
        byBase.emplace_back(on, value);
    std::ranges::sort(byBase);
    Fates fates;
    for (const Value value : changed)
        fates[value] = Follows;
    for (std::vector<Value> next = changed; !next.empty();) {
        const Value base = next.back();
        const bool isBaseRight = fates[base] == Follows;
        next.pop_back();
        for (const auto &[on, value] : std::ranges::equal_range(byBase, base, {}, &std::pair<Value, Value>::first)) {
            const Fate now = !isBaseRight ? Behind : judge && !isNode(value) ? judge(value) : Follows;
            if (Fate &fate = fates[value]; fate < Held && now > fate) {
                fate = now;
                next.push_back(value);
            }
        }
    }
    return fates;
}
