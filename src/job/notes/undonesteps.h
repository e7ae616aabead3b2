#pragma once

#include "job/notes/replaynote.h"

#include <QHash>
#include <QList>

/// Restores what a reader knew of a point before a step that was undone. Earlier versions left the records of such a
/// step in the file, between a Step note and a TakeBack note.
template <typename Values> class UndoneSteps {
public:
    /// Call this for every note. Returns true if the note undoes a step: `values` is restored, and the next record only
    /// repeats the point.
    bool follow(const ReplayNote &note, Values &values)
    {
        const auto now = values.find(note.name);
        if (note.kind == ReplayNote::Step)
            m_before[note.name] << (now == values.end() ? std::nullopt : std::optional(values[note.name]));
        else if (note.kind == ReplayNote::Rename && m_before.contains(note.name))
            m_before.insert(note.text, m_before.take(note.name));
        if (note.kind != ReplayNote::TakeBack || m_before.value(note.name).isEmpty())
            return false;
        if (now != values.end())
            values.erase(now);
        if (const auto before = m_before[note.name].takeLast())
            values[note.name] = *before;
        return true;
    }

private:
    QHash<QString, QList<std::optional<typename Values::mapped_type>>> m_before;
};
