#pragma once

#include "exchange/backgrounds/drawnlines.h"

#include <functional>
#include <memory>

/// What drawings, shown or not, and the design file have by now. Pieces are as in DrawnLines.
///
/// What was taken from there is known by its layer, or by the name of a design's line, and sought in that alone as long
/// as it still has something beside the place: others may run where it ran, such as a boundary, or what designers keep
/// of their former version. Without a layer, as in older records, any line counts.
class DrawnDesign {
public:
    /// Read when it is asked for first, and kept.
    using DesignFile = std::function<const DrawnLines &()>;

    /// `beside`: how near to a place that is.
    DrawnDesign(std::shared_ptr<const DrawnLines> drawings, double beside, DesignFile file = {})
        : m_drawings(std::move(drawings)),
          m_beside(beside),
          m_file(std::move(file))
    {
    }
    /// The same drawings with a design file.
    DrawnDesign with(DesignFile file) const { return {m_drawings, m_beside, std::move(file)}; }

    /// See DrawnCorners.
    std::optional<DrawnCorner> givenAs(
        const PntXYZ &point, const QString &layer = {}, const DrawnLevel &level = {}) const;
    std::optional<DrawnCorner> cornerNear(const PntXYZ &place, double reach, const QString &layer = {}) const;
    /// Whether a layer still has something beside a place.
    bool hasBeside(const std::vector<PntXYZ> &place, const QString &layer) const;
    /// A corner as it is drawn now, perhaps at another height. Where its line did not bend, that may have others by
    /// now.
    std::optional<DrawnCorner> present(const DrawnCorner &before) const;
    /// See DrawnLines.
    std::vector<PntXYZ> present(
        const std::vector<PntXYZ> &piece, const QString &layer = {}, const DrawnLevel &level = {}) const;
    DrawnLevel levelOf(const std::vector<PntXYZ> &piece, const QString &layer) const;
    /// See DrawnLines.
    std::vector<PntXYZ> lengthened(const std::vector<PntXYZ> &straight, const PntXYZ &place, const QString &layer = {},
        const DrawnLevel &level = {}) const;
    /// The whole line that has such a piece, in its direction; empty where none has it.
    Path lineWith(const std::vector<PntXYZ> &piece, const QString &layer = {}) const;
    /// Those that pass so near to a place, the nearest first.
    std::vector<DrawnLines::NearLine> linesNear(const PntXYZ &place, double reach, const QString &layer = {}) const;

private:
    const DrawnLines &ofFile() const;
    /// In which layer to look; empty for all.
    QString layerFor(const std::vector<PntXYZ> &place, const QString &layer) const
    {
        return hasBeside(place, layer) ? layer : QString();
    }

    std::shared_ptr<const DrawnLines> m_drawings;
    double m_beside;
    DesignFile m_file;
};
