#pragma once

#include "kit/scene/picking.h"
#include "mapview/maphost.h"

class CgPoint;
class CgPointQM;
class CgPointsQM;
class LXDocQM;

/// Which texts stand beside points.
struct LabelSettings {
    bool names = true;
    bool codes = false;
    bool elevations = false;
    bool thinOut = true; // none at all when they would cover the map
    double size = 16; // pixels of the design
};

/// Answers what the map asks about the project document: the texts beside its points, and the point behind a marker.
class DocumentMapHost : public MapHost {
public:
    /// Borrowed; none while no project is open.
    void setDocument(const LXDocQM *document) { m_document = document; }
    void setLabels(const LabelSettings &labels) { m_labels = labels; }

    std::vector<MapLabel> DrawPointLabels(const scene::View &view, bool all) override;
    double GetLabelSize() const override { return m_labels.size; }
    Object *FindPointByMarker(Object &points, scene::Key marker) override;

protected:
    /// Station, backsight and the point being staked keep their texts while a tool draws its own graphics.
    virtual bool IsAlwaysLabelled(const CgPoint &) const { return false; }

private:
    static std::vector<const CgPointQM *> pointsOf(const CgPointsQM &set, const std::vector<scene::Hit> &markers);
    bool isLabelled(const CgPointsQM &set, const CgPointQM &point, bool all) const;
    void addLabels(
        const CgPointsQM &set, const CgPointQM &point, const scene::View &view, std::vector<MapLabel> &labels) const;

    const LXDocQM *m_document = nullptr;
    LabelSettings m_labels;
};
