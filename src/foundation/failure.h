#pragma once

#include <QString>

/// A message to the surveyor that says what went wrong and what to do now. Only windows show it.
struct Failure {
    QString text;
};
