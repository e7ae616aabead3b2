#include "kit/scene/scene.h"

#include "kit/scene/picturelevels.h"
#include "kit/scene/segment.h"

#include <cmath>
#include <utility>

namespace scene {

// Keys are kept in pages, which are freed when all their objects are deleted. So the scene does not grow if sketches
// come and go all day, and no key is used twice.
struct Scene::Page {
    static constexpr std::uint32_t size = 4096;
    std::array<Place, size> places;
    std::uint32_t alive = 0;
};

static constexpr std::uint32_t isSegment = ~0u;

/// Counts a change in the segment and in all segments above it. Call once for each change of the scene's revision.
static void touch(Segment *segment)
{
    for (; segment; segment = segment->parent)
        ++segment->revision;
}

Scene::Scene()
{
    m_root = std::make_unique<Segment>();
    m_root->key = newKey({m_root.get(), isSegment});
    m_palette.fill(qRgb(0, 0, 0));
}

Scene::~Scene() = default;

const Scene::Place *Scene::place(Key key) const
{
    const std::uint32_t page = key / Page::size;
    if (page >= m_pages.size() || !m_pages[page])
        return nullptr;
    const Place &found = m_pages[page]->places[key % Page::size];
    return found.segment ? &found : nullptr;
}

Segment *Scene::at(Key key) const
{
    const Place *found = place(key);
    return found && found->index == isSegment ? found->segment : nullptr;
}

const Segment *Scene::data(Key segment) const { return at(segment); }

Key Scene::newKey(const Place &place)
{
    if (m_nextKey % Page::size == 0 || m_pages.empty()) {
        if (const std::uint32_t last = m_nextKey / Page::size - 1;
            last < m_pages.size() && m_pages[last] && m_pages[last]->alive == 0)
            m_pages[last].reset();
        // After four billion keys, the numbers start again in pages that are not used any more.
        while (m_nextKey / Page::size < m_pages.size() && m_pages[m_nextKey / Page::size])
            m_nextKey += Page::size;
        const std::uint32_t page = m_nextKey / Page::size;
        if (page >= m_pages.size())
            m_pages.resize(page + 1);
        m_pages[page] = std::make_unique<Page>();
    }
    const Key key = m_nextKey++;
    Page &page = *m_pages[key / Page::size];
    page.places[key % Page::size] = place;
    ++page.alive;
    return key;
}

void Scene::forget(Key key)
{
    const std::uint32_t number = key / Page::size;
    Page &page = *m_pages[number];
    page.places[key % Page::size] = {};
    if (--page.alive == 0 && number != m_nextKey / Page::size)
        m_pages[number].reset();
}

void Scene::forgetTree(Segment &segment)
{
    for (const Item &item : segment.items)
        if (item.type != Type::Gone)
            forget(item.key);
    for (const auto &child : segment.children)
        if (child)
            forgetTree(*child);
    if (!segment.name.isEmpty() && segment.parent)
        m_names.remove({segment.parent->key, segment.name});
    forget(segment.key);
}

// --- segments

Key Scene::segment(Key parent, const QString &name)
{
    Segment *above = at(parent);
    if (!above)
        return 0;
    if (!name.isEmpty())
        if (const Key found = find(parent, name))
            return found;
    auto child = std::make_unique<Segment>();
    child->parent = above;
    child->name = name;
    child->slot = std::uint32_t(above->children.size());
    child->key = newKey({child.get(), isSegment});
    const Key key = child->key;
    above->children.push_back(std::move(child));
    if (!name.isEmpty())
        m_names.insert({parent, name}, key);
    ++m_revision;
    touch(above);
    return key;
}

Key Scene::segment(Key parent, std::initializer_list<QString> path)
{
    for (const QString &name : path)
        parent = segment(parent, name);
    return parent;
}

Key Scene::find(Key parent, const QString &name) const { return m_names.value({parent, name}, 0); }

Key Scene::find(Key parent, std::initializer_list<QString> path) const
{
    for (const QString &name : path)
        parent = find(parent, name);
    return parent;
}

bool Scene::reaches(const Segment &from, const Segment &to, int depth) const
{
    if (&from == &to || depth > 64)
        return true;
    for (const Item &item : from.items)
        if (item.type == Type::Include)
            if (const Segment *shown = at(item.extra); shown && reaches(*shown, to, depth + 1))
                return true;
    for (const auto &child : from.children)
        if (child && reaches(*child, to, depth + 1))
            return true;
    return false;
}

Key Scene::include(Key into, Key segment)
{
    Segment *below = at(segment), *above = at(into);
    if (!below || !above || reaches(*below, *above))
        return 0;
    const Key key = insert(into, Type::Include, {}, segment);
    above->hasIncludes = true;
    below->includers.push_back(into);
    grow(*above, below->reach);
    return key;
}

void Scene::bringToFront(Key key)
{
    Segment *segment = at(key);
    if (!segment || !segment->parent || segment->slot + 1 == segment->parent->children.size())
        return;
    Segment &parent = *segment->parent;
    auto owned = std::move(parent.children[segment->slot]);
    ++parent.deadChildren;
    segment->slot = std::uint32_t(parent.children.size());
    parent.children.push_back(std::move(owned));
    compact(parent);
    ++m_revision;
    touch(&parent);
}

Type Scene::type(Key key) const
{
    const Place *found = place(key);
    if (!found)
        return Type::Gone;
    return found->index == isSegment ? Type::Segment : found->segment->items[found->index].type;
}

Key Scene::parent(Key key) const
{
    const Place *found = place(key);
    if (!found)
        return 0;
    if (found->index != isSegment)
        return found->segment->key;
    return found->segment->parent ? found->segment->parent->key : 0;
}

QString Scene::name(Key segment) const
{
    const Segment *found = at(segment);
    return found ? found->name : QString();
}

std::vector<Key> Scene::children(Key segment) const
{
    std::vector<Key> keys;
    if (const Segment *found = at(segment))
        for (const auto &child : found->children)
            if (child)
                keys.push_back(child->key);
    return keys;
}

std::vector<Key> Scene::items(Key segment) const
{
    std::vector<Key> keys;
    if (const Segment *found = at(segment))
        for (const Item &item : found->items)
            if (item.type != Type::Gone)
                keys.push_back(item.key);
    return keys;
}

// --- deleting

static void dropExtras(Segment &segment, const Item &item)
{
    switch (item.type) {
    case Type::Text:
        segment.extras->texts[item.extra].clear();
        break;
    case Type::Picture:
        segment.extras->coarserLevels.remove(segment.extras->images[item.extra].cacheKey());
        segment.extras->images[item.extra] = {};
        break;
    case Type::Surface:
        segment.extras->nets[item.extra] = {};
        break;
    default:
        break;
    }
}

void Scene::remove(Key key)
{
    const Place *found = place(key);
    if (!found)
        return;
    ++m_revision;
    touch(found->segment);
    Segment &segment = *found->segment;
    if (found->index != isSegment) {
        Item &item = segment.items[found->index];
        dropExtras(segment, item);
        segment.deadPoints += item.count;
        ++segment.deadItems;
        item.type = Type::Gone;
        forget(key);
        compact(segment);
        return;
    }
    if (!segment.parent) {
        clear(key);
        return;
    }
    Segment &parent = *segment.parent;
    forgetTree(segment);
    parent.children[segment.slot].reset();
    ++parent.deadChildren;
    compact(parent);
}

void Scene::clear(Key key, int what)
{
    Segment *segment = at(key);
    if (!segment)
        return;
    ++m_revision;
    touch(segment);
    if (what & Items) {
        for (const Item &item : segment->items)
            if (item.type != Type::Gone)
                forget(item.key);
        segment->items.clear();
        segment->points.clear();
        segment->boxes.clear();
        segment->index.reset();
        segment->extras.reset();
        segment->deadItems = segment->deadPoints = 0;
    }
    if (what & Children) {
        for (const auto &child : segment->children)
            if (child)
                forgetTree(*child);
        segment->children.clear();
        segment->deadChildren = 0;
    }
    if (what & Appearance) {
        segment->attributes.reset();
        segment->style = 0;
    }
    if (segment->items.empty() && segment->children.empty())
        segment->reach = {};
}

// Removes the gaps when there are more of them than objects. Over many deletions, this costs next to nothing.
void Scene::compact(Segment &segment)
{
    if (segment.deadChildren > 16 && segment.deadChildren * 2 > segment.children.size()) {
        std::erase_if(segment.children, [](const auto &child) { return !child; });
        for (std::uint32_t i = 0; i < segment.children.size(); ++i)
            segment.children[i]->slot = i;
        segment.deadChildren = 0;
    }
    const bool manyItems = segment.deadItems > 64 && segment.deadItems * 2 > segment.items.size();
    const bool manyPoints = segment.deadPoints > 1024 && segment.deadPoints * 2 > segment.points.size();
    if (!manyItems && !manyPoints)
        return;

    segment.index.reset();
    std::vector<Item> items = std::exchange(segment.items, {});
    std::vector<Point> points = std::exchange(segment.points, {});
    auto extras = std::exchange(segment.extras, {});
    segment.boxes.clear();
    segment.deadItems = segment.deadPoints = 0;
    const auto carry = [](auto &from, auto &to, std::uint32_t &index) {
        to.push_back(std::move(from[index]));
        index = std::uint32_t(to.size() - 1);
    };
    for (Item &item : items) {
        if (item.type == Type::Gone)
            continue;
        const auto first = points.begin() + item.first;
        item.first = std::uint32_t(segment.points.size());
        segment.points.insert(segment.points.end(), first, first + item.count);
        switch (item.type) {
        case Type::Text:
            carry(extras->texts, segment.more().texts, item.extra);
            break;
        case Type::Picture:
            carry(extras->images, segment.more().images, item.extra);
            segment.more().coarserLevels = extras->coarserLevels;
            break;
        case Type::Surface:
            carry(extras->nets, segment.more().nets, item.extra);
            break;
        case Type::Grid:
            carry(extras->cells, segment.more().cells, item.extra);
            break;
        default:
            break;
        }
        const std::size_t index = segment.items.size();
        segment.items.push_back(item);
        m_pages[item.key / Page::size]->places[item.key % Page::size].index = std::uint32_t(index);
        if (index % Segment::group == 0)
            segment.boxes.emplace_back();
        segment.boxes.back().add(extentsOf(segment, item));
    }
}

// --- look

Attributes &Scene::attributes(Key key)
{
    Segment *segment = at(key);
    ++m_revision;
    touch(segment);
    if (!segment)
        return m_fallbackAttributes = {};
    if (!segment->attributes)
        segment->attributes = std::make_unique<Attributes>();
    return *segment->attributes;
}

const Attributes &Scene::attributes(Key key) const
{
    static const Attributes none;
    const Segment *segment = at(key);
    return segment && segment->attributes ? *segment->attributes : none;
}

void Scene::setStyle(Key key, Key style)
{
    if (Segment *segment = at(key)) {
        segment->style = style;
        ++m_revision;
        touch(segment);
    }
}

Key Scene::style(Key key) const
{
    const Segment *segment = at(key);
    return segment ? segment->style : 0;
}

void Scene::setPalette(const std::array<QRgb, 256> &palette)
{
    m_palette = palette;
    ++m_revision;
}

void Scene::setOwner(Key key, Owner owner)
{
    if (const Place *found = place(key))
        (found->index == isSegment ? found->segment->owner : found->segment->items[found->index].owner) = owner;
}

Owner Scene::directOwner(Key key) const
{
    const Place *found = place(key);
    if (!found)
        return 0;
    return found->index == isSegment ? found->segment->owner : found->segment->items[found->index].owner;
}

Owner Scene::owner(Key key) const
{
    if (const Owner own = directOwner(key))
        return own;
    const Place *found = place(key);
    for (const Segment *segment = found ? found->segment : nullptr; segment; segment = segment->parent)
        if (segment->owner)
            return segment->owner;
    return 0;
}

// --- geometry

static bool isPlace(const Point &p) { return std::isfinite(p.x) && std::isfinite(p.y) && !std::isinf(p.z); }

void Scene::grow(Segment &segment, const Box &box, int depth)
{
    if (segment.reach.contains(box) || depth > 64)
        return;
    segment.reach.add(box);
    if (segment.parent)
        grow(*segment.parent, box, depth + 1);
    for (const Key includer : segment.includers)
        if (Segment *above = at(includer))
            grow(*above, box, depth + 1);
}

/// Reserves memory in large steps. Otherwise, much of the time for drawing a million points would go into moving
/// earlier ones to new memory. Unused memory costs next to nothing.
template <typename T> static void makeRoom(std::vector<T> &list, std::size_t more)
{
    constexpr std::size_t many = 1 << 16;
    if (list.capacity() >= many && list.size() + more > list.capacity())
        list.reserve(std::max(list.size() + more, 4 * list.capacity()));
}

Key Scene::insert(Key key, Type type, std::span<const Point> points, std::uint32_t extra, const Box *extents)
{
    Segment &segment = *at(key);
    Item item;
    item.type = type;
    item.first = std::uint32_t(segment.points.size());
    item.count = std::uint32_t(points.size());
    item.extra = extra;
    const auto index = std::uint32_t(segment.items.size());
    item.key = newKey({&segment, index});
    makeRoom(segment.points, points.size());
    makeRoom(segment.items, 1);
    if (points.size() == 1)
        segment.points.push_back(points.front());
    else
        segment.points.insert(segment.points.end(), points.begin(), points.end());
    segment.items.push_back(item);
    segment.kinds |= kindOf(type);
    if (index % Segment::group == 0)
        segment.boxes.emplace_back();
    const Box box = extents ? *extents : extentsOf(segment, item);
    segment.boxes.back().add(box);
    grow(segment, box);
    ++m_revision;
    touch(&segment);
    return item.key;
}

/// Updates the box and the place index when an item becomes larger.
void Scene::widen(Segment &segment, std::uint32_t index, const Box &box)
{
    const Item &item = segment.items[index];
    segment.boxes[index / Segment::group].add(box);
    if (segment.index && index < segment.index->indexed && !item.hasGrown) {
        segment.index->grown.push_back(index);
        item.hasGrown = true;
    }
    grow(segment, box);
}

static bool arePlaces(std::span<const Point> points) { return std::all_of(points.begin(), points.end(), isPlace); }

Key Scene::insertMarker(Key segment, const Point &p)
{
    return at(segment) && isPlace(p) ? insert(segment, Type::Marker, {&p, 1}, 0) : 0;
}

Key Scene::insertPolyline(Key segment, std::span<const Point> points)
{
    return at(segment) && arePlaces(points) ? insert(segment, Type::Polyline, points, 0) : 0;
}

Key Scene::insertLine(Key segment, const Point &from, const Point &to)
{
    const Point ends[] = {from, to};
    return insertPolyline(segment, ends);
}

Key Scene::insertArc(Key segment, const Point &start, const Point &middle, const Point &end)
{
    const Point points[] = {start, middle, end};
    if (!at(segment) || !arePlaces(points))
        return 0;
    return insert(segment, Arc::through(start, middle, end) ? Type::Arc : Type::Polyline, points, 0);
}

Key Scene::insertCircle(Key segment, const Point &first, const Point &second, const Point &third, bool isFilled)
{
    const Point points[] = {first, second, third};
    if (!at(segment) || !arePlaces(points) || !Arc::through(first, second, third))
        return 0;
    return insert(segment, isFilled ? Type::Disc : Type::Circle, points, 0);
}

Key Scene::insertPolygon(Key segment, std::span<const Point> corners)
{
    return at(segment) && corners.size() > 2 && arePlaces(corners) ? insert(segment, Type::Polygon, corners, 0) : 0;
}

template <class T> static std::uint32_t keep(std::vector<T> &list, T value)
{
    list.push_back(std::move(value));
    return std::uint32_t(list.size() - 1);
}

Key Scene::insertText(Key segment, const Point &p, const QString &text)
{
    Segment *into = at(segment);
    return into && isPlace(p) && !text.isEmpty() ? insert(segment, Type::Text, {&p, 1}, keep(into->more().texts, text))
                                                 : 0;
}

Key Scene::insertPicture(Key segment, const std::array<Point, 4> &corners, const QImage &image)
{
    Segment *into = at(segment);
    if (!into || !arePlaces(corners) || image.isNull())
        return 0;
    into->more().coarserLevels.insert(image.cacheKey(), mipmapsOf(image));
    return insert(segment, Type::Picture, corners, keep(into->more().images, image));
}

Key Scene::insertSurface(Key segment, Net net)
{
    Segment *into = at(segment);
    if (!into)
        return 0;
    const bool isColoured = net.colours.size() == net.triangles.size();
    std::size_t kept = 0;
    for (std::size_t i = 0; i < net.triangles.size(); ++i) {
        const auto &corners = net.triangles[i];
        const bool isSound = std::all_of(
            corners.begin(), corners.end(), [&](auto c) { return c < net.points.size() && isPlace(net.points[c]); });
        if (!isSound)
            continue;
        net.triangles[kept] = corners;
        if (isColoured)
            net.colours[kept] = net.colours[i];
        ++kept;
    }
    net.triangles.resize(kept);
    net.colours.resize(isColoured ? kept : 0);
    if (kept == 0)
        return 0;
    Box box;
    for (const Point &p : net.points)
        if (isPlace(p))
            box.add(p);
    return insert(segment, Type::Surface, {}, keep(into->more().nets, std::move(net)), &box);
}

Key Scene::insertGrid(Key segment, const Point &origin, const Point &alongCell, const Point &upCell, int along, int up)
{
    Segment *into = at(segment);
    const Point points[] = {origin, origin + alongCell * along, origin + upCell * up};
    if (!into || !arePlaces(points) || along < 1 || up < 1 || qint64(along) * up > 1'000'000)
        return 0;
    return insert(segment, Type::Grid, points, keep(into->more().cells, CellCount{along, up}));
}

bool Scene::append(Key polyline, const Point &vertex)
{
    const Place *found = place(polyline);
    if (!found || type(polyline) != Type::Polyline || !isPlace(vertex))
        return false;
    Segment &segment = *found->segment;
    Item &item = segment.items[found->index];
    if (item.first + item.count != segment.points.size()) {
        // Something was inserted after the line, so the line moves to the end, where it can grow.
        const std::uint32_t first = std::uint32_t(segment.points.size());
        segment.points.reserve(segment.points.size() + item.count + 1);
        for (std::uint32_t i = 0; i < item.count; ++i)
            segment.points.push_back(segment.points[item.first + i]);
        segment.deadPoints += item.count;
        item.first = first;
    }
    segment.points.push_back(vertex);
    ++item.count;
    Box box;
    box.add(vertex);
    widen(segment, found->index, box);
    compact(segment);
    ++m_revision;
    touch(&segment);
    return true;
}

bool Scene::setPoints(Key key, std::span<const Point> points)
{
    const Place *found = place(key);
    if (!found || found->index == isSegment || !arePlaces(points))
        return false;
    Segment &segment = *found->segment;
    const Item &item = segment.items[found->index];
    if (item.count != points.size() || item.count == 0)
        return false;
    std::copy(points.begin(), points.end(), segment.points.begin() + item.first);
    const Box box = extentsOf(segment, item);
    widen(segment, found->index, box);
    ++m_revision;
    touch(&segment);
    return true;
}

std::span<const Point> Scene::points(Key key) const
{
    const Place *found = place(key);
    if (!found || found->index == isSegment)
        return {};
    return found->segment->pointsOf(found->segment->items[found->index]);
}

QString Scene::text(Key key) const
{
    const Place *found = place(key);
    if (!found || type(key) != Type::Text)
        return {};
    return found->segment->extras->texts[found->segment->items[found->index].extra];
}

// --- extents

Box extentsOf(const Segment &segment, const Item &item)
{
    const auto points = segment.pointsOf(item);
    Box box;
    if (item.type == Type::Arc || item.type == Type::Circle || item.type == Type::Disc)
        if (const auto arc = Arc::through(points[0], points[1], points[2])) {
            Arc whole = *arc;
            if (item.type != Type::Arc)
                whole.sweepRadians = 6.283185307179586;
            return whole.extents();
        }
    if (item.type == Type::Surface) {
        for (const Point &p : segment.extras->nets[item.extra].points)
            if (isPlace(p))
                box.add(p);
        return box;
    }
    for (const Point &p : points)
        box.add(p);
    if (item.type == Type::Grid)
        box.add(points[1] + points[2] - points[0]);
    return box;
}

Kind kindOf(Type type)
{
    switch (type) {
    case Type::Marker:
        return Markers;
    case Type::Text:
        return Texts;
    case Type::Picture:
    case Type::Surface:
    case Type::Polygon:
    case Type::Disc:
        return Faces;
    default:
        return Lines;
    }
}

static Box extentsBelow(const Scene &scene, const Segment &segment, Look look, bool onlyShown, int depth)
{
    Box box;
    if (depth > 64 || (!look.descend(scene, segment) && onlyShown))
        return box;
    for (const Item &item : segment.items) {
        if (item.type == Type::Include) {
            if (const Segment *shown = scene.data(item.extra))
                box.add(extentsBelow(scene, *shown, look, onlyShown, depth + 1));
        } else if (item.type != Type::Gone
            && (!onlyShown || (look.visible & (kindOf(item.type) == Faces ? Faces | Edges : kindOf(item.type))))) {
            box.add(extentsOf(segment, item));
        }
    }
    for (const auto &child : segment.children)
        if (child)
            box.add(extentsBelow(scene, *child, look, onlyShown, depth + 1));
    return box;
}

Box Scene::extents(Key key, bool onlyShown) const
{
    const Place *found = place(key);
    if (!found)
        return {};
    if (found->index != isSegment) {
        const Item &item = found->segment->items[found->index];
        return extentsOf(*found->segment, item);
    }
    // A segment above may hide this one, too.
    std::vector<const Segment *> above;
    for (const Segment *up = found->segment->parent; up; up = up->parent)
        above.push_back(up);
    Look look;
    for (auto it = above.rbegin(); it != above.rend(); ++it)
        if (!look.descend(*this, **it) && onlyShown)
            return {};
    return extentsBelow(*this, *found->segment, look, onlyShown, 0);
}

} // namespace scene
