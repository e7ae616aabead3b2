#pragma once

#include "foundation/failure.h"

#include <QString>

/// Questions and messages to the surveyor. The program shows them in its message box; a test answers with values.
class JobQuestions {
public:
    virtual ~JobQuestions() = default;
    /// The texts on the two buttons, by number. They say what each answer does.
    struct Answers {
        int yes;
        int no;
        bool isNoDefault = false; // for questions where yes loses something or may go wrong unseen: Enter answers no
    };
    virtual bool confirmAction(const QString &title, const QString &question, Answers answers) = 0;
    virtual void tell(const QString &title, const QString &text) = 0;
};
