#pragma once

#include "project/projectsession.h"

/// A surveyor who answers yes to every question. `messages` collects the messages that he would see.
struct SilentSurveyor : ProjectQuestions {
    QStringList messages;
    std::function<void(ProjectFiles &)> review; // what he changes when he opens a project
    bool confirmAction(const QString &, const QString &, Answers) override { return true; }
    void tell(const QString &, const QString &text) override { messages << text; }
    bool reviewFiles(ProjectFiles &files) override
    {
        if (review)
            review(files);
        return true;
    }
    std::optional<QString> chooseOtherRawFile(const QString &, const Failure &reason) override
    {
        messages << reason.text;
        return std::nullopt;
    }
};
