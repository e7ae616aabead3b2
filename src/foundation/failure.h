#pragma once

#include <QString>

/// What went wrong and what to do now, in the surveyor's words. Only windows show it.
struct Failure {
    QString text;
};
