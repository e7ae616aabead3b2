#include "kit/scene/scenetheme.h"

#include <algorithm>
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

constexpr QRgb alphaBits = 0xFF000000;

/// Returns the brightest colour of the same hue.
static QRgb brightest(QRgb colour)
{
    const int most = std::max({qRed(colour), qGreen(colour), qBlue(colour), 1});
    const auto raised = [most](int channel) { return channel * 255 / most; };
    return qRgb(raised(qRed(colour)), raised(qGreen(colour)), raised(qBlue(colour)));
}

/// Returns the first colour between the two that has enough contrast, or else the second one.
static QRgb firstWithContrast(QRgb from, QRgb to, QRgb background, double enough)
{
    for (int step = 0; step < 10; ++step) {
        const auto mix = [step](int first, int second) { return first + (second - first) * step / 10; };
        const QRgb mixed = qRgb(mix(qRed(from), qRed(to)), mix(qGreen(from), qGreen(to)), mix(qBlue(from), qBlue(to)));
        if (contrast(mixed, background) >= enough)
            return mixed;
    }
    return to;
}

QRgb legible(QRgb colour, const SceneTheme &theme)
{
    const QRgb background = theme.background.rgb(), foreground = theme.foreground.rgb();
    // The guidelines' values for graphics and for small text. On a dark background, thin light lines look weaker and
    // need the higher one.
    const double enough = isDark(theme) ? 4.5 : 3;
    if (contrast(colour, background) >= enough)
        return colour;
    const auto [low, high] = std::minmax({qRed(colour), qGreen(colour), qBlue(colour)});
    const bool hasHue = high >= 32 && low < 224; // neither black nor white
    const QRgb hue = isDark(theme) ? firstWithContrast(colour, brightest(colour), background, enough) : colour;
    const QRgb seen = hasHue ? firstWithContrast(hue, foreground, background, enough) : foreground;
    return (seen & ~alphaBits) | (colour & alphaBits);
}

} // namespace scene
