#pragma once

#include "coding/path.h"
#include "datamodel/surfaces.h"
#include "exchange/outcome.h"
#include "kit/scene/scene.h"

struct DxfDrawing;

/// One layer of a DXF drawing on the map. What is picked on it becomes survey data here.
class DXFObjectQM : public DXFObject {
public:
    explicit DXFObjectQM(Object *parent) : DXFObject(parent) { }

    void getHUDInfo(QString &info) const override;
    void CacheUnload() override;

    /// A point that is not stored yet, with the code that the layer is named after; nothing unless the item is a
    /// marker.
    std::optional<Pnt> PointFromMarker(scene::Key item) const;
    /// A point that is not stored yet, at the vertex of a polyline, or the end of an arc, that is nearest to a place;
    /// at the centre of a circle.
    std::optional<Pnt> pointFromVertex(scene::Key item, const PntXYZ &near) const;
    /// A polyline, an arc or a circle, its vertices with the layer's name as their code; empty for other items.
    Path LineworkFromSelection(scene::Key item) const;

    /// A polyline with arcs is drawn in pieces. This one goes on where that one ends.
    void addPiece(scene::Key before, scene::Key piece);
    /// The line of the drawing to which the item belongs.
    Path wholeLine(scene::Key item) const;
    /// The vertex of the whole line at which the segment of the item starts that is nearest to a place.
    std::size_t segmentNear(scene::Key item, const PntXYZ &near) const;

private:
    Pnt pointAt(const scene::Point &place) const;
    std::vector<scene::Key> piecesWith(scene::Key item) const;
    Path joined(std::span<const scene::Key> pieces) const;

    std::vector<std::vector<scene::Key>> m_pieces; // of each line that has several
    QHash<scene::Key, std::size_t> m_lines; // their numbers by their pieces
};

/// The layers of all DXF drawings under the map. Two files may each have a layer of one name.
class DXFCollectionQM : public CollectionOf<DXFObjectQM> {
public:
    /// Its segment lies in that of the document, which outlives it.
    explicit DXFCollectionQM(Object *document);

    /// Reads a file aside. When all of it is sound, its layers take the place of those that it had before. `factorOf`
    /// then gives the factor from the file's numbers to those of the project.
    ExchangeOutcome ImportDxf(
        const QString &path, const ExchangeProgress &progress = {},
        const std::function<double(const DxfDrawing &)> &factorOf = [](const DxfDrawing &) { return 1; });
    DXFObjectQM *AddLayer(const QString &name, const QString &file);
    std::vector<DXFObjectQM *> layersOf(const QString &file) const;
    void SetTextVisible(const QString &file, bool isOn);
    /// The layer is named by its segment.
    void setShown(scene::Key layer, bool isShown);
    void removeFile(const QString &file);

private:
    void draw(const DxfDrawing &drawing, const QString &file);
};
