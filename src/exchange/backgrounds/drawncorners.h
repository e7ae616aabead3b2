#pragma once

#include "job/notes/designnote.h"

#include <QStringList>

#include <span>

/// Where drawings and the design have points and the corners of lines.
class DrawnCorners {
public:
    struct Corner {
        PntXYZ place;
        bool isOnStraight = false;
        int layer = 0; ///< given here
        int part = 0; ///< likewise: of two drawings with such a layer each has its own
        DrawnForm form = {DrawnForm::LineCorner};
    };
    struct Layer {
        QString name;
        std::vector<Corner> corners;
    };
    /// `metre`: its length, where the corners have another unit.
    explicit DrawnCorners(const std::vector<Layer> &layers, double metre = 1);
    /// The one that lies there in the plan. Of several above each other it has the same level as before, or is nearest
    /// in height where there are more or fewer by now, but not on another floor. A centre has to be one still, and so
    /// on. Without a name, those of all layers count.
    std::optional<DrawnCorner> at(const PntXYZ &place, const QString &layer = {}, const DrawnLevel &level = {}) const;
    /// The one that the office has given as this point, maybe with fewer decimals. Of several layers that have one
    /// there the point's code names its own.
    std::optional<DrawnCorner> givenAs(
        const PntXYZ &point, const QString &code = {}, const DrawnLevel &level = {}) const;
    std::optional<DrawnCorner> nearest(const PntXYZ &place, double reach, const QString &layer = {}) const;
    /// Of some hundred that are spread over all, how many the others have within reach: 0 to 1.
    double shareNear(const DrawnCorners &others, double reach) const;
    DrawingSize size() const;
    std::size_t count() const { return m_corners.size(); }
    /// How many lie on the layers of another version, if it has each of these about as large, and not farther from
    /// where that was; else none. A handful of lines may all have moved.
    std::size_t countOnLayersOf(const DrawnCorners &other, double little, double farthest) const;

private:
    std::vector<DrawingSize> layerSizes() const;
    int numberOf(const QString &layer) const;
    std::span<const Corner> between(double west, double east) const;
    std::vector<const Corner *> stackWith(const Corner &corner) const;
    const Corner *findNear(const PntXYZ &place, double reach, const QString &layer = {}) const;

    double m_metre;
    std::vector<Corner> m_corners; // by their eastings
    QStringList m_layers;
};
