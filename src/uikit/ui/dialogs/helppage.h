#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

/// Shows a help page, a small HTML file of resources/help/en.
class HelpPage : public CXGDialog {
    Q_OBJECT
public:
    explicit HelpPage(const QString &path, QWidget *parent = nullptr);
};
