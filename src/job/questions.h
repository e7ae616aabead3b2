#pragma once

#include "foundation/failure.h"

#include <QString>

/// How the job speaks to the surveyor. The program answers with its prompt box, a test with values of its own.
class JobQuestions {
public:
    virtual ~JobQuestions() = default;
    virtual bool askYesNo(const QString &title, const QString &question) = 0;
    /// The numbers of the texts that say what each answer does.
    struct Answers {
        int yes;
        int no;
    };
    /// The same question, with these words in place of Yes and No.
    virtual bool askToDo(const QString &title, const QString &question, Answers) { return askYesNo(title, question); }
    virtual void tell(const QString &title, const QString &text) = 0;
};
