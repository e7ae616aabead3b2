#pragma once

#include "project/settings/projectsettings.h"

/// How point lists went out last: what the next one is proposed to be like.
struct ListHabits {
    std::optional<int> layout = {}; // all by their places in the lists to choose from
    int separator = 0;
    int decimals = 3;
    ListOrders orders = {}; // of the open project, which keeps them

    bool operator==(const ListHabits &) const = default;
};

/// A file that is missing or holds nonsense gives the usual ones.
ListHabits readListHabits(const QString &path);
[[nodiscard]] std::optional<Failure> writeListHabits(const QString &path, const ListHabits &habits);
