#pragma once

#include "job/questions.h"

#include <QStringList>

/// Answers the questions of the point store in place of the surveyor.
struct Answers : JobQuestions {
    bool yes = true;
    QStringList asked, told;
    bool confirmAction(const QString &, const QString &question, JobQuestions::Answers) override
    {
        asked << question;
        return yes;
    }
    void tell(const QString &, const QString &text) override { told << text; }
};
