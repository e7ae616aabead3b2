#pragma once

#include "project/projectsession.h"

#include <cstdio>
#include <cstdlib>

/// Prints the failure and ends the program, because the time of failed work means nothing.
inline void exitOnFailure(const std::optional<Failure> &failure)
{
    if (!failure)
        return;
    std::fprintf(stderr, "%s\n", qPrintable(failure->text));
    std::exit(1);
}

/// A surveyor who answers yes to every question. The messages for him are printed among the results.
struct PrintingSurveyor : ProjectQuestions {
    bool confirmAction(const QString &, const QString &, Answers) override { return true; }
    void tell(const QString &, const QString &text) override { std::fprintf(stderr, "%s\n", qPrintable(text)); }
    bool reviewFiles(ProjectFiles &) override { return true; }
    std::optional<QString> chooseOtherRawFile(const QString &, const Failure &) override { return std::nullopt; }
};
