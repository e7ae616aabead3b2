#pragma once
#include "kit/scene/geometry3d.h"

#include <QColor>
#include <QString>

#include <cstdint>
#include <optional>

namespace scene {

/// Kinds of geometry that are shown, selected and coloured separately. `Lines` are polylines, arcs and grids; `Edges`
/// are the borders of faces.
enum Kind : unsigned {
    Faces = 1,
    Edges = 2,
    Lines = 4,
    Markers = 8,
    Texts = 16,
    Geometry = Faces | Edges | Lines | Markers,
    Everything = Geometry | Texts
};
using Kinds = unsigned;

/// An entry of the scene's palette, a colour of the theme, or any other colour.
class Colour {
public:
    enum Role { Foreground = -1, Background = -2, Accent = -3, Soft = -4 };
    Colour(int paletteIndex = Foreground) : m_index(paletteIndex) { }
    Colour(const QColor &own) : m_own(own.rgba()), m_index(OwnColour) { }
    bool isOwn() const { return m_index == OwnColour; }
    int index() const { return m_index; }
    QRgb own() const { return m_own; }
    bool operator==(const Colour &) const = default;

private:
    static constexpr int OwnColour = -100;
    QRgb m_own = 0;
    int m_index;
};

enum class LinePattern : std::uint8_t { Solid, Dashed, Dotted, DashDot };
/// Reads "----", "- -", "....", "-.-."; anything else is solid.
LinePattern linePattern(QStringView text);

/// The symbol of a marker: an outline with something inside, as in "(*)" or "[x]".
struct MarkerSymbol {
    enum Outline : std::uint8_t { None, Circle, Square, Diamond, Up, Down, Left, Right };
    enum Inside : std::uint8_t { Empty, Filled, Dot, Plus, Cross, Star, Ring };
    Outline outline = None;
    Inside inside = Dot;
    bool operator==(const MarkerSymbol &) const = default;
};
/// Reads symbols such as ".", "+", "x", "*", "()", "(*)", "[x]", "<.>", "/\\", "|>" and "\\/"; anything else is a dot.
MarkerSymbol markerSymbol(QStringView text);

/// The part of a text that is at its point. alignment() reads "<v" as the left end at the bottom, "<^" as the left end
/// at the top, ">*" as the right end and "**" as the middle.
struct Alignment {
    enum Horizontal : std::uint8_t { Start, Middle, End };
    enum Vertical : std::uint8_t { Bottom, Centre, Top };
    Horizontal horizontal = Start;
    Vertical vertical = Bottom;
};
Alignment alignment(QStringView text);

struct Font {
    QString family = {}; // empty for the font of the program
    double pixels = 16; // text height on the screen
    double objectUnits = 0; // text height in units of the drawing, used if above 0; it grows with the zoom
    bool isBold = false;
};

enum class Arrow : std::uint8_t { None, AtEnd, AtStart };
enum class FacePattern : std::uint8_t { Solid, Hatched };

/// The look of a segment and of everything below it. Values that are not set come from the segment's style, then from
/// the segment above.
struct Attributes {
    /// Hides everything below and makes it unselectable, whatever attributes it has.
    bool isHidden = false;
    /// The segments below cannot change the colours that are set here.
    bool locksColour = false;
    Kinds visibleSet = 0, visibleOn = 0;
    Kinds selectableSet = 0, selectableOn = 0;
    std::optional<Colour> faceColour, edgeColour, lineColour, markerColour, textColour;
    std::optional<LinePattern> linePattern;
    std::optional<double> lineWeight; // pixels
    std::optional<MarkerSymbol> markerSymbol;
    std::optional<double> markerSize; // 0.2 to 10; see markerPixels
    std::optional<Font> font;
    std::optional<Alignment> alignment;
    std::optional<Arrow> arrow;
    std::optional<FacePattern> facePattern;

    void show(Kinds kinds, bool on = true);
    void setSelectable(Kinds kinds, bool on = true);
    /// Sets the colour of these kinds. `Geometry` does not include texts.
    void colour(Kinds kinds, Colour colour);
};

/// Returns the diameter in pixels of a marker of this size.
inline double markerPixels(double size) { return std::round(8 + 4 * size); }

} // namespace scene
