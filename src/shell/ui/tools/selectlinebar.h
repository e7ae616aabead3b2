#pragma once

#include "shell/ui/tools/toolbar.h"

/// Lets the surveyor choose a line for another tool: a whole figure, one of its segments, or a straight or an arc
/// between points. The tool gets a copy, so reversing the line here changes nothing in the project.
///     ToolBar::of<CSelectLineToolbar>(bench).start([this](const auto &line) { if (line) use(line->path); });
class CSelectLineToolbar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = SelectLineMode;
    /// Receives the line, whose path is only the chosen part, or nullopt if the surveyor leaves the bar. Called after
    /// the bar has closed.
    using Done = std::function<void(const std::optional<MapPick> &line)>;

    explicit CSelectLineToolbar(Workbench &bench);

    void start(Done done, bool isSegmentOnly = false);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;
    void askMap() override;
    void ended() override;

private:
    enum Mode { WholeFigure = 1, Segment = 2, FromPoints = 3 };
    enum Command { Reverse = FirstOwnCommand };

    void offerModes(bool isSegmentOnly);
    void changeMode();
    void changeKind();
    void take(const MapPick &pick);
    QString chooseFromPoints();
    QString chooseFromMap();
    QString describe(const MapPick &line) const;

    Done m_done;
    bool m_isSegmentOnly = false;
    std::optional<MapPick> m_picked; // the whole line that was tapped
    QString m_road; // name of the road that was tapped instead of a line
    bool m_isReversed = false;
    std::optional<MapPick> m_choice;

    CComboEx *m_mode;
    CComboEx *m_kind;
    PointField *m_start;
    PointField *m_end;
    PointField *m_third;
    CBtn *m_reverse;
};
