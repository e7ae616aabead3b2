#pragma once

#include "coding/path.h"
#include "exchange/backgrounds/drawncorners.h"
#include "exchange/dxf/drawnpart.h"

#include <functional>
#include <map>

class DXFObjectQM;

/// The lines and points of drawings, or of a design file, for whoever asks at many places. What the surveyor has hidden
/// counts, but not what a drawing hides itself, unless he has it shown.
/// Pieces are points, straights by their two ends, and arcs by three vertices. Without a layer's name, all count.
class DrawnLines {
public:
    /// Reading it takes longer than knowing where it is.
    struct NearLine {
        double distance; ///< to its chord, beside an arc
        std::function<Path()> read;
    };

    /// The layers are borrowed. Of several drawings the last one is the latest.
    explicit DrawnLines(std::vector<DXFObjectQM *> layers) : m_layers(std::move(layers)) { addDrawings(); }
    /// Its points as paths of one vertex. What stands for a layer is the name of a line, without numbers: programs give
    /// them anew for each file.
    explicit DrawnLines(std::vector<Path> ofDesign) : m_ofDesign(std::move(ofDesign)) { addDesign(); }

    /// The length of a metre, where the lines have another unit.
    void setMetre(double metre) { m_metre = metre; }

    const DrawnCorners &corners() const;
    /// Whether a layer has something so near to a piece: to its ends or its middle.
    bool hasBeside(const std::vector<PntXYZ> &piece, double near, const QString &layer) const;
    /// Whether each line of a former drawing, where that has only some, still begins and ends so near to where it did,
    /// and has not moved farther between.
    bool hasLinesOf(const DrawnLines &former, double near, double farthest) const;
    /// Those that pass so near to a place.
    std::vector<NearLine> passing(const PntXYZ &place, double reach, const QString &layer) const;
    /// The piece as it is drawn now, perhaps at another height; empty where it is not. Of several above each other it
    /// has the same level as before, or that which has moved least where there are more or fewer by now.
    std::vector<PntXYZ> present(
        const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level = {}) const;
    DrawnLevel levelOf(const std::vector<PntXYZ> &piece, const QString &layer) const;
    /// What has taken the place of a straight that is gone: see lengthenedOn. A wall that got a gate is in two pieces,
    /// and that counts which is nearer to `place`. Without its layer, what goes on beyond both ends may be an axis.
    std::vector<PntXYZ> lengthened(const std::vector<PntXYZ> &straight, const PntXYZ &place, const QString &layer,
        const DrawnLevel &level = {}) const;
    /// The whole line that has such a piece, in its direction; empty where none has it.
    Path lineWith(const std::vector<PntXYZ> &piece, const QString &layer) const;

private:
    struct Line : DrawnPart { // or the number of a line of the design
        std::size_t layer; // among the layers
    };
    void addDrawings();
    void addDesign();
    void add(const Line &line);
    void sort();
    std::vector<Line> near(const scene::Box &part, const QString &layer) const;
    const DXFObjectQM *drawingOf(const Line &line) const { return m_layers.empty() ? nullptr : m_layers[line.layer]; }
    using Stack = std::vector<std::vector<PntXYZ>>;
    std::vector<Stack> stacksAt(const std::vector<PntXYZ> &piece, const QString &layer) const;
    /// Azimuth to the other line of a pair, such as a wall's or a kerb's front and back; undefined where there is none,
    /// or one on either side. Once both have moved by their distance, the one lies where the other was.
    double twinOf(const std::vector<PntXYZ> &straight, const QString &layer) const;
    /// Whether the other line of its pair lies there by now.
    bool isTwinOf(const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const;
    std::vector<PntXYZ> onwardFrom(const std::vector<PntXYZ> &straight, const QString &layer) const;
    Path pathOf(const Line &line) const;
    Path wholeLine(const Line &line) const; // of which that may be a piece
    bool hasNextOf(const Path &former, const QString &layer, double near, double farthest) const;
    double distanceOf(const Line &line, const PntXYZ &place) const;
    std::vector<PntXYZ> pieceIn(const Line &line, const std::vector<PntXYZ> &piece) const;
    QString layerOf(const Line &line) const;

    double m_metre = 1;
    std::vector<DXFObjectQM *> m_layers;
    std::vector<Path> m_ofDesign;
    std::map<int, std::vector<Line>> m_byWidth; // by the exponent of that; each in the order of their western ends
    mutable std::optional<DrawnCorners> m_corners; // made when they are asked for first
};
