#include "uikit/waitqueue.h"

#include <QMutexLocker>

template <class Change> void WaitQueue::report(Change change)
{
    {
        QMutexLocker lock(&m_lock);
        if (m_news.isFinished)
            return;
        change(m_news);
        if (std::exchange(m_isAnnounced, true))
            return;
    }
    emit news();
}

void WaitQueue::setText(const QString &text)
{
    report([&](News &news) { news.text = text; });
}

void WaitQueue::setProgress(int done, int total)
{
    report([&](News &news) {
        news.done = done;
        news.total = total;
    });
}

void WaitQueue::SetErrorText(const QString &text)
{
    report([&](News &news) {
        if (news.errorText.isEmpty())
            news.errorText = text;
    });
}

void WaitQueue::SetDoneText(const QString &text)
{
    report([&](News &news) {
        if (news.doneText.isEmpty())
            news.doneText = text;
    });
}

void WaitQueue::finish()
{
    report([](News &news) { news.isFinished = true; });
}

bool WaitQueue::isCancelled() const
{
    QMutexLocker lock(&m_lock);
    return m_isCancelled;
}

void WaitQueue::cancel()
{
    QMutexLocker lock(&m_lock);
    m_isCancelled = true;
}

WaitQueue::News WaitQueue::take()
{
    QMutexLocker lock(&m_lock);
    m_isAnnounced = false;
    return m_news;
}
