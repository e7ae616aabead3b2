#pragma once

#include "foundation/failure.h"

#include <optional>

/// How point lists were exchanged last: what the next one is proposed to be like.
struct ListHabits {
    // 0 for the northing first, 1 for the easting; none for the project's own order
    std::optional<int> importOrder = {}; // as the surveyor chose it: headings of one file do not stand for the next
    std::optional<int> exportOrder = {}; // that of the last list, in or out
    std::optional<int> layout = {}; // their places in the lists to choose from
    int separator = 0;
    int decimals = 3;

    void exchanged(int order, int projectOrder)
    {
        exportOrder = order == projectOrder ? std::nullopt : std::optional(order);
    }
    bool operator==(const ListHabits &) const = default;
};

/// A file that is missing or holds nonsense gives the usual ones.
ListHabits readListHabits(const QString &path);
[[nodiscard]] std::optional<Failure> writeListHabits(const QString &path, const ListHabits &habits);
