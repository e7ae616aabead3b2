#pragma once

#include "project/projectsession.h"

/// Asks the surveyor with the program's dialogs what an open project wants to know.
class DialogQuestions : public ProjectQuestions {
public:
    bool confirmAction(const QString &title, const QString &question, Answers answers) override;
    void tell(const QString &title, const QString &text) override;
    bool reviewFiles(ProjectFiles &files) override;
    std::optional<QString> chooseOtherRawFile(const QString &path, const Failure &reason) override;

    /// The questions and messages that `work` raises offer this help page.
    void withHelp(const QString &page, const std::function<void()> &work);

    std::function<void()> showJobPage = [] {};

private:
    QString m_helpPage;
};
