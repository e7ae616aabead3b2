#pragma once

#include "survey/cogo/ui/cogobar.h"

/// Stores points by their distance along the line between two points and their offset from it.
class CBaselineToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = BaselineMode;
    explicit CBaselineToolbar(Workbench &bench);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override { StorePoint(); }

private:
    enum Side { Left, Right };
    /// Returns the offset, positive to the right.
    double signedOffset() const;
    void StorePoint();

    PointField *m_start, *m_end;
    TypedField *m_station, *m_offset;
    CComboEx *m_side;
    PntXYZ m_result;
};

/// Stores a point at a measured depth below a stored one, such as the invert of a manhole below its rim.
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
