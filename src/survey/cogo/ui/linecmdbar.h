#pragma once

#include "coding/figures.h"
#include "survey/cogo/ui/cogobar.h"

/// The commands for a tapped segment and its line, which belongs to the project, a design or a drawing.
class CLineCmdBar : public CogoBar {
public:
    static constexpr BarMode barMode = LineCommandMode;
    explicit CLineCmdBar(Workbench &bench);

    /// Opens the bar for a picked segment. Does nothing if no segment starts at the picked vertex.
    void SetSegment(const MapPick &pick);

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void askMap() override { setTitle(title()); } // the next tap opens its own bar

private:
    enum Command {
        Continue = FirstOwnCommand,
        End,
        Close,
        Reverse,
        Spline,
        Draw,
        DeleteSegment,
        DeleteFigure,
        EditPoints,
        Choose,
        StorePoints,
        Partition,
        Offset,
        Stake,
        Info
    };

    CFigures &figures() const;
    /// Returns the vertex where the segment starts. Returns none for a line of a design or drawing, and if the segment
    /// no longer exists.
    FigureVertex vertex() const;
    std::optional<MapPick> shown() const;
    QString title() const;
    void showButtons(const std::optional<MapPick> &pick);
    void showInfo(const MapPick &pick);
    void runOnLine(int command, const MapPick &pick);
    void runOnFigure(int command, FigureVertex start);
    bool ask(int title, int question, int action);
    void stopLengthening(const figure_rec &figure);
    void closeFigure(const figure_rec &figure);
    void chooseFigure();

    std::map<Command, CBtn *> m_buttons;
    VertexId m_vertex = 0;
    std::optional<MapPick> m_externalPick;
};
