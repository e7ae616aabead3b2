#include "job/raw/footingnotes.h"

#include <algorithm>

void FootingNotes::beginPass()
{
    const Points points = m_points;
    *this = FootingNotes();
    m_points = points;
}

void FootingNotes::begin(qint64 line)
{
    m_line = line;
    m_footing.begin();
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

void FootingNotes::readNote(const ReplayNote &note)
{
    if (isKept())
        m_named.read(note);
}
