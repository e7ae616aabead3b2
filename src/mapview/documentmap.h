#pragma once

#include "kit/scene/picking.h"
#include "mapview/maphost.h"

class LabelSpace;
class CgPointQM;
class CgPointsQM;
class LXDocQM;

/// Which texts stand beside points.
struct LabelSettings {
    bool names = true;
    bool codes = false;
    bool elevations = false;
    bool thinOut = true; // they keep far enough apart to leave the drawing in sight
    double size = 16; // pixels of the design
};

/// Answers what the map asks about the project document: the texts beside its points, and the point behind a marker.
class DocumentMapHost : public MapHost {
public:
    /// Borrowed; none while no project is open.
    void setDocument(const LXDocQM *document) { m_document = document; }
    void setLabels(const LabelSettings &labels) { m_labels = labels; }

    std::vector<MapLabel> DrawPointLabels(const scene::View &view, bool all, const QFont &font,
        const QList<QRectF> &keptFree, const QList<QRectF> &writing = {}) override;
    double GetLabelSize() const override { return m_labels.size; }
    Object *FindPointByMarker(Object &points, scene::Key marker) override;

protected:
    /// Station, backsight and the point being staked have the first claim on the room, and keep their texts while a
    /// tool draws its own graphics.
    virtual QStringList GetAlwaysLabelled() const { return {}; }

private:
    LabelSpace coveredAround(const CgPointsQM &set, const scene::View &view, const QPointF &at, const QFont &font,
        const QList<QRectF> &writing) const;
    void labelSet(const CgPointsQM &set, const scene::View &view, const QFont &font, const QList<QRectF> &writing,
        LabelSpace &room, std::vector<MapLabel> &labels) const;
    /// The texts begin `aside` pixels from the point, on the side where they lie over nothing of what is `covered`.
    void labelPoint(const CgPointsQM &set, const CgPointQM &point, const QPointF &at, double aside, LabelSpace &room,
        std::vector<MapLabel> &labels, const LabelSpace &covered) const;
    std::vector<MapLabel> textsOf(const CgPointsQM &set, const CgPointQM &point, const QPointF &at, double aside) const;

    const LXDocQM *m_document = nullptr;
    LabelSettings m_labels;
};
