#pragma once
#include "kit/scene/attributes.h"

#include <QHash>
#include <QImage>

#include <array>
#include <initializer_list>
#include <memory>
#include <span>
#include <vector>

namespace scene {

/// Identifies a segment or an item as long as it exists; 0 is none. The key of a deleted object is not used again, and
/// all functions accept it without harm.
using Key = std::uint32_t;

/// A value of the program for a segment or an item, by which a pick leads back to its object; 0 is none. The scene does
/// not interpret it.
using Owner = std::uint64_t;

enum class Type : std::uint8_t {
    Gone,
    Segment,
    Include,
    Marker,
    Polyline,
    Arc,
    Circle,
    Disc,
    Polygon,
    Text,
    Picture,
    Surface,
    Grid
};

/// A surface of triangles.
struct Net {
    std::vector<Point> points;
    std::vector<std::array<std::uint32_t, 3>> triangles;
    std::vector<QRgb> colours; // one for each triangle, or none; 0 means the colour of the segment
};

struct Segment;

/// The drawing tree. Inserting takes the same time in a large scene as in a small one. Not thread-safe.
class Scene {
public:
    Scene();
    ~Scene();
    Scene(const Scene &) = delete;
    Scene &operator=(const Scene &) = delete;

    Key root() const { return 1; }
    /// Returns a number that grows with each change, so that a view can tell whether its picture is stale.
    quint64 revision() const { return m_revision; }

    // Segments
    /// Returns the child with this name and creates it if necessary. Without a name, always creates a child. Returns 0
    /// if the parent does not exist.
    Key segment(Key parent, const QString &name = {});
    Key segment(Key parent, std::initializer_list<QString> path);
    /// Returns the child with this name, or 0.
    Key find(Key parent, const QString &name) const;
    Key find(Key parent, std::initializer_list<QString> path) const;
    /// Shows a segment a second time, inside `into`. Returns 0 if the segment would then contain itself.
    Key include(Key into, Key segment);
    /// Draws a segment after all its siblings.
    void bringToFront(Key segment);

    Type type(Key key) const;
    bool exists(Key key) const { return type(key) != Type::Gone; }
    /// Returns the segment that contains an item or a segment.
    Key parent(Key key) const;
    QString name(Key segment) const;
    std::vector<Key> children(Key segment) const;
    std::vector<Key> items(Key segment) const;

    /// Deletes an item, or a segment with everything below it.
    void remove(Key key);
    enum What { Items = 1, Children = 2, Appearance = 4, All = 7 };
    void clear(Key segment, int what = All);

    // Look
    /// Returns the attributes, to change them in place: `scene.attributes(key).lineWeight = 3`.
    Attributes &attributes(Key segment);
    const Attributes &attributes(Key segment) const;
    /// Applies the attributes of another segment, including their later changes. 0 removes the style.
    void setStyle(Key segment, Key style);
    Key style(Key segment) const;
    void setPalette(const std::array<QRgb, 256> &palette);
    const std::array<QRgb, 256> &palette() const { return m_palette; }

    /// Sets the owner of a segment or of a single item.
    void setOwner(Key key, Owner owner);
    /// Returns the owner of an item or a segment. If it has none, returns that of the nearest segment above that has
    /// one.
    Owner owner(Key key) const;
    /// Returns 0 if the item or segment itself has no owner.
    Owner directOwner(Key key) const;

    // Geometry. Each function returns the key of the new item, or 0 if the segment does not exist or a position is not
    // finite.
    Key insertMarker(Key segment, const Point &at);
    Key insertPolyline(Key segment, std::span<const Point> points);
    Key insertLine(Key segment, const Point &from, const Point &to);
    /// Inserts a circular arc through three points, or a polyline if they are on a line.
    Key insertArc(Key segment, const Point &start, const Point &middle, const Point &end);
    /// Inserts the full circle through three points. Returns 0 if they are on a line. A filled circle is a face, an
    /// empty one a line.
    Key insertCircle(Key segment, const Point &first, const Point &second, const Point &third, bool isFilled = false);
    Key insertPolygon(Key segment, std::span<const Point> corners);
    Key insertText(Key segment, const Point &at, const QString &text);
    /// Inserts a picture into the drawing. Its corners are top left, top right, bottom right and bottom left.
    Key insertPicture(Key segment, const std::array<Point, 4> &corners, const QImage &image);
    /// Leaves out triangles with an unknown corner or position.
    Key insertSurface(Key segment, Net net);
    /// Inserts cells side by side from `origin` along two vectors. Returns 0 if there are none or more than a million.
    Key insertGrid(Key segment, const Point &origin, const Point &alongCell, const Point &upCell, int along, int up);

    /// Adds a vertex to a polyline. Returns false if the polyline does not exist.
    bool append(Key polyline, const Point &vertex);
    /// Replaces the points of an item by the same number of others. Returns false if the item does not exist or the
    /// number differs.
    bool setPoints(Key item, std::span<const Point> points);
    /// Returns exactly the points that were inserted. The span is valid until the scene changes.
    std::span<const Point> points(Key item) const;
    QString text(Key item) const;

    /// Returns the extents of a segment or item. If `onlyShown` is true, hidden parts do not count.
    Box extents(Key key, bool onlyShown = false) const;

    /// Returns a segment for painting and picking; nullptr if the key is not that of a segment.
    const Segment *data(Key segment) const;

private:
    struct Place {
        Segment *segment = nullptr;
        std::uint32_t index = 0;
    };
    struct Page;
    const Place *place(Key key) const;
    Segment *at(Key key) const;
    Key newKey(const Place &place);
    void forget(Key key);
    void forgetTree(Segment &segment);
    Key insert(
        Key segment, Type type, std::span<const Point> points, std::uint32_t extra, const Box *extents = nullptr);
    void compact(Segment &segment);
    void widen(Segment &segment, std::uint32_t index, const Box &box);
    void grow(Segment &segment, const Box &box, int depth = 0);
    bool reaches(const Segment &from, const Segment &to, int depth = 0) const;

    std::vector<std::unique_ptr<Page>> m_pages;
    std::uint32_t m_nextKey = 1;
    std::unique_ptr<Segment> m_root;
    QHash<std::pair<Key, QString>, Key> m_names;
    std::array<QRgb, 256> m_palette;
    Attributes m_fallbackAttributes;
    quint64 m_revision = 1;
};

} // namespace scene
