#pragma once

#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/theme/paintstext.h"

/// A text of several lines that may quote anything: a path or a name that is wider than the line is broken, too.
class RunningText : public CStaticEx, public PaintsText {
public:
    explicit RunningText(
        const QString &text = {}, int size = 18, int weight = 400, Tone tone = Tone::Text, QWidget *parent = nullptr);

    int heightForWidth(int width) const override;
    QSize minimumSizeHint() const override { return {0, CStaticEx::minimumSizeHint().height()}; }
    QString cutText() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    bool hasWordWiderThan(int width) const;
};
