#pragma once

#include "uikit/ui/theme/paintstext.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QLabel>

/// A text in one of the theme's sizes and colours, which it keeps when the theme changes.
class CStaticEx : public QLabel {
    Q_OBJECT
public:
    explicit CStaticEx(QWidget *parent = nullptr) : CStaticEx({}, 18, 400, Tone::Text, parent) { }
    explicit CStaticEx(
        const QString &text, int size = 18, int weight = 400, Tone tone = Tone::Text, QWidget *parent = nullptr);

    /// Numbers stand apart from their units.
    void setText(const QString &text) { QLabel::setText(withSpacedUnits(text)); }
    /// A text size of the 480 x 800 design; false and no change when it is not above 0.
    bool SetFontHeight(int size);
    bool SetBold(bool bold);
    void SetTextColor(Tone tone);
    int GetFontHeight() const { return m_size; }
    /// The size on the screen of a text, or of the control's own when that is empty.
    QSize GetTextExtent(const QString &text = {}) const;

private:
    void applyTheme();

    int m_size;
    int m_weight;
    Tone m_tone;
};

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
