#pragma once

#include "kit/scene/picking.h"
#include "mapview/maphost.h"

class LabelSpace;
class CgPointQM;
class CgPointsQM;
class LXDocQM;

/// Settings for the texts beside points.
struct LabelSettings {
    bool names = true;
    bool codes = false;
    bool elevations = false;
    bool thinOut = true; // keeps larger gaps between the texts of crowded points, so that the drawing stays visible
    double size = 16; // text height in pixels, before MapTheme::scale
};

/// Provides the map with the texts beside the project's points, and finds the point of a marker.
class DocumentMapHost : public MapHost {
public:
    /// Borrows `document`; nullptr while no project is open.
    void setDocument(const LXDocQM *document) { m_document = document; }
    void setLabels(const LabelSettings &labels) { m_labels = labels; }

    std::vector<MapLabel> DrawPointLabels(const scene::View &view, bool all, const QFont &font,
        const QList<QRectF> &keptFree, const QList<QRectF> &writing = {}) override;
    double GetLabelSize() const override { return m_labels.size; }
    Object *FindPointByMarker(Object &points, scene::Key marker) override;

protected:
    /// Returns the names of the points that get their texts first, and keep them while a tool draws its own graphics:
    /// station, backsight and the point being staked out.
    virtual QStringList GetAlwaysLabelled() const { return {}; }

private:
    LabelSpace coveredAround(const CgPointsQM &set, const scene::View &view, const QPointF &at, const QFont &font,
        const QList<QRectF> &writing) const;
    void labelSet(const CgPointsQM &set, const scene::View &view, const QFont &font, const QList<QRectF> &writing,
        LabelSpace &room, std::vector<MapLabel> &labels) const;
    /// Places the texts of a point `aside` pixels from it, on a side where they cover nothing in `covered`. Leaves out
    /// texts that have no room.
    void labelPoint(const CgPointsQM &set, const CgPointQM &point, const QPointF &at, double aside, LabelSpace &room,
        std::vector<MapLabel> &labels, const LabelSpace &covered) const;
    std::vector<MapLabel> textsOf(const CgPointsQM &set, const CgPointQM &point, const QPointF &at, double aside) const;

    const LXDocQM *m_document = nullptr;
    LabelSettings m_labels;
};
