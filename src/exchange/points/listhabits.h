#pragma once

#include "foundation/failure.h"

#include <optional>

/// How point lists were exchanged last: what the next one is proposed to be like.
struct ListHabits {
    /// Of the last list, in or out: 0 for the northing first, 1 for the easting; none for the project's own order.
    std::optional<int> order = {};
    std::optional<int> layout = {}; // these three by their places in the lists to choose from
    int separator = 0;
    int decimals = 3;

    /// What every list that came in or went out leaves behind.
    void exchanged(int used, int projectOrder) { order = used == projectOrder ? std::nullopt : std::optional(used); }
    bool operator==(const ListHabits &) const = default;
};

/// A file that is missing or holds nonsense gives the usual ones.
ListHabits readListHabits(const QString &path);
[[nodiscard]] std::optional<Failure> writeListHabits(const QString &path, const ListHabits &habits);
