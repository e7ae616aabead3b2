#pragma once
#include "kit/scene/geometry3d.h"

#include <QColor>
#include <QString>

#include <cstdint>
#include <optional>

namespace scene {

/// Classes of geometry that are shown, hidden, picked and coloured apart. `Lines` are polylines, arcs and grids;
/// `Edges` border faces.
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

/// An entry of the scene's palette, or a colour of its own. Foreground and background follow the theme.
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

/// An outline with something in it, as in "(*)" or "[x]".
struct MarkerSymbol {
    enum Outline : std::uint8_t { None, Circle, Square, Diamond, Up, Down, Left, Right };
    enum Inside : std::uint8_t { Empty, Filled, Dot, Plus, Cross, Star, Ring };
    Outline outline = None;
    Inside inside = Dot;
    bool operator==(const MarkerSymbol &) const = default;
};
/// Reads ".", "+", "x", "*", "()", "(*)", "[x]", "<.>", "/\\", "|>", "\\/" and their like; anything else is a dot.
MarkerSymbol markerSymbol(QStringView text);

/// Where the point lies in the text: "<v" left end at the bottom, "<^" left end at the top, ">*" right end, "**"
/// middle.
struct Alignment {
    enum Horizontal : std::uint8_t { Start, Middle, End };
    enum Vertical : std::uint8_t { Bottom, Centre, Top };
    Horizontal horizontal = Start;
    Vertical vertical = Bottom;
};
Alignment alignment(QStringView text);

struct Font {
    QString family = {}; // empty: the program's
    double pixels = 16; // height on the screen
    double objectUnits = 0; // above 0: the height in the drawing's unit, grows with the zoom
    bool isBold = false;
};

enum class Arrow : std::uint8_t { None, AtEnd, AtStart };
enum class FacePattern : std::uint8_t { Solid, Hatched };

/// What a segment says about itself and everything below it. What it leaves open comes from its style, then from above.
struct Attributes {
    /// Nothing below is drawn or picked, whatever it says itself.
    bool isHidden = false;
    /// Colours set here hold for the whole subtree.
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
    /// Text keeps its colour unless it is named.
    void colour(Kinds kinds, Colour colour);
};

/// The diameter on the screen of a marker of that size.
inline double markerPixels(double size) { return std::round(8 + 4 * size); }

} // namespace scene
