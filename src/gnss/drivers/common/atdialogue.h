#pragma once

#include "gnss/drivers/g2verdict.h"
#include <QByteArrayList>

/// Reads what a modem answers to one AT command, line by line.
class AtDialogue {
public:
    /// Begins the next answer, which ends well with a line that holds the first text and badly with one that holds the
    /// second or "ERROR".
    void expect(const QByteArray &success = "OK", const QByteArray &failure = {});
    /// Returns None while the answer goes on. "at+csq" is accepted only with a signal.
    Reply read(QByteArrayView command, const QByteArray &line);
    bool answerContains(QByteArrayView text) const;

private:
    QByteArray m_success = "OK";
    QByteArray m_failure;
    QByteArray m_answer;
    bool m_hasSignal = false;
};
