#pragma once

#include "job/notes/replaynote.h"

#include <QHash>
#include <QList>

/// Earlier versions left the records of a step that was taken back, between two notes. Behind them a reader knows of
/// the point again what he knew before.
template <typename Values> class UndoneSteps {
public:
    /// True where a step is taken back: the next record only tells the point again.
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
