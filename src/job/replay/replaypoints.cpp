#include "job/replay/replaypoints.h"

#include "datamodel/xml/enumerations.h"
#include "job/raw/rawwriter.h"

#include <algorithm>

namespace {

bool outranks(ReplayedPoint::Origin stored, ReplayedPoint::Origin later)
{
    return (stored != ReplayedPoint::Stored && later == ReplayedPoint::Stored)
        || (stored == ReplayedPoint::Added && later == ReplayedPoint::Computed);
}

} // namespace

const ReplayPoints::Entry *ReplayPoints::find(const QString &name) const
{
    const auto own = m_own.find(name);
    return own != m_own.end() && own->second.exists ? &own->second : nullptr;
}

std::optional<Pnt> ReplayPoints::pointRecord(const QString &name) const
{
    if (const Entry *own = find(name))
        return adjusted(*own, name);
    auto stored = m_own.contains(name) ? std::nullopt : m_project.pointRecord(name);
    if (const auto place = m_adjustedWithoutRecord.find(name); stored && place != m_adjustedWithoutRecord.end())
        static_cast<PntXYZ &>(*stored) = place->second;
    return stored;
}

Pnt ReplayPoints::adjusted(const Entry &entry, const QString &name) const
{
    Pnt point = entry.record(name);
    const auto place = m_adjusted.find(entry.firstLine);
    if (place != m_adjusted.end() && isDefined(place->second.x)) {
        point.x = place->second.x;
        point.y = place->second.y;
    }
    const auto elevation = entry.elevationOverriddenAt == 0 ? place : m_adjusted.find(entry.elevationOverriddenAt);
    if (elevation != m_adjusted.end() && isDefined(elevation->second.z))
        point.z = elevation->second.z;
    return point;
}

/// Changes the adjusted place that belongs to this line; the last change counts. From the second pass on, the changed
/// place is kept for the next pass, and lines without an adjusted place are ignored.
void ReplayPoints::adjustAt(qint64 line, const std::function<void(PntXYZ &adjusted)> &change)
{
    if (!m_isSecondPass)
        return change(m_adjusted[line]);
    const auto known = m_adjusted.find(line);
    if (known == m_adjusted.end())
        return;
    const auto isSame = [](double one, double other) {
        return isDefined(one) ? std::abs(one - other) < 2 * recordedPrecision : !isDefined(other);
    };
    const auto recomputed = m_newAdjustments.find(line);
    PntXYZ place = recomputed == m_newAdjustments.end() ? known->second : recomputed->second;
    change(place);
    if (isSame(place.x, known->second.x) && isSame(place.y, known->second.y) && isSame(place.z, known->second.z))
        m_newAdjustments.erase(line);
    else
        m_newAdjustments[line] = place;
}

/// Adjusts the point from its beginning, including elevations that benchmarks have given it since.
void ReplayPoints::adjust(const Entry &entry, const PntXYZ &place)
{
    const bool keepsElevation = m_isInPlan // or the record repeats the elevation from the benchmark
        || (entry.elevationOverriddenAt != 0 && std::abs(entry.place.z - place.z) < 2 * recordedPrecision);
    adjustAt(entry.firstLine, [&](PntXYZ &adjusted) {
        adjusted = {place.x, place.y, keepsElevation ? adjusted.z : place.z};
    });
    if (keepsElevation || entry.elevationOverriddenAt == 0)
        return;
    for (const qint64 line : m_overrides[entry.firstLine])
        adjustAt(line, [&place](PntXYZ &adjusted) { adjusted.z = place.z; });
}

/// Takes the code, unless it is the present one as spelled in records, which cannot hold its commas.
void ReplayPoints::takeCode(Entry &entry, const Pnt &point)
{
    if (!entry.exists || asRecordText(entry.code) != point.code)
        entry.code = point.code;
}

void ReplayPoints::store(const ReplayedPoint &point, qint64 line)
{
    const auto [place, isFirst] = m_own.try_emplace(point.record.name);
    Entry &entry = place->second;
    if (entry.exists && outranks(entry.origin, point.origin))
        return;
    const bool isAdjustment = point.origin == ReplayedPoint::Added;
    if (isAdjustment && entry.exists)
        adjust(entry, point.record);
    else if (isAdjustment && !m_isSecondPass && isFirst && m_project.pointRecord(point.record.name))
        m_adjustedWithoutRecord[point.record.name] = point.record;
    m_isInPlan = false;
    if (!entry.exists || point.origin != ReplayedPoint::Added)
        entry.elevationOverriddenAt = 0;
    if (!entry.exists)
        entry.firstLine = line;
    takeCode(entry, point.record);
    entry.place = point.record;
    entry.role = static_cast<std::int8_t>(point.role);
    entry.origin = point.origin;
    entry.exists = true;
}

void ReplayPoints::moveTo(const QString &name, const PntXYZ &place)
{
    Entry &entry = m_own[name];
    const double elevation = isDefined(place.z) ? place.z : entry.place.z;
    entry.place = {place.x, place.y, elevation};
    adjust(entry, entry.place);
}

void ReplayPoints::remove(const QString &name)
{
    Entry &entry = m_own[name];
    entry.exists = false;
    entry.traits = {};
    m_replaced.erase(name);
}

void ReplayPoints::replace(const QString &name)
{
    const Entry *own = find(name);
    const Role role = own ? Role{own->role, own->traits.role} : Role();
    remove(name);
    if (own)
        m_replaced[name] = role;
}

void ReplayPoints::rename(const QString &oldName, const QString &newName)
{
    m_own[newName] = std::exchange(m_own[oldName], {});
}

bool ReplayPoints::keep(const QString &name, const QString &code)
{
    m_replaced.erase(name);
    setCode(name, code);
    return find(name);
}

void ReplayPoints::overrideElevation(const Pnt &point, qint64 line)
{
    Entry &entry = m_own[point.name];
    takeCode(entry, point);
    entry.place.z = point.z;
    entry.elevationOverriddenAt = static_cast<qint32>(line);
    m_overrides[entry.firstLine].push_back(line);
    m_replaced.erase(point.name);
}

void ReplayPoints::adjustElevation(const Pnt &point)
{
    Entry &entry = m_own[point.name];
    takeCode(entry, point);
    entry.place.z = point.z;
    adjustAt(entry.elevationOverriddenAt != 0 ? entry.elevationOverriddenAt : entry.firstLine,
        [&](PntXYZ &adjusted) { adjusted.z = point.z; });
    m_replaced.erase(point.name);
}

void ReplayPoints::setCode(const QString &name, const QString &code)
{
    if (find(name))
        m_own[name].code = code;
}

void ReplayPoints::setRole(const QString &name, int role)
{
    if (find(name))
        m_own[name].role = static_cast<std::int8_t>(role);
}

void ReplayPoints::setTraits(const QString &name, const PointTraits &traits)
{
    if (!find(name))
        return;
    Entry &entry = m_own[name];
    const int fromAttributes = std::exchange(entry.traits, traits).role;
    if (traits.role != EnumSurveyRoleType::toStakeOut)
        return;
    entry.traits.role = fromAttributes;
    if (const auto replaced = m_replaced.find(name); replaced != m_replaced.end()) {
        entry.role = static_cast<std::int8_t>(replaced->second.fromRecord);
        entry.traits.role = replaced->second.fromAttributes;
    }
}

void ReplayPoints::preferProject()
{
    m_adjustedWithoutRecord.clear();
    for (const auto &[name, entry] : m_own) {
        if (const auto stored = entry.exists ? m_project.pointRecord(name) : std::nullopt)
            adjust(entry, *stored);
    }
}

void ReplayPoints::take(const std::function<void(ReplayedPoint &point)> &use, Progress::Part *taking)
{
    const std::size_t count = 2 * m_own.size();
    std::size_t done = 0;
    const auto step = [&] {
        if (taking)
            taking->step(done++, count);
    };
    using Node = decltype(m_own)::node_type;
    std::vector<std::pair<qint64, Node>> nodes; // with lines, for sorting without looking into scattered nodes
    nodes.reserve(m_own.size());
    while (!m_own.empty()) {
        step();
        Node node = m_own.extract(m_own.begin());
        if (node.mapped().exists)
            nodes.emplace_back(node.mapped().firstLine, std::move(node));
    }
    std::ranges::sort(nodes, {}, &std::pair<qint64, Node>::first);
    for (auto &[line, node] : nodes) {
        step();
        ReplayedPoint point = node.mapped().take(node.key());
        node = {}; // frees the point at once: a million of them need as much memory as the project
        use(point);
    }
}

Pnt ReplayPoints::Entry::record(const QString &name) const
{
    Pnt record(place);
    record.name = name;
    record.code = code;
    return record;
}

ReplayedPoint ReplayPoints::Entry::take(const QString &name)
{
    ReplayedPoint taken{.record = record(name),
        .role = traits.role ? traits.role : role,
        .origin = origin,
        .dtmAttribute = traits.dtmAttribute,
        .surveyKind = traits.surveyKind,
        .zone = traits.zone};
    taken.record.note = traits.note;
    return taken;
}
