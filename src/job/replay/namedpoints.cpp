#include "job/replay/namedpoints.h"

NamedPoints::Value NamedPoints::use(const QString &name)
{
    if (name.isEmpty())
        return 0;
    Value &point = m_present[name];
    if (point == 0)
        point = --m_unrecorded;
    return point;
}

void NamedPoints::put(const QString &name, Value point)
{
    if (point != 0)
        begin(name, point);
    else
        beginPlain(name);
}

void NamedPoints::remove(const QString &name)
{
    m_present.remove(name);
    m_former.remove(name);
}

bool NamedPoints::read(const ReplayNote &note)
{
    const QString &name = note.name, &newName = note.text;
    if (note.kind == ReplayNote::Step) {
        m_former[name] << find(name);
    } else if (note.kind == ReplayNote::TakeBack) {
        Steps &steps = m_former[name];
        if (steps.isEmpty())
            return false;
        put(name, steps.last());
        steps.removeLast();
    } else if (note.kind == ReplayNote::Rename) {
        put(newName, m_present.take(name));
        m_former.insert(newName, m_former.take(name));
    }
    return true;
}
