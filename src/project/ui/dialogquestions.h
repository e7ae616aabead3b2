#pragma once

#include "project/projectsession.h"

/// Asks the questions of an open project with the program's dialogs.
class DialogQuestions : public ProjectQuestions {
public:
    bool confirmAction(const QString &title, const QString &question, Answers answers) override;
    void tell(const QString &title, const QString &text) override;
    bool reviewFiles(ProjectFiles &files) override;
    std::optional<QString> chooseOtherRawFile(const QString &path, const Failure &reason) override;

    /// Runs `work`. Questions and messages that arise from it offer this help page.
    void withHelp(const QString &page, const std::function<void()> &work);

    std::function<void()> showJobPage = [] {};

private:
    QString m_helpPage;
};
