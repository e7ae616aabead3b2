#pragma once

#include "shell/mappick.h"
#include "survey/cogo/ui/cogobar.h"

/// The commands for one point. A tap on another point shows that one instead.
class CPointTool : public CogoBar {
public:
    static constexpr BarMode barMode = PointToolMode;
    explicit CPointTool(Workbench &bench);

    void ShowPoint(const MapPick &pick);

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void askMap() override { setTitle(title()); } // the next tap opens its own bar
    void ended() override { m_bench.frame.ClearPickedPointName(); }

private:
    enum Command {
        Previous = FirstOwnCommand,
        Next,
        FromList,
        Zoom,
        StoreForeign,
        Edit,
        Delete,
        NewPoint,
        Inverse,
        Draw,
        Offset,
        Stake,
        Seed
    };

    /// Returns the shown point, or nullopt if no point has the entered name.
    std::optional<MapPick> shown() const;
    QString title() const;
    void showButtons(bool hasPoint);
    void showName(const std::optional<QString> &name);
    void runWith(int command, const MapPick &pick);
    void step(Pnt point, bool isForward);
    void zoom();
    void storeExternalPoint(const MapPick &pick);
    void deletePoint(const Pnt &point);

    PointField *m_name;
    std::map<Command, CBtn *> m_buttons;
    std::optional<MapPick> m_externalPick; // set for a point of a design or drawing
};
