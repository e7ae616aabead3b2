#pragma once

#include "coordsys/gpsposition.h"

/// Returns a list in which the entry with this value is selected; none is selected if no entry has it.
inline ChoiceList choices(std::vector<ChoiceList::Choice> entries, int value)
{
    ChoiceList list{std::move(entries), -1};
    for (size_t i = 0; i < list.choices.size(); ++i)
        if (list.choices[i].data == value)
            list.selected = int(i);
    return list;
}

/// Returns a list in which the entry with the nearest value is selected.
inline ChoiceList nearestChoice(std::vector<ChoiceList::Choice> entries, int value)
{
    const auto nearest = std::ranges::min_element(
        entries, {}, [value](const ChoiceList::Choice &entry) { return std::abs(qint64(entry.data) - value); });
    const int selected = entries.empty() ? -1 : int(nearest - entries.begin());
    return {std::move(entries), selected};
}
