#pragma once

#include "survey/cogo/boundary/pattern.h"
#include "survey/cogo/ui/cogobar.h"

/// Lays a point pattern out around a base point, and stores its points.
class CPatternToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = PatternMode;
    explicit CPatternToolbar(Workbench &bench);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;

private:
    enum Command { Open = FirstOwnCommand, Edit };

    QString m_path;
    Pattern m_pattern;
    PointField *m_base;
    DirectionField *m_direction;
};
