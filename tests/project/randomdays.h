#pragma once

#include <QtGlobal>

#include <algorithm>

/// The days of a random test: seeds from `first` to before `end`, with `steps` actions each. QUILLMARK_TRUTH_FIRST,
/// QUILLMARK_TRUTH_DAYS and QUILLMARK_TRUTH_STEPS ask for other seeds, more days and longer ones.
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
