#pragma once

#include "foundation/geometry/cogocalc.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/ui/cogobar.h"

class PathStations;
struct figure_rec;

/// Works against one line: the point at a station and offset, station and offset of a point, and lines beside it.
class COffsetToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = OffsetMode;
    explicit COffsetToolbar(Workbench &bench);

    void Activate(const MapPick &line, const QString &point = {});
    /// The surveyor chooses the line first. With a point the bar tells its station and offset.
    void chooseLine(const std::optional<MapPick> &point = std::nullopt);
    /// It opens with that, whatever it found last.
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
    /// Null unless the line is the whole of one of the project's figures, in its direction.
    const figure_rec *wholeFigure() const;
    /// Nothing once the line or one of its points is gone.
    std::optional<Path> presentLine() const;
    Outcome findPoint(scene::Key sketch, const Path &line);
    Outcome findStation(scene::Key sketch, const Path &line);
    Outcome BuildOffsetFigures(scene::Key sketch, const Path &line);
    void drawOffset(scene::Key sketch, const PntXYZ &foot, const PntXYZ &point);
    /// Draws the line on to a foot beyond it, and returns the words that tell of it.
    QString showBeyond(scene::Key sketch, const PathStations &stations, double station, const PntXYZ &foot);
    /// A line that came with a drawing has the drawing's lengths, so that its stations are the same places for
    /// everybody.
    double scaleOfLine() const { return m_isOfDrawing ? 1 : scale(); }
    double startStation() const { return m_start->value().value_or(0); }
    void StoreOffsetFigures();

    Path m_line;
    int m_figure = 0; // that the line comes from
    bool m_isWhole = false;
    bool m_isOfDrawing = false;

    PntXYZ m_result;
    std::optional<StationOffset> m_found; // of the point
    std::vector<Path> m_copies;

    CComboEx *m_kind;
    PointField *m_point;
    StationField *m_start;
    StationField *m_station;
    DistanceField *m_offset;
    CComboEx *m_side;
};
