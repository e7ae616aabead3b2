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
