#pragma once

#include <QColor>
#include <QFont>
#include <QObject>
#include <QSize>

class QPainter;
class QWidget;

/// The colours of the program, named by their use. Digits always have the colour Text; a state is shown by an icon in a
/// coloured tile beside them.
enum class Tone {
    Ground, ///< behind everything
    Surface, ///< bars, cards, fields, map
    Text, ///< text, digits, icons
    Soft, ///< labels, units, limits
    Line, ///< border of what can be pressed
    Divider, ///< dividers only
    Accent, ///< main button, focus, selection
    OnAccent, ///< text and icons on Accent
    AccentSoft, ///< selected row, pressed toggle
    Good, ///< within limits
    Bad, ///< outside limits, failed
    Amber, ///< question, caution; black icon on it
    OnAmber,
    GoodSoft,
    WarnSoft,
    BadSoft
};

/// The look of the program: colours, fonts and sizes for the current screen. It styles all widgets of the application.
/// A widget that paints itself takes its colours from here and repaints on changed().
class Theme : public QObject {
    Q_OBJECT
public:
    enum Screen {
        Portrait, ///< 480 x 800
        Landscape, ///< 800 x 480
        Tablet ///< 1280 x 800: larger text, key pad beside the form
    };

    /// Returns the application's theme, which lives as long as the application object.
    static Theme &current();

    bool isDark() const { return m_dark; }
    void setDark(bool dark);
    /// Returns whether the captions of the bottom buttons are bold.
    bool hasLargeFont() const { return m_largeFont; }
    void setLargeFont(bool large);
    /// Chooses the sizes for a window of this size. Called whenever the main frame is resized.
    void fitScreen(QSize window);
    Screen screen() const { return m_screen; }

    QColor colour(Tone tone) const;
    /// Converts a text size of the 480 x 800 design to pixels of this screen.
    int textSize(int designSize) const;
    /// Returns the font Roboto. Weights are 400, 500 and 700.
    QFont font(int designSize, int weight = 400) const;

    /// Paints the background of read-only values.
    void paintCard(QPainter &painter, const QRect &card) const;
    /// Paints the background and border of a field. The border shows the focus, and is dashed while the field is
    /// disabled.
    void paintField(QPainter &painter, const QWidget &field) const;

    int headerHeight() const;
    int rowHeight() const; ///< fields, list rows, bottom buttons
    int valueRowHeight() const; ///< rows of a card, which cannot be tapped
    int measuringBarWidth() const;
    static constexpr int gap = 8;
    static constexpr int radius = 8;
    static constexpr int smallestTarget = 48;

    /// Repaints `widget`, and updates its size, whenever the theme changes. For widgets that paint themselves.
    void follow(QWidget &widget) const;

signals:
    void changed();

private:
    explicit Theme(QObject *application);
    void apply();
    QString styleSheet() const;

    bool m_dark = false;
    bool m_largeFont = false;
    Screen m_screen = Portrait;
};
