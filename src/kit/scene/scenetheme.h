#pragma once
#include "kit/scene/attributes.h"

#include <array>

namespace scene {

/// What the colours that follow the theme stand for.
struct SceneTheme {
    QColor foreground{0x0C, 0x11, 0x16};
    QColor background{0xFF, 0xFF, 0xFF};
    QColor accent{0x0A, 0x4C, 0xC2};
    QColor soft{0x7A, 0x85, 0x92};
    QString fontFamily = "Roboto";
    double scale = 1; // of symbols, line weights and writing on the screen in use
    bool operator==(const SceneTheme &) const = default;
};

QRgb resolved(Colour colour, const SceneTheme &theme, const std::array<QRgb, 256> &palette);

/// The colour itself when it stands out from the background, else one towards the foreground that does: yellow lines on
/// a white map become ochre. Black and white have no hue to keep and become the foreground.
QRgb legible(QRgb colour, const SceneTheme &theme);

/// For what is not to be noticed: the palette's grey near the ground. Any dark hue would be lifted to a bright one.
inline Colour unobtrusiveColour(bool isDark) { return Colour(isDark ? 251 : 253); }

/// Light lines and writing on a dark ground.
bool isDark(const SceneTheme &theme);

/// As in the accessibility guidelines, 1 to 21.
double contrast(QRgb a, QRgb b);

} // namespace scene
