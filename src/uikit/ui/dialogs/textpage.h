#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

/// A text to read: a file, a report. Numbers stand in columns.
class TextPage : public CXGDialog {
    Q_OBJECT
public:
    explicit TextPage(const QString &title, const QString &text, QWidget *parent = nullptr);

    /// For sentences; a table rather scrolls sideways.
    void wrapLines();
};
