#pragma once

#include <QColor>
#include <QFont>
#include <QObject>
#include <QSize>

class QPainter;
class QWidget;

/// The colours by their use. Digits are always Text; a state is told by an icon in a coloured tile beside them.
enum class Tone {
    Ground, ///< behind everything
    Surface, ///< bars, cards, fields, map
    Text, ///< text, digits, icons
    Soft, ///< labels, units, limits
    Line, ///< border of what can be pressed
    Divider, ///< dividers only
    Accent, ///< main button, focus, selection
    OnAccent, ///< on Accent
    AccentSoft, ///< selected row, pressed toggle
    Good, ///< within limits
    Bad, ///< outside limits, failed
    Amber, ///< question, caution; black icon on it
    OnAmber,
    GoodSoft,
    WarnSoft,
    BadSoft
};

/// The one look of the program: colours, type and sizes for the screen in use. It styles every widget of the
/// application; what paints itself asks it for colours and repaints on changed().
class Theme : public QObject {
    Q_OBJECT
public:
    enum Screen {
        Portrait, ///< 480 x 800
        Landscape, ///< 800 x 480
        Tablet ///< 1280 x 800: larger text, key pad beside the form
    };

    /// The application's theme; it lives as long as the application object.
    static Theme &current();

    bool isDark() const { return m_dark; }
    void setDark(bool dark);
    /// Bold captions on the bottom buttons.
    bool hasLargeFont() const { return m_largeFont; }
    void setLargeFont(bool large);
    /// Chooses the sizes for a window of this size: the main frame calls it when it is resized.
    void fitScreen(QSize window);
    Screen screen() const { return m_screen; }

    QColor colour(Tone tone) const;
    /// A text size of the 480 x 800 design in pixels of this screen.
    int textSize(int designSize) const;
    /// Roboto; weights are 400, 500 and 700.
    QFont font(int designSize, int weight = 400) const;

    /// The ground on which values stand that can only be read.
    void paintCard(QPainter &painter, const QRect &card) const;
    /// The ground of what is typed or chosen; its edge shows the focus, and by dashes that nothing can be changed now.
    void paintField(QPainter &painter, const QWidget &field) const;

    int headerHeight() const;
    int rowHeight() const; ///< fields, list rows, bottom buttons
    int valueRowHeight() const; ///< rows of a card that cannot be pressed
    int measuringBarWidth() const;
    static constexpr int gap = 8;
    static constexpr int radius = 8;
    static constexpr int smallestTarget = 48;

    /// For what paints itself: it is measured and painted anew with each change.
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
