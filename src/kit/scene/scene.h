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

/// Names a segment or an item for as long as it lives. 0 is none. A key is not given again after its bearer is gone,
/// and every operation takes the key of something gone without harm.
using Key = std::uint32_t;

/// What a program keeps behind a segment, so that a pick leads back to it. The scene never looks into it. 0 is none.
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

/// A net of triangles.
struct Net {
    std::vector<Point> points;
    std::vector<std::array<std::uint32_t, 3>> triangles;
    std::vector<QRgb> colours; // one a triangle, or none; a colour of 0 leaves the triangle as the segment says
};

struct Segment;

/// The drawing tree. Insertions cost the same in a large scene as in a small one. To be used on one thread.
class Scene {
public:
    Scene();
    ~Scene();
    Scene(const Scene &) = delete;
    Scene &operator=(const Scene &) = delete;

    Key root() const { return 1; }
    /// Counts up with every change, so that a view knows whether its picture is stale.
    quint64 revision() const { return m_revision; }

    // Segments
    /// The child of that name, created when missing; without a name always a new one. 0 when the parent is gone.
    Key segment(Key parent, const QString &name = {});
    Key segment(Key parent, std::initializer_list<QString> path);
    /// The child of that name, or 0.
    Key find(Key parent, const QString &name) const;
    Key find(Key parent, std::initializer_list<QString> path) const;
    /// Shows a segment a second time, below `into`. 0 when that would make a ring.
    Key include(Key into, Key segment);
    /// Draws a segment after its siblings.
    void bringToFront(Key segment);

    Type type(Key key) const;
    bool exists(Key key) const { return type(key) != Type::Gone; }
    /// The segment that holds an item or a segment.
    Key parent(Key key) const;
    QString name(Key segment) const;
    std::vector<Key> children(Key segment) const;
    std::vector<Key> items(Key segment) const;

    /// Deletes an item, or a segment with everything below it.
    void remove(Key key);
    enum What { Items = 1, Children = 2, Appearance = 4, All = 7 };
    void clear(Key segment, int what = All);

    // Look
    /// To be changed in place: `scene.attributes(key).lineWeight = 3`.
    Attributes &attributes(Key segment);
    const Attributes &attributes(Key segment) const;
    /// Takes the attributes of another segment, also as they change later. 0 takes none.
    void setStyle(Key segment, Key style);
    Key style(Key segment) const;
    void setPalette(const std::array<QRgb, 256> &palette);
    const std::array<QRgb, 256> &palette() const { return m_palette; }

    /// Of a segment, or of one item among thousands in a segment.
    void setOwner(Key key, Owner owner);
    /// The item's own, else that of the nearest segment above that has one.
    Owner owner(Key key) const;
    /// 0 when the item or segment has none itself.
    Owner directOwner(Key key) const;

    // Geometry. Each returns the new item's key; 0 when the segment is gone or a position is not a number.
    Key insertMarker(Key segment, const Point &at);
    Key insertPolyline(Key segment, std::span<const Point> points);
    Key insertLine(Key segment, const Point &from, const Point &to);
    /// A circular arc through three points; a bent line when they lie on a line.
    Key insertArc(Key segment, const Point &start, const Point &middle, const Point &end);
    /// The full circle through three points; 0 when they lie on a line. A filled one counts as a face, else as a line.
    Key insertCircle(Key segment, const Point &first, const Point &second, const Point &third, bool isFilled = false);
    Key insertPolygon(Key segment, std::span<const Point> corners);
    Key insertText(Key segment, const Point &at, const QString &text);
    /// A picture that lies in the drawing: the places of its corners top left, top right, bottom right, bottom left.
    Key insertPicture(Key segment, const std::array<Point, 4> &corners, const QImage &image);
    /// Triangles with a missing corner or position are left out.
    Key insertSurface(Key segment, Net net);
    /// Cells side by side from the origin along two vectors. 0 when there are none or more than a million.
    Key insertGrid(Key segment, const Point &origin, const Point &alongCell, const Point &upCell, int along, int up);

    /// Lengthens a polyline. False when it is gone.
    bool append(Key polyline, const Point &vertex);
    /// Moves an item to as many other points as it has. False when it is gone or the count differs.
    bool setPoints(Key item, std::span<const Point> points);
    /// Exactly the points that were given. Valid until the scene changes.
    std::span<const Point> points(Key item) const;
    QString text(Key item) const;

    /// Extents of a segment or item. With `onlyShown`, without what is hidden.
    Box extents(Key key, bool onlyShown = false) const;

    /// For painters and pickers: null when the key is no segment.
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
