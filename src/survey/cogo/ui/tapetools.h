#pragma once

#include "survey/cogo/ui/cogobar.h"

/// Points by their distance along a line between two points, and beside it.
class CBaselineToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = BaselineMode;
    explicit CBaselineToolbar(Workbench &bench);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override { StorePoint(); }

private:
    enum Side { Left, Right };
    /// To the right.
    double signedOffset() const;
    void StorePoint();

    PointField *m_start, *m_end;
    TypedField *m_station, *m_offset;
    CComboEx *m_side;
    PntXYZ m_result;
};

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
