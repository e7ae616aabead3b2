#include "kit/scene/scenetheme.h"

#include <cmath>

namespace scene {

QRgb resolved(Colour colour, const SceneTheme &theme, const std::array<QRgb, 256> &palette)
{
    if (colour.isOwn())
        return colour.own();
    switch (colour.index()) {
    case Colour::Foreground:
        return theme.foreground.rgba();
    case Colour::Background:
        return theme.background.rgba();
    case Colour::Accent:
        return theme.accent.rgba();
    case Colour::Soft:
        return theme.soft.rgba();
    default:
        return palette[std::size_t(colour.index()) & 255];
    }
}

static double luminance(QRgb colour)
{
    const auto linear = [](int channel) {
        const double c = channel / 255.0;
        return c <= 0.03928 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(qRed(colour)) + 0.7152 * linear(qGreen(colour)) + 0.0722 * linear(qBlue(colour));
}

double contrast(QRgb a, QRgb b)
{
    const double first = luminance(a), second = luminance(b);
    return (std::max(first, second) + 0.05) / (std::min(first, second) + 0.05);
}

bool isDark(const SceneTheme &theme) { return luminance(theme.background.rgb()) < luminance(theme.foreground.rgb()); }

QRgb legible(QRgb colour, const SceneTheme &theme)
{
    const QRgb background = theme.background.rgb(), foreground = theme.foreground.rgb();
    constexpr double enough = 3; // the guidelines' value for graphics
    for (int step = 0; step <= 10; ++step) {
        const auto mix = [&](int from, int to) { return from + (to - from) * step / 10; };
        const QRgb mixed = qRgba(mix(qRed(colour), qRed(foreground)), mix(qGreen(colour), qGreen(foreground)),
            mix(qBlue(colour), qBlue(foreground)), qAlpha(colour));
        if (contrast(mixed, background) >= enough)
            return mixed;
    }
    return foreground;
}

} // namespace scene
