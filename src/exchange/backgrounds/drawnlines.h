#pragma once

#include "coding/path.h"
#include "kit/scene/scene.h"

#include <map>

class DXFObjectQM;

/// All lines of the drawings, shown or not, and of the design, for whoever asks at many places.
class DrawnLines {
public:
    /// The layers are borrowed.
    DrawnLines(const std::vector<DXFObjectQM *> &layers, std::vector<Path> ofDesign);
    /// What reaches into a part of the map.
    std::vector<Path> in(const scene::Box &part) const;

private:
    struct Line {
        scene::Box reach;
        const DXFObjectQM *layer; ///< none for a line of the design
        scene::Key item; ///< of the layer, or the line's number
    };
    void add(const Line &line);

    std::vector<Path> m_ofDesign;
    std::map<int, std::vector<Line>> m_byWidth; // by the exponent of that; each in the order of their western ends
};
