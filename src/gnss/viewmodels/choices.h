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
