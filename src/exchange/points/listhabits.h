#pragma once

#include "project/settings/projectsettings.h"

/// How point lists went out last: what the next one is proposed to be like.
struct ListHabits {
    std::optional<int> layout = {}; // both by their places in the lists to choose from
    int separator = 0;
    ProjectLists ofProject = {}; // which keeps that

    bool operator==(const ListHabits &) const = default;
};

/// A file that is missing or holds nonsense gives the usual ones.
ListHabits readListHabits(const QString &path);
[[nodiscard]] std::optional<Failure> writeListHabits(const QString &path, const ListHabits &habits);
