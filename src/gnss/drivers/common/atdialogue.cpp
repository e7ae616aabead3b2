#include "gnss/drivers/common/atdialogue.h"

#include "gnss/drivers/messagehelpers.h"

namespace {

constexpr int longestAnswer = 2000;
constexpr int bestSignal = 31; // 99 stands for an unknown signal

} // namespace

void AtDialogue::expect(const QByteArray &success, const QByteArray &failure)
{
    m_success = success;
    m_failure = failure;
    m_answer.clear();
    m_hasSignal = false;
}

Reply AtDialogue::read(QByteArrayView command, const QByteArray &line)
{
    const QByteArray text = line.trimmed();
    // Ignore the echo, which may contain any word, for example in a password.
    if (command.isEmpty() || text == command.trimmed())
        return Reply::None;
    m_answer = (m_answer + text + '\n').right(longestAnswer);
    if (text.startsWith("+CSQ:")) {
        const double quality = MessageFields(QByteArrayView(text).sliced(5)).GetFieldDouble(1).value_or(0);
        m_hasSignal = quality >= 1 && quality <= bestSignal;
    }
    if (text.contains("ERROR") || (!m_failure.isEmpty() && text.contains(m_failure)))
        return Reply::Refused;
    return text.contains(m_success) ? replyOf(m_hasSignal || !command.startsWith("at+csq")) : Reply::None;
}

bool AtDialogue::answerContains(QByteArrayView text) const { return m_answer.contains(text); }
