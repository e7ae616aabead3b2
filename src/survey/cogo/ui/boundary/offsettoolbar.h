#pragma once

#include "foundation/geometry/cogocalc.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/ui/cogobar.h"

class PathStations;
struct figure_rec;

/// Works with stations and offsets along one line: finds the point at a station and offset, the station and offset of a
/// point, and lines parallel to the line.
class COffsetToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = OffsetMode;
    explicit COffsetToolbar(Workbench &bench);

    void Activate(const MapPick &line, const QString &point = {});
    /// Lets the surveyor choose a line, and opens the bar for it. With a point, the bar shows the station and offset of
    /// that point.
    void chooseLine(const std::optional<MapPick> &point = std::nullopt);
    /// Selects parallel lines for the next opening, whatever was selected last.
    void selectParallelLines();

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;

private:
    enum Kind { PointAtStation, StationOfPoint, OffsetFigures };
    enum WhichSide { Left, Right, Both };
    enum Command { Reverse = FirstOwnCommand, OtherLine };

    Kind kind() const;
    void OnKindChanged();
    void OnReverseFigure();
    /// Returns the project's figure if the line is the whole of it, in the same direction; otherwise returns nullptr.
    const figure_rec *wholeFigure() const;
    /// Returns the line with current coordinates, or nullopt if the line or one of its points no longer exists.
    std::optional<Path> presentLine() const;
    Outcome findPoint(scene::Key sketch, const Path &line);
    Outcome findStation(scene::Key sketch, const Path &line);
    Outcome BuildOffsetFigures(scene::Key sketch, const Path &line);
    void drawOffset(scene::Key sketch, const PntXYZ &foot, const PntXYZ &point);
    /// If `foot` lies beyond an end of the line, draws the line up to it and returns the words that say how far.
    /// Otherwise returns an empty text.
    QString showBeyond(scene::Key sketch, const PathStations &stations, double station, const PntXYZ &foot);
    /// Returns the scale factor for lengths along the line. A line of a drawing or design keeps its own lengths, so
    /// that its stations are the same places for everyone.
    double scaleOfLine() const { return m_isOfDrawing ? 1 : scale(); }
    double startStation() const { return m_start->value().value_or(0); }
    void StoreOffsetFigures();

    Path m_line;
    int m_figure = 0; // id of the figure from which the line was taken, or 0
    bool m_isWhole = false;
    bool m_isOfDrawing = false;

    PntXYZ m_result;
    std::optional<StationOffset> m_found; // station and offset of the chosen point
    std::vector<Path> m_copies;

    CComboEx *m_kind;
    PointField *m_point;
    StationField *m_start;
    StationField *m_station;
    DistanceField *m_offset;
    CComboEx *m_side;
};
