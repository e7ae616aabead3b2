#pragma once

#include "survey/cogo/boundary/linepartition.h"
#include "survey/cogo/ui/cogobar.h"

/// Divides a segment of a figure by new points. The segment is straight or an arc with a centre.
class CLinePartitionToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = LinePartitionMode;
    explicit CLinePartitionToolbar(Workbench &bench);

    /// Opens the bar for a line. If its segment cannot be divided, as with smooth curves and arcs through a point,
    /// opens the line bar again.
    void Activate(const MapPick &line);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;

private:
    enum Command { Back = FirstOwnCommand };

    PartitionBy method() const;
    void OnMethodChanged();
    /// Returns the vertex where the segment starts. Returns none if the segment no longer exists or cannot be divided.
    FigureVertex vertex() const;

    MapPick m_line;
    std::vector<PntXYZ> m_places;
    CComboEx *m_method;
    std::array<TypedField *, 3> m_values; // indexed by PartitionBy
};
