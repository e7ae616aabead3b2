#pragma once

#include "coordsys/gpsposition.h"

/// A list with the entry of exactly this value selected, or none.
inline ChoiceList choices(std::vector<ChoiceList::Choice> entries, int value)
{
    ChoiceList list{std::move(entries), -1};
    for (size_t i = 0; i < list.choices.size(); ++i)
        if (list.choices[i].data == value)
            list.selected = int(i);
    return list;
}

/// A list with the entry selected whose value is nearest.
inline ChoiceList nearestChoice(std::vector<ChoiceList::Choice> entries, int value)
{
    const auto nearest = std::ranges::min_element(
        entries, {}, [value](const ChoiceList::Choice &entry) { return std::abs(qint64(entry.data) - value); });
    const int selected = entries.empty() ? -1 : int(nearest - entries.begin());
    return {std::move(entries), selected};
}
