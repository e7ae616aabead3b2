#include "uikit/ui/dialogs/patientprogress.h"

#include "foundation/progress.h"
#include "uikit/ui/dialogs/progresswnd.h"

constexpr int momentMs = 100;

PatientProgress::PatientProgress(const QString &title, const QString &text, int end, QWidget *parent, qsizetype items)
    : m_title(title),
      m_text(text),
      m_end(end),
      m_parent(parent)
{
    m_time.start();
    if (isLongWork(std::size_t(items))) {
        show(0);
        m_window->PeekAndPump();
    }
}

PatientProgress::~PatientProgress() = default;

void PatientProgress::show(int position)
{
    if (!m_window) {
        m_window = std::make_unique<CProgressWnd>(m_parent, m_title);
        m_window->SetText(m_text);
        m_window->SetRange(0, m_end);
    }
    m_window->SetPos(position);
}

bool PatientProgress::operator()(int position)
{
    if (!m_window && m_time.elapsed() < momentMs)
        return true;
    show(position);
    return !m_window->PeekAndPump();
}

void PatientProgress::hide() { m_window.reset(); }
