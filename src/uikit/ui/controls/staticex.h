#pragma once

#include "uikit/ui/theme/paintstext.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QLabel>

/// A label in one of the theme's text sizes and colours. It follows the theme when that changes.
class CStaticEx : public QLabel {
    Q_OBJECT
public:
    explicit CStaticEx(QWidget *parent = nullptr) : CStaticEx({}, 18, 400, Tone::Text, parent) { }
    explicit CStaticEx(
        const QString &text, int size = 18, int weight = 400, Tone tone = Tone::Text, QWidget *parent = nullptr);

    /// Puts a thin space between numbers and their units.
    void setText(const QString &text) { QLabel::setText(withSpacedUnits(text)); }
    /// Sets the text size, in pixels of the 480 x 800 design. Returns false and changes nothing if `size` is not above
    /// 0.
    bool SetFontHeight(int size);
    bool SetBold(bool bold);
    void SetTextColor(Tone tone);
    int GetFontHeight() const { return m_size; }
    /// Returns the size of `text` on the screen; if it is empty, that of the label's own text.
    QSize GetTextExtent(const QString &text = {}) const;

private:
    void applyTheme();

    int m_size;
    int m_weight;
    Tone m_tone;
};

/// A text of several lines that may contain paths or names from the field: words that are wider than the line are
/// broken.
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
