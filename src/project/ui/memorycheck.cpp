#include "project/ui/memorycheck.h"

#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "project/projectsession.h"
#include "text_app_ui.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QTimer>

namespace {
constexpr qint64 kilobyte = 1024;
constexpr qint64 minKilobytes = 1024;
} // namespace

MemoryCheck::MemoryCheck(CQuillmarkDoc &project)
{
    connect(&project, &CQuillmarkDoc::progressed, this, [this, &project](double percent) {
        if (percent < 100) // at 100, a project that was closed has already freed its memory
            project.isOpen() ? warnLater() : warnWhenLow();
    });
    connect(&project, &CQuillmarkDoc::opened, this, &MemoryCheck::warnLater); // loading the figures reports no progress
}

bool MemoryCheck::CheckMemoryForImage(qint64 kilobytes, bool asks)
{
    if (!m_isOn || freeBytes() / kilobyte >= kilobytes)
        return true;
    if (asks) {
        CPrompt box(CLoadStr(text::MemoryLowTitle));
        box.ShowMessage(CLoadStr(text::MemoryLow).arg(withThousands(kilobytes)), CLoadStr(text::MemoryCheckOff));
        m_isOn = !box.isChecked();
    }
    return false;
}

void MemoryCheck::warnWhenLow() { CheckMemoryForImage(minKilobytes, true); }

// Shows the warning only when events run again. A prompt processes events, and in an open project an instrument could
// then store a point in the middle of a replay.
void MemoryCheck::warnLater()
{
    if (CheckMemoryForImage(minKilobytes, false) || std::exchange(m_isWarningDue, true))
        return;
    QTimer::singleShot(0, this, [this] {
        warnWhenLow();
        m_isWarningDue = false;
    });
}
