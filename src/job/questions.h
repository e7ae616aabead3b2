#pragma once

#include "foundation/failure.h"

#include <QString>

/// How the job speaks to the surveyor. The program answers with its prompt box, a test with values of its own.
class JobQuestions {
public:
    virtual ~JobQuestions() = default;
    virtual bool askYesNo(const QString &title, const QString &question) = 0;
    virtual void tell(const QString &title, const QString &text) = 0;
};
