#pragma once

#include "uikit/ui/controls/editex.h"

#include <QEvent>

/// The editor of a cell loses focus or sight only because its value is fetched in another dialog.
inline bool isFetchingElsewhere(const QObject *editor, const QEvent *event)
{
    const auto *edit = qobject_cast<const CEditEx *>(editor);
    return edit && edit->isFetching() && (event->type() == QEvent::FocusOut || event->type() == QEvent::Hide);
}
