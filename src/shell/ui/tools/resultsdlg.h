#pragma once

#include "uikit/ui/dialogs/textpage.h"

/// A text that grows at its end, where the page opens. Of a very long one only the end is shown.
class CDlgResults : public TextPage {
public:
    CDlgResults(const QString &title, const QString &text, QWidget *parent = nullptr);
};
