#pragma once

#include "coding/path.h"
#include "datamodel/surfaces.h"
#include "exchange/outcome.h"
#include "kit/scene/scene.h"

struct DxfDrawing;

/// A layer of a DXF drawing on the map. Its items can be turned into points and line work of the project.
class DXFObjectQM : public DXFObject {
public:
    explicit DXFObjectQM(Object *parent) : DXFObject(parent) { }

    void getHUDInfo(QString &info) const override;
    void CacheUnload() override;

    /// Returns a marker as a point that is not stored yet, with the layer's name as its code; nullopt for other items.
    std::optional<Pnt> PointFromMarker(scene::Key item) const;
    /// Returns a point that is not stored yet: the vertex of a polyline or the end of an arc nearest to `near`, or the
    /// centre of a circle. Returns nullopt for other items.
    std::optional<Pnt> pointFromVertex(scene::Key item, const PntXYZ &near) const;
    /// Returns a polyline, an arc or a circle as line work, whose vertices have the layer's name as their code; empty
    /// for other items.
    Path LineworkFromSelection(scene::Key item) const;

    /// Notes that `piece` continues the line of the item `before`. A polyline with arcs is drawn in several pieces.
    void addPiece(scene::Key before, scene::Key piece);
    /// Returns the complete line of the drawing to which the item belongs.
    Path wholeLine(scene::Key item) const;
    /// Returns the index in wholeLine() of the vertex at which the segment nearest to `near` starts. Only the segments
    /// of `item` are compared.
    std::size_t segmentNear(scene::Key item, const PntXYZ &near) const;

private:
    Pnt pointAt(const scene::Point &place) const;
    std::vector<scene::Key> piecesWith(scene::Key item) const;
    Path joined(std::span<const scene::Key> pieces) const;

    std::vector<std::vector<scene::Key>> m_pieces; // the pieces of each line that has more than one
    QHash<scene::Key, std::size_t> m_lines; // index into `m_pieces` for each piece
};

/// The layers of all DXF drawings on the map. Layers of different files may have the same name.
class DXFCollectionQM : public CollectionOf<DXFObjectQM> {
public:
    /// Creates a segment inside that of `document`, which must outlive this object.
    explicit DXFCollectionQM(Object *document);

    /// Reads a file. If it is sound, its layers replace those that were read from the same file before. `factorOf`
    /// returns the factor from the file's numbers to those of the project.
    ExchangeOutcome ImportDxf(
        const QString &path, const PercentCallback &progress = {},
        const std::function<double(const DxfDrawing &)> &factorOf = [](const DxfDrawing &) { return 1; });
    DXFObjectQM *AddLayer(const QString &name, const QString &file);
    std::vector<DXFObjectQM *> layersOf(const QString &file) const;
    void SetTextVisible(const QString &file, bool isOn);
    /// Shows or hides the layer that has this segment.
    void setShown(scene::Key layer, bool isShown);
    void removeFile(const QString &file);

private:
    void draw(const DxfDrawing &drawing, const QString &file);
};
