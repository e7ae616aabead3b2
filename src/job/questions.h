#pragma once

#include "foundation/failure.h"

#include <QString>

/// How the job speaks to the surveyor. The program answers with its prompt box, a test with values of its own.
class JobQuestions {
public:
    virtual ~JobQuestions() = default;
    /// The numbers of the texts that say what each answer does.
    struct Answers {
        int yes;
        int no;
        bool isNoDefault = false; // where yes loses something, or may go wrong unseen: Enter then answers no
    };
    virtual bool confirmAction(const QString &title, const QString &question, Answers answers) = 0;
    virtual void tell(const QString &title, const QString &text) = 0;
};
