#pragma once

#include "coding/figures.h"
#include "survey/cogo/ui/cogobar.h"

/// Everything that can be done with a tapped segment and its line: a figure, or a line of a drawing.
class CLineCmdBar : public CogoBar {
public:
    static constexpr BarMode barMode = LineCommandMode;
    explicit CLineCmdBar(Workbench &bench);

    /// Passes over a pick at which no segment starts.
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
    /// Null for a line of a drawing, and once the segment is gone.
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
    std::optional<MapPick> m_foreign;
};
