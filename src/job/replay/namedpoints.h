#pragma once

#include "job/notes/replaynote.h"

#include <QHash>
#include <QVarLengthArray>

/// Which point a name stands for, record for record: one name may stand for several in turn. Nobody else knows what
/// replacing, renaming, deleting and taking back do to that.
class NamedPoints {
public:
    /// By the line of the record that began the point; 0 for none, negative for one that no record gave.
    using Value = qint32;

    /// The point that has the name. One that no record gave gets a number when it is first used.
    Value use(const QString &name);
    /// 0 for one that nothing rests on, and that rests on nothing.
    Value find(const QString &name) const { return m_present.value(name); }
    /// Another point has the name from now on.
    void begin(const QString &name, Value point) { m_present[name] = point; }
    /// Another point has the name, and rests on nothing: as long as nothing uses it, it need not be remembered.
    void beginPlain(const QString &name) { m_present.remove(name); }
    void remove(const QString &name);
    /// What the note does to its point. False for a step taken back of which no record tells where it began.
    bool read(const ReplayNote &note);
    const QHash<QString, Value> &present() const { return m_present; }

private:
    using Steps = QVarLengthArray<Value, 2>; // all points may have one or two, and none needs memory of its own

    void put(const QString &name, Value point);

    QHash<QString, Value> m_present;
    QHash<QString, Steps> m_former; // before each step that was not taken back
    Value m_unrecorded = 0;
};
