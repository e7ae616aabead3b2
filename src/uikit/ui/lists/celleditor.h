#pragma once

#include "uikit/ui/controls/editex.h"

#include <QEvent>

/// Returns whether the editor of a cell loses the focus, or is hidden, only because its value is being fetched in
/// another dialog. The editor must then stay open.
inline bool isFetchingElsewhere(const QObject *editor, const QEvent *event)
{
    const auto *edit = qobject_cast<const CEditEx *>(editor);
    return edit && edit->isFetching() && (event->type() == QEvent::FocusOut || event->type() == QEvent::Hide);
}
