#pragma once

#include "survey/cogo/constructions.h"
#include "survey/cogo/ui/cogobar.h"

/// Computes the intersection of two lines, each of which runs at an offset from a known point.
class COffsetX : public CogoBar {
public:
    static constexpr BarMode barMode = OffsetByMeasureMode;
    explicit COffsetX(Workbench &bench);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;

private:
    struct Fields {
        PointField *point;
        TypedField *direction;
        TypedField *offset;
        OffsetLine line() const;
    };
    Fields addLine(int number);
    void DrawOffsetLine(scene::Key sketch, const OffsetLine &line);

    Fields m_first, m_second;
    std::optional<PntXYZ> m_result;
};
