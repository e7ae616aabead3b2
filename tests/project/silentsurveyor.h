#pragma once

#include "project/projectsession.h"

/// Accepts everything, and remembers what he was told.
struct SilentSurveyor : ProjectQuestions {
    QStringList told;
    bool askYesNo(const QString &, const QString &) override { return true; }
    void tell(const QString &, const QString &text) override { told << text; }
    bool reviewFiles(ProjectFiles &) override { return true; }
    std::optional<QString> chooseOtherRawFile(const QString &, const Failure &reason) override
    {
        told << reason.text;
        return std::nullopt;
    }
};
