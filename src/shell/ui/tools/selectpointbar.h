#pragma once

#include "shell/ui/tools/toolbar.h"

class SwitchBtn;

/// Chooses one point of the project for another tool: by its name, on the map, from the list, or by storing a new one.
///     ToolBar::of<CSelectPointToolbar>(bench).start(title, {}, [this](const auto &name) { if (name) use(*name); });
class CSelectPointToolbar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = SelectPointMode;
    /// The point's name, or nothing when the surveyor leaves. Called when the bar has gone.
    using Done = std::function<void(const std::optional<QString> &name)>;

    explicit CSelectPointToolbar(Workbench &bench);

    /// Without `storesForeignPoints` a point of a design or drawing counts by its name alone.
    void start(const QString &title, const QString &name, Done done, PickMode mode = PickMode::Points,
        bool storesForeignPoints = true);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;
    void askMap() override;
    void ended() override;

private:
    enum Command { FromList = FirstOwnCommand, NewPoint };
    void take(const std::optional<QString> &name);

    QString m_title;
    Done m_done;
    PickMode m_pickMode = PickMode::Points;
    bool m_storesForeignPoints = true;
    int m_colourMode = 1;
    PointField *m_name;
    SwitchBtn *m_atOnce;
};
