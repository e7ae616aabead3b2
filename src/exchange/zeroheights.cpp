#include "exchange/zeroheights.h"

#include "foundation/text.h"
#include "job/questions.h"
#include "text_answers.h"
#include "text_exchange.h"

bool ZeroHeights::areMissing(JobQuestions &questions, const QString &title) const
{
    return areDoubtful()
        && questions.askToDo(
            title, CLoadStr(text::ZeroHeightsQuestion).arg(m_zeros), {text::AnswerNoElevation, text::AnswerZero});
}
