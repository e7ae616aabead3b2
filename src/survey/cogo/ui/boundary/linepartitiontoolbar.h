#pragma once

#include "survey/cogo/boundary/linepartition.h"
#include "survey/cogo/ui/cogobar.h"

/// Divides a straight or a centre arc of a figure by new points.
class CLinePartitionToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = LinePartitionMode;
    explicit CLinePartitionToolbar(Workbench &bench);

    /// A smooth curve and an arc through a point lead straight back to the line bar.
    void Activate(const MapPick &line);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;

private:
    enum Command { Back = FirstOwnCommand };

    PartitionBy method() const;
    void OnMethodChanged();
    /// Null once the segment is gone, or is of a kind that cannot be divided.
    FigureVertex vertex() const;

    MapPick m_line;
    std::vector<PntXYZ> m_places;
    CComboEx *m_method;
    std::array<TypedField *, 3> m_values; // one for each method
};
