#include "kit/table/keyorder.h"

#include <algorithm>
#include <cstring>

#include <QtEndian>

static constexpr std::size_t runLength = 512;

static void appendRecord(std::vector<char> &entries, std::uint32_t record)
{
    char bytes[4];
    qToBigEndian(record, bytes);
    entries.insert(entries.end(), bytes, bytes + 4);
}

void KeyOrder::addEntry(std::vector<char> &entries, QByteArrayView key, std::uint32_t record)
{
    entries.insert(entries.end(), key.begin(), key.end());
    appendRecord(entries, record);
}

std::uint32_t KeyOrder::record(const char *entry) const { return qFromBigEndian<std::uint32_t>(entry + m_keyLength); }

void KeyOrder::fill(const std::vector<char> &sorted)
{
    m_runs.clear();
    m_lastRun = 0;
    m_lastStart = 0;
    m_size = static_cast<int>(sorted.size() / m_entryLength);
    for (std::size_t start = 0; start < sorted.size(); start += runLength * m_entryLength) {
        const std::size_t end = std::min(sorted.size(), start + runLength * m_entryLength);
        m_runs.emplace_back(sorted.begin() + start, sorted.begin() + end);
    }
}

void KeyOrder::assign(std::vector<char> entries)
{
    const std::size_t count = entries.size() / m_entryLength;
    const auto at = [&](std::size_t i) { return entries.data() + i * m_entryLength; };
    const auto isLess = [&](std::size_t a, std::size_t b) { return std::memcmp(at(a), at(b), m_entryLength) < 0; };

    bool isSorted = true;
    std::size_t common = m_keyLength;
    for (std::size_t i = 1; i < count; ++i) {
        isSorted = isSorted && isLess(i - 1, i);
        if (std::memcmp(at(0), at(i), common) != 0)
            common = std::mismatch(at(0), at(0) + common, at(i)).first - at(0);
    }
    if (isSorted)
        return fill(entries);

    // The names begin with the same blanks, so the eight bytes after these decide nearly every comparison.
    struct Item {
        std::uint64_t digits;
        std::uint32_t index;
    };
    std::vector<Item> items(count);
    for (std::size_t i = 0; i < count; ++i) {
        char digits[8] = {};
        std::memcpy(digits, at(i) + common, std::min<std::size_t>(8, m_entryLength - common));
        items[i] = {qFromBigEndian<std::uint64_t>(digits), static_cast<std::uint32_t>(i)};
    }
    std::sort(items.begin(), items.end(), [&](const Item &a, const Item &b) {
        return a.digits != b.digits ? a.digits < b.digits : isLess(a.index, b.index);
    });
    std::vector<char> sorted;
    sorted.reserve(entries.size());
    for (const Item &item : items)
        sorted.insert(sorted.end(), at(item.index), at(item.index) + m_entryLength);
    fill(sorted);
}

// Returns the first entry that is not sorted before these bytes, or the place after the last run if there is none.
KeyOrder::Place KeyOrder::lowerBound(QByteArrayView beginning) const
{
    const std::size_t length = std::min<std::size_t>(beginning.size(), m_entryLength);
    const auto isBefore = [&](const char *entry) { return std::memcmp(entry, beginning.data(), length) < 0; };
    // This is fast for new points, which usually come last.
    if (m_runs.empty() || isBefore(entry(m_runs.back(), count(m_runs.back()) - 1)))
        return {m_runs.size(), 0};
    const auto run = std::partition_point(
        m_runs.begin(), m_runs.end(), [&](const Run &run) { return isBefore(entry(run, count(run) - 1)); });
    std::size_t low = 0;
    std::size_t high = count(*run) - 1;
    while (low < high) {
        const std::size_t middle = (low + high) / 2;
        if (isBefore(entry(*run, middle)))
            low = middle + 1;
        else
            high = middle;
    }
    return {static_cast<std::size_t>(run - m_runs.begin()), low};
}

void KeyOrder::insert(QByteArrayView key, std::uint32_t record)
{
    std::vector<char> bytes;
    bytes.reserve(m_entryLength);
    addEntry(bytes, key, record);
    Place place = lowerBound(bytes);
    ++m_size;
    m_lastRun = 0;
    m_lastStart = 0;
    if (place.run == m_runs.size()) {
        if (m_runs.empty() || count(m_runs.back()) >= runLength) {
            m_runs.push_back(std::move(bytes));
            return;
        }
        --place.run;
        place.entry = count(m_runs.back());
    }
    Run &run = m_runs[place.run];
    run.insert(run.begin() + place.entry * m_entryLength, bytes.begin(), bytes.end());
    if (count(run) <= runLength)
        return;
    const auto middle = run.begin() + runLength / 2 * m_entryLength;
    Run rest(middle, run.end());
    run.erase(middle, run.end());
    m_runs.insert(m_runs.begin() + place.run + 1, std::move(rest));
}

void KeyOrder::remove(QByteArrayView key, std::uint32_t record)
{
    std::vector<char> bytes;
    addEntry(bytes, key, record);
    const Place place = lowerBound(bytes);
    if (place.run == m_runs.size())
        return;
    Run &run = m_runs[place.run];
    const auto found = run.begin() + place.entry * m_entryLength;
    if (std::memcmp(&*found, bytes.data(), m_entryLength) != 0)
        return;
    run.erase(found, found + m_entryLength);
    if (run.empty())
        m_runs.erase(m_runs.begin() + place.run);
    --m_size;
    m_lastRun = 0;
    m_lastStart = 0;
}

void KeyOrder::removeAbove(std::uint32_t last)
{
    std::vector<char> kept;
    for (const Run &run : m_runs)
        for (std::size_t i = 0; i < count(run); ++i)
            if (record(entry(run, i)) <= last)
                kept.insert(kept.end(), entry(run, i), entry(run, i) + m_entryLength);
    fill(kept);
}

std::uint32_t KeyOrder::at(int position) const
{
    if (position < m_lastStart) {
        m_lastRun = 0;
        m_lastStart = 0;
    }
    while (position >= m_lastStart + static_cast<int>(count(m_runs[m_lastRun])))
        m_lastStart += static_cast<int>(count(m_runs[m_lastRun++]));
    return record(entry(m_runs[m_lastRun], position - m_lastStart));
}

int KeyOrder::position(QByteArrayView key, std::uint32_t record) const
{
    std::vector<char> bytes;
    addEntry(bytes, key, record);
    const Place place = lowerBound(bytes);
    std::size_t position = place.entry;
    for (std::size_t i = 0; i < place.run; ++i)
        position += count(m_runs[i]);
    return static_cast<int>(position);
}

std::uint32_t KeyOrder::find(QByteArrayView beginning) const
{
    const Place place = lowerBound(beginning);
    if (place.run == m_runs.size() || static_cast<std::size_t>(beginning.size()) > m_keyLength)
        return 0;
    const char *found = entry(m_runs[place.run], place.entry);
    return std::memcmp(found, beginning.data(), beginning.size()) == 0 ? record(found) : 0;
}

std::uint32_t KeyOrder::firstDuplicate() const
{
    const char *previous = nullptr;
    for (const Run &run : m_runs) {
        for (std::size_t i = 0; i < count(run); ++i) {
            const char *present = entry(run, i);
            if (previous && std::memcmp(previous, present, m_keyLength) == 0)
                return record(present);
            previous = present;
        }
    }
    return 0;
}
