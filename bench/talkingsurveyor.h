#pragma once

#include "project/projectsession.h"

#include <cstdio>

/// Accepts everything; what he is told stands among the results.
struct TalkingSurveyor : ProjectQuestions {
    bool askYesNo(const QString &, const QString &) override { return true; }
    void tell(const QString &, const QString &text) override { std::fprintf(stderr, "%s\n", qPrintable(text)); }
    bool reviewFiles(ProjectFiles &) override { return true; }
    std::optional<QString> chooseOtherRawFile(const QString &, const Failure &) override { return std::nullopt; }
};
