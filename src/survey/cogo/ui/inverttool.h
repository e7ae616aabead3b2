#pragma once

#include "survey/cogo/ui/cogobar.h"

/// The point at a measured depth below a stored one, such as the invert of a manhole below its rim.
class CInvertTool : public CogoBar {
public:
    static constexpr BarMode barMode = InvertMode;
    explicit CInvertTool(Workbench &bench);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override { StoreInvert(); }

private:
    void StoreInvert();

    PointField *m_point;
    TypedField *m_depth;
    PntXYZ m_result;
};
