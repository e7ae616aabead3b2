#pragma once

#include "foundation/baseapp.h"
#include "mapview/maphost.h"
#include "shell/barmodes.h"
#include "shell/mappick.h"

#include <QPointer>
#include <QWidget>

#include <array>

class CEditEx;
class CQuillmarkView;
class MapWidget;
class PageStack;

/// The program's window: the map, and around it the read-out, the view buttons, the measuring bar and one tool bar at a
/// time. Which of them are shown follows from the bar mode (barmodes.h). It hands what is picked on the map to the tool
/// that asked for it.
/// Tools derive their bars from ToolBar, which does the talking to the frame.
///
/// A pick arrives by value and after the tap has been dealt with, so whoever gets it may open dialogs and tools.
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
    /// For a bar that dies with the open project.
    void addProjectToolbar(int mode, QWidget *bar);
    void setSectionView(QWidget *view);
    QWidget *toolbar(int mode) const { return m_toolbars[std::size_t(mode)]; }
    QWidget *readout() const { return m_readout; }
    QWidget *sectionView() const { return m_sectionView; }
    PageStack &pages() { return *m_pages; }

    /// What the frame cannot know: project, instrument, what is wanted. Set it, then RecalcBars.
    BarSituation &situation() { return m_situation; }
    /// The measuring bar stands at the right edge, else at the left.
    void setMeasuringBarRight(bool isRight);

    /// The ways in which any field can fetch its value. A way is offered once its subject has set it.
    struct FieldSources {
        /// The result with its unit; empty when there is none.
        std::function<QString(const QString &text, bool wantsResult)> calculator;
        // These answer to CEditEx::ModeReturn; false without an open project.
        /// A distance or direction; the mode is one of CEditEx::Mode.
        std::function<bool(CEditEx &field, int mode)> map;
        std::function<bool(CEditEx &field, const QString &title, const QString &name)> pointList;
        /// The name of a point.
        std::function<std::optional<QString>()> pointDatabase;
    };
    FieldSources fieldSources;

    /// Asked before the project is closed or the program ends, for what is under way and not stored. It may ask the
    /// surveyor; with false he stays.
    void addCloseCheck(std::function<bool()> mayEnd) { m_closeChecks.push_back(std::move(mayEnd)); }
    bool confirmEndWork() const;

    /// Sees the keys that no control used; true when one ran something. The code is that of KeyMap.
    std::function<bool(int key)> shortcut = [](int) { return false; };
    /// Escape while no tool is open: ends the method that is under way.
    std::function<void()> endMethod = [] {};

    /// Over the present tool, which comes back when this one is hidden.
    void showTool(int mode);
    /// In place of the present tool.
    void switchTool(int mode);
    /// Tools that were opened from it end with it.
    void hideTool(int mode);
    /// Ends every tool and deletes the project's bars.
    void endTools();
    bool isOpen(int mode) const { return m_modes.isOpen(mode); }
    /// No tool and no dialog is open.
    bool isIdle() const;
    bool isShown(int mode) const { return m_shown.tool == mode; }

    // Picking on the map
    /// Says what a drawn thing is, or nothing when it is not its own. The object is null for a piece of a figure.
    using PickReader = std::function<std::optional<MapPick>(Object *, scene::Key)>;
    void addPickReader(PickReader reader) { m_readers.push_back(std::move(reader)); }
    /// For the readers: where the finger was.
    const PntXYZ &tappedPlace() const { return m_tapped; }
    /// Whether a tap on open ground means something.
    std::function<bool()> offersPlaces = [] { return false; };
    /// Until the receiver has enough, or the tool changes.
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
    bool PickFromMap(QObject *edit, int kind) override;
    bool ShowPointList(const QString &title, const QString &text, QObject *edit) override;
    std::optional<QString> ChoosePointFromDatabase() override;
    /// While there is one, the program cannot be closed: its work goes on in the middle of a step.
    void SetBlockingWindow(QObject *window) override;
    void ReleaseBlockingWindow(QObject *window) override;
    void RecalcBars();

    // MapPicks
    void MapTapped(const PntXYZ &place) override { m_tapped = {place.x, place.y, undefined}; }
    void NotifyPointPicked(Object *object, scene::Key key) override;
    void FigurePicked(scene::Key key, bool isForTool) override;
    void BackgroundLinePicked(Object &object, scene::Key key, bool isForTool) override;
    void SelectPoint(Object &object, scene::Key key) override;
    void AlignmentPicked(Object &object) override;
    void ShowParcelTool(Object &object) override;
    bool ShowsTappedPoints() const override { return GetBarMode() == PointToolMode; }
    bool OffersMapToolbar() const override { return (m_modes.isIdle() || IsMapToolbarOpen()) && offersPlaces(); }
    bool IsMapToolbarOpen() const override { return GetBarMode() == MapToolbarMode; }
    void ShowMapToolbar(const PntXYZ &place) override;
    void CancelPick() override;
    void NothingPicked() override;

signals:
    /// A tap while no tool asked for one.
    void tapped(const MapPick &pick);
    /// A tool was opened or has ended.
    void toolChanged();
    /// The last tool or dialog has ended, and no other has followed.
    void becameIdle();
    /// The surveyor has opened or created a project; subjects make their first offers.
    void projectOpened(bool isNewProject);
    void closing();

protected:
    void resizeEvent(QResizeEvent *event) override;
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void adopt(QPointer<QWidget> &place, QWidget *bar);
    void arrange();
    int arrangeTool(const QRect &room);
    void changeTool();
    void escape();
    bool moveMap(int key);
    void watchForIdle();
    void post(Object *object, scene::Key key);
    void post(MapPick pick);
    void hand(const MapPick &pick);

    BarModes m_modes;
    BarSituation m_situation;
    ShownBars m_shown;
    bool m_isMeasuringBarRight = true;

    QPointer<MapWidget> m_map;
    CQuillmarkView *m_view = nullptr;
    QPointer<QWidget> m_readout;
    QPointer<QWidget> m_sectionView;
    QPointer<QWidget> m_viewBar;
    QPointer<QWidget> m_measuringBar;
    std::array<QPointer<QWidget>, barModeCount> m_toolbars;
    std::vector<int> m_projectToolbars; // by their modes
    PageStack *m_pages;
    QPointer<QObject> m_blockingWindow;

    std::vector<std::function<bool()>> m_closeChecks;
    std::vector<PickReader> m_readers;
    PickReceiver m_receiver;
    int m_pickNumber = 0; // changes with the receiver
    PntXYZ m_tapped;
    QString m_pickedPointName;
};
