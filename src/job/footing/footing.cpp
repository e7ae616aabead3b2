#include "job/footing/footing.h"

#include <algorithm>
#include <unordered_set>

namespace {

constexpr int nodeOfRecord = 2; // beside the two values that it can give
constexpr int nodeOfOther = 8; // the same in what was joined, where it may rest on something else

bool isNode(Footing::Value value) { return value & nodeOfRecord; }
Footing::Value joined(Footing::Value value) { return isNode(value) ? value + nodeOfOther : value; }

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

std::unordered_map<Footing::Value, qint64> Footing::lastLines() const
{
    std::unordered_map<Value, qint64> lines;
    const auto note = [&lines](Value value, Value on) {
        qint64 &last = lines.try_emplace(value, lineOf(value)).first->second;
        last = std::max(last, lineOf(on)); // what it only rests on is told before
    };
    for (const auto &[value, on] : m_pairs)
        note(value, on);
    for (const auto &[value, on] : m_last)
        note(value, on);
    return lines;
}

std::unordered_set<Footing::Value> Footing::withoutBase(std::unordered_set<Value> among) const
{
    if (!among.empty()) {
        for (const auto &[value, on] : m_pairs)
            among.erase(value);
    }
    return among;
}

void Footing::join(const Footing &other)
{
    m_pairs.reserve(m_pairs.size() + other.m_pairs.size());
    for (const auto &[value, on] : other.m_pairs)
        m_pairs.emplace_back(joined(value), joined(on));
    for (const auto &[value, on] : other.m_last)
        add(value, on);
}

Footing::Fate Footing::Fates::of(Value value) const
{
    if (value >= 0) {
        const std::size_t block = std::size_t(value) / valuesOfBlock;
        return block < m_ofRecords.size() && !m_ofRecords[block].empty()
            ? m_ofRecords[block][std::size_t(value) % valuesOfBlock]
            : Untouched;
    }
    const auto other = m_ofOthers.find(value);
    return other == m_ofOthers.end() ? Untouched : other->second;
}

Footing::Fate &Footing::Fates::at(Value value)
{
    if (value < 0)
        return m_ofOthers[value];
    const std::size_t block = std::size_t(value) / valuesOfBlock;
    if (block >= m_ofRecords.size())
        m_ofRecords.resize(block + 1);
    m_ofRecords[block].resize(valuesOfBlock);
    return m_ofRecords[block][std::size_t(value) % valuesOfBlock];
}

// Nearly every value rests on earlier ones, so the first round finds them all. An adjustment comes later than its
// point.
Footing::Fates Footing::fatesAfter(
    const std::vector<Value> &changed, const Judge &judge, const std::unordered_set<Value> &safe) const
{
    Fates fates;
    for (const Value value : changed)
        fates.at(value) = Follows;
    bool isSettled = false;
    const auto follow = [&](Value value, Value on) {
        const Fate base = fates.of(on);
        if (base == Untouched || safe.contains(value))
            return;
        const Fate now = base != Follows ? Behind : judge && !isNode(value) ? judge(value) : Follows;
        if (Fate &fate = fates.at(value); fate < Held && now > fate) {
            fate = now;
            isSettled = false;
        }
    };
    while (!std::exchange(isSettled, true)) {
        for (const auto &[value, on] : m_pairs)
            follow(value, on);
        for (const auto &[value, on] : m_last)
            follow(value, on);
    }
    return fates;
}

std::vector<std::pair<Footing::Value, Footing::Value>> Footing::sortedPairs() const
{
    std::vector<std::pair<Value, Value>> pairs = m_pairs;
    pairs.insert(pairs.end(), m_last.begin(), m_last.end());
    std::ranges::stable_sort(pairs, {}, &std::pair<Value, Value>::first);
    return pairs;
}

static auto basesIn(const std::vector<std::pair<Footing::Value, Footing::Value>> &pairs, Footing::Value value)
{
    return std::ranges::equal_range(pairs, value, {}, &std::pair<Footing::Value, Footing::Value>::first);
}

void Footing::removeBased(std::vector<Value> &values, const Fates &among) const
{
    const auto pairs = sortedPairs();
    std::erase_if(values, [&](Value value) {
        std::vector<Value> seen{value};
        for (std::size_t next = 0; next < seen.size(); ++next) {
            if (next > 0 && among.reach(seen[next]))
                return true;
            for (const auto &[same, on] : basesIn(pairs, seen[next])) {
                if (std::ranges::find(seen, on) == seen.end())
                    seen.push_back(on);
            }
        }
        return false;
    });
}

std::unordered_map<Footing::Value, std::vector<Footing::Value>> Footing::nearestBases(
    const std::vector<Value> &among) const
{
    const auto pairs = sortedPairs();
    const auto basesOf = [&pairs](Value value) { return basesIn(pairs, value); };
    const std::unordered_set<Value> known(among.begin(), among.end());
    std::unordered_map<Value, std::vector<Value>> reached; // from each value that is none of these
    const auto reach = [&](Value start) -> const std::vector<Value> & {
        const auto [found, isNew] = reached.try_emplace(start);
        std::vector<Value> &bases = found->second, next;
        if (isNew)
            next.push_back(start);
        std::unordered_set<Value> seen{start};
        while (!next.empty()) {
            const Value value = next.back();
            next.pop_back();
            if (known.contains(value)) {
                bases.push_back(value);
                continue;
            }
            for (const auto &[same, on] : basesOf(value)) {
                if (seen.insert(on).second)
                    next.push_back(on);
            }
        }
        return bases;
    };
    std::unordered_map<Value, std::vector<Value>> bases;
    for (const Value value : among) {
        for (const auto &[same, on] : basesOf(value)) {
            for (const Value base : reach(on)) {
                std::vector<Value> &all = bases[value];
                if (base != value && std::ranges::find(all, base) == all.end())
                    all.push_back(base);
            }
        }
    }
    return bases;
}
