#pragma once

#include "shell/ui/tools/toolbar.h"

class CBtn;
class SwitchBtn;

/// Lets the surveyor choose a point of the project for another tool: by its name, on the map, from the list, or by
/// storing a new one. Several points can be chosen with one tap each.
///     ToolBar::of<CSelectPointToolbar>(bench).start(title, {}, [this](const auto &name) { if (name) use(*name); });
class CSelectPointToolbar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = SelectPointMode;
    /// Receives the name of the point, or nullopt if the surveyor leaves the bar. Called after the bar has closed.
    using Done = std::function<void(const std::optional<QString> &name)>;

    explicit CSelectPointToolbar(Workbench &bench);

    void start(const QString &title, const QString &name, Done done);

    /// Receives the names in the order of the taps, or none if the surveyor leaves the bar. A second tap removes a
    /// point from the choice. Points of a design and corners of a drawing are stored in the project only when the
    /// surveyor accepts the choice.
    using SeveralDone = std::function<void(const QStringList &names)>;
    void startSeveral(const QString &title, SeveralDone done);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;
    void askMap() override;
    void ended() override;

private:
    enum Command { FromList = FirstOwnCommand, NewPoint };
    void begin(const QString &title);
    void take(const std::optional<QString> &name);
    void toggleChoice(const Pnt &point);
    [[nodiscard]] std::optional<Failure> storeTaken();

    QString m_title;
    Done m_done;
    SeveralDone m_severalDone;
    std::vector<Pnt> m_taken; // the chosen points, if several can be chosen; those without an id are not stored yet
    int m_colourMode = 1;
    PointField *m_name;
    SwitchBtn *m_atOnce;
    CBtn *m_take;
};
