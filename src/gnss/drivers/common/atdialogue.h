#pragma once

#include "gnss/drivers/g2verdict.h"
#include <QByteArrayList>

/// Parses a modem's reply to an AT command, line by line.
class AtDialogue {
public:
    /// Starts a new reply. A line that contains `success` accepts the command; one that contains `failure` or "ERROR"
    /// refuses it.
    void expect(const QByteArray &success = "OK", const QByteArray &failure = {});
    /// Returns None until the reply is complete. "at+csq" is accepted only if the modem has a signal.
    Reply read(QByteArrayView command, const QByteArray &line);
    bool answerContains(QByteArrayView text) const;

private:
    QByteArray m_success = "OK";
    QByteArray m_failure;
    QByteArray m_answer;
    bool m_hasSignal = false;
};
