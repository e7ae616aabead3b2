#pragma once

#include "foundation/baseapp.h"
#include "mapview/maphost.h"
#include "shell/barmodes.h"
#include "shell/ui/mappick.h"

#include <QPointer>
#include <QWidget>

#include <array>

class CQuillmarkView;
class MapWidget;
class PageStack;

/// The program's window: the map, and around it the read-out, the view buttons, the measuring bar and one tool bar at a
/// time. Which of them are shown follows from the bar mode (barmodes.h). It hands what is picked on the map to the tool
/// that asked for it.
///
///     frame.addToolbar(InverseMode, new CInverseToolbar(...));
///     frame.showTool(InverseMode);
///     frame.pick(PickMode::Points, title, [this](const MapPick &pick) { take(pick.pointName); return false; });
class CMainFrame : public QWidget, public CQMBaseMainFrame, public MapPicks {
    Q_OBJECT

public:
    explicit CMainFrame(QWidget *parent = nullptr);
    ~CMainFrame() override;

    /// The map's widget; the frame takes it over.
    void setMap(MapWidget *map, CQuillmarkView *view);
    // The other pieces; the frame takes them over. Each may be missing.
    void setReadout(QWidget *readout);
    void setViewBar(QWidget *bar);
    void setMeasuringBar(QWidget *bar);
    void addToolbar(int mode, QWidget *bar);
    QWidget *toolbar(int mode) const { return m_toolbars[std::size_t(mode)]; }
    QWidget *readout() const { return m_readout; }
    QWidget *measuringBar() const { return m_measuringBar; }
    PageStack &pages() { return *m_pages; }

    /// What the frame cannot know: project, instrument, what is wanted. Set it, then RecalcBars.
    BarSituation &situation() { return m_situation; }
    /// The measuring bar stands at the right edge, else at the left.
    void setMeasuringBarRight(bool isRight);

    /// Sees the keys that no control used; true when one ran something. The code is that of KeyMap.
    std::function<bool(int key)> shortcut = [](int) { return false; };

    void showTool(int mode);
    void hideTool(int mode);
    bool isShown(int mode) const { return m_shown.tool == mode; }

    // Picking on the map
    void pick(PickMode mode, const QString &title, PickReceiver receiver);
    void endPick();
    bool isPicking() const { return bool(m_receiver); }
    QString pickedPointName() const { return m_pickedPointName; }
    void ClearPickedPointName() { m_pickedPointName.clear(); }

    /// The help page of a bar mode; empty when there is none.
    QString GetToolbarHelpTopic(int mode) const;
    void ShowHelp(int mode);

    // CQMBaseMainFrame
    int GetBarMode() const override { return m_modes.mode(); }
    void SetBarMode(int mode) override { m_modes.set(mode); }
    void UpdateToolbars() override { RecalcBars(); }
    void RecalcBars();

    // MapPicks
    void NotifyPointPicked(Object *object, scene::Key key) override;
    void FigurePicked(scene::Key key, bool isForTool) override;
    void BackgroundLinePicked(Object &object, scene::Key key, bool isForTool) override;
    void SelectPoint(Object &object) override;
    void AlignmentPicked(Object &object) override;
    void CancelPick() override;

signals:
    /// A tap on a survey point while no tool asked for one.
    void pointSelected(const QString &name);
    void figureSelected(scene::Key key);
    void alignmentSelected(Object *alignment);
    /// A tool that was opened from the main menu has ended: command 2589 of its bar.
    void toolEnded(int mode);
    void closing();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void adopt(QPointer<QWidget> &place, QWidget *bar);
    void arrange();
    int arrangeTool(const QRect &room);
    void hand(const MapPick &pick);

    BarModes m_modes;
    BarSituation m_situation;
    ShownBars m_shown;
    bool m_isMeasuringBarRight = true;

    QPointer<MapWidget> m_map;
    CQuillmarkView *m_view = nullptr;
    QPointer<QWidget> m_readout;
    QPointer<QWidget> m_viewBar;
    QPointer<QWidget> m_measuringBar;
    std::array<QPointer<QWidget>, barModeCount> m_toolbars;
    PageStack *m_pages;

    PickReceiver m_receiver;
    QString m_pickedPointName;
};
