#pragma once
#include "kit/scene/attributes.h"

#include <array>

namespace scene {

/// The colours, the font and the sizes that a theme gives to the drawing.
struct SceneTheme {
    QColor foreground{0x0C, 0x11, 0x16};
    QColor background{0xFF, 0xFF, 0xFF};
    QColor accent{0x0A, 0x4C, 0xC2};
    QColor soft{0x7A, 0x85, 0x92};
    QString fontFamily = "Roboto";
    double scale = 1; // factor for symbols, line weights and texts on the present screen
    bool operator==(const SceneTheme &) const = default;
};

QRgb resolved(Colour colour, const SceneTheme &theme, const std::array<QRgb, 256> &palette);

/// Returns the colour if it stands out from the background, else one nearer to the foreground that does: yellow lines
/// on a white map become ochre. Black and white become the foreground colour.
QRgb legible(QRgb colour, const SceneTheme &theme);

/// Returns a colour that does not attract attention: a grey of the palette near the background. Dark colours would not
/// do, because legible() turns them into bright ones.
inline Colour unobtrusiveColour(bool isDark) { return Colour(isDark ? 251 : 253); }

/// Returns whether the theme has light lines and texts on a dark background.
bool isDark(const SceneTheme &theme);

/// Returns the contrast ratio of the accessibility guidelines (WCAG), from 1 to 21.
double contrast(QRgb a, QRgb b);

} // namespace scene
