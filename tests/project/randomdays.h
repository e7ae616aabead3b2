#pragma once

#include <QtGlobal>

#include <algorithm>

/// Days played by the dice: the seeds from `first` to before `end`, each of so many steps. QUILLMARK_TRUTH_FIRST,
/// QUILLMARK_TRUTH_DAYS and QUILLMARK_TRUTH_STEPS ask for others, for more and for longer ones.
struct RandomDays {
    RandomDays(int days, int stepsEach)
        : end(first + std::max(days, qEnvironmentVariableIntValue("QUILLMARK_TRUTH_DAYS"))),
          steps(std::max(stepsEach, qEnvironmentVariableIntValue("QUILLMARK_TRUTH_STEPS")))
    {
    }

    const int first = qEnvironmentVariableIntValue("QUILLMARK_TRUTH_FIRST");
    const int end;
    const int steps;
};
