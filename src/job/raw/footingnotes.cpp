#include "job/raw/footingnotes.h"

#include <algorithm>
#include <unordered_set>

void FootingNotes::beginPass()
{
    const Points points = m_points;
    const qint64 lineAfter = m_lineAfter;
    *this = FootingNotes();
    keep(points, lineAfter);
}

void FootingNotes::begin(qint64 line)
{
    m_line = line;
    m_footing.begin();
    if (line == m_lineAfter)
        m_before = m_named;
}

void FootingNotes::use(std::initializer_list<Kind> kinds)
{
    if (!isKept())
        return;
    for (const Kind kind : kinds)
        m_footing.use(m_inForce[kind]);
}

void FootingNotes::usePoint(const QString &name)
{
    if (isKept())
        m_footing.use(m_named.use(name));
}

void FootingNotes::give(Kind kind)
{
    if (!isKept())
        return;
    m_inForce[kind] = Footing::valueAt(m_line, kind == TargetHeight); // beside the instrument's
    m_footing.give(m_inForce[kind]);
}

void FootingNotes::giveSetup(const QString &station, const QString &backsight)
{
    if (!isKept())
        return;
    give(Setup);
    m_setups.push_back({m_named.use(station), m_named.use(backsight)});
}

void FootingNotes::giveToNextPoint()
{
    if (!isKept())
        return;
    m_forNext.push_back(Footing::valueAt(m_line));
    m_footing.give(m_forNext.back());
}

void FootingNotes::useForPoint(const QString &name, const QString &base)
{
    if (isKept())
        m_forNamed[name].push_back(m_named.use(base));
}

void FootingNotes::givePoint(const QString &name, Beginning beginning)
{
    if (!isKept() || name.isEmpty())
        return;
    for (const Value on : std::exchange(m_forNext, {}))
        m_footing.use(on);
    for (const Value on : m_forNamed.take(name))
        m_footing.use(on);
    const Value here = Footing::valueAt(m_line), before = m_named.find(name);
    if (beginning == MovedPoint)
        m_footing.use(before);
    const bool restsOnSomething = m_footing.hasUsed();
    m_footing.give(here);
    if (beginning == SamePoint && before != 0)
        m_footing.add(before, here);
    else if (restsOnSomething || m_points == All)
        m_named.begin(name, here);
    else
        m_named.beginPlain(name);
}

void FootingNotes::removePoint(const QString &name)
{
    if (isKept())
        m_named.remove(name);
}

void FootingNotes::markAsMeasured(const QString &name)
{
    if (const Value point = m_named.find(name); point != 0)
        m_measured.push_back(point);
}

std::vector<FootingNotes::Value> FootingNotes::formerMeasured() const
{
    std::unordered_set<Value> present;
    for (const Value point : m_named.present())
        present.insert(point);
    std::vector<Value> former = m_measured;
    std::erase_if(former, [&](Value point) { return present.contains(point); });
    return former;
}

QStringList FootingNotes::names(const Footing::Fates &fates, std::initializer_list<Footing::Fate> which) const
{
    std::vector<std::pair<Value, QString>> found;
    for (const auto &[name, point] : m_named.present().asKeyValueRange()) {
        const auto fate = fates.find(point);
        if (fate != fates.end() && std::ranges::find(which, fate->second) != which.end())
            found.emplace_back(point, name);
    }
    std::ranges::sort(found);
    QStringList names;
    for (const auto &[point, name] : found)
        names << name;
    return names;
}

void FootingNotes::readNote(const ReplayNote &note)
{
    if (isKept())
        m_named.read(note);
}
