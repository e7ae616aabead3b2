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

/// The program's window: the map, and around it the readout, the view buttons, the measuring bar and one tool bar at a
/// time. The bar mode (barmodes.h) decides which of them are shown. Tools derive their bars from ToolBar, which handles
/// the communication with the frame.
///
/// The frame passes what is picked on the map to the tool that asked for it. A pick arrives by value and after the tap
/// has been handled, so its receiver may open dialogs and tools.
class CMainFrame : public QWidget, public CQMBaseMainFrame, public MapPicks {
    Q_OBJECT

public:
    explicit CMainFrame(QWidget *parent = nullptr);
    ~CMainFrame() override;

    /// Takes ownership of `map`, but not of `view`.
    void setMap(MapWidget *map, CQuillmarkView *view);
    // The other widgets around the map. The frame takes ownership of them. Each may be missing.
    void setReadout(QWidget *readout);
    void setViewBar(QWidget *bar);
    void setMeasuringBar(QWidget *bar);
    void addToolbar(int mode, QWidget *bar);
    /// Adds a tool bar that is deleted when the project closes.
    void addProjectToolbar(int mode, QWidget *bar);
    void setSectionView(QWidget *view);
    QWidget *toolbar(int mode) const { return m_toolbars[std::size_t(mode)]; }
    QWidget *readout() const { return m_readout; }
    QWidget *sectionView() const { return m_sectionView; }
    PageStack &pages() { return *m_pages; }

    /// Conditions that the frame cannot find out itself, such as the project and the instrument. Call RecalcBars()
    /// after a change.
    BarSituation &situation() { return m_situation; }
    /// Puts the measuring bar at the right edge, or else at the left.
    void setMeasuringBarRight(bool isRight);

    /// The sources from which any field can fetch its value. A source is offered once its subject has set it.
    struct FieldSources {
        /// Returns the result with its unit; empty if there is none.
        std::function<QString(const QString &text, bool wantsResult)> calculator;
        /// Fetches a distance or direction from the map; `mode` is one of CEditEx::Mode. The value arrives with
        /// CEditEx::ModeReturn(). Returns false without an open project.
        std::function<bool(CEditEx &field, int mode)> map;
        /// Like `map`, but fetches the name of a point from the point list; `name` is the present one.
        std::function<bool(CEditEx &field, const QString &title, const QString &name)> pointList;
        /// Returns the name of a point that the surveyor chooses, or nullopt.
        std::function<std::optional<QString>()> pointDatabase;
    };
    FieldSources fieldSources;

    /// Adds a check for work that is not stored yet. It is called before the project closes or the program ends, and
    /// may ask the surveyor. If it returns false, the project stays open.
    void addCloseCheck(std::function<bool()> mayEnd) { m_closeChecks.push_back(std::move(mayEnd)); }
    bool confirmEndWork() const;

    /// Called for a key that no control has used, with the key code of KeyMap. Returns true if the key has run
    /// something.
    std::function<bool(int key)> shortcut = [](int) { return false; };
    /// Called for Escape while no tool is open. Ends the current measuring method.
    std::function<void()> endMethod = [] {};

    /// Opens a tool over the current one, which comes back when this one is hidden.
    void showTool(int mode);
    /// Opens a tool in place of the current one.
    void switchTool(int mode);
    /// Ends a tool, and those that were opened from it.
    void hideTool(int mode);
    /// Ends every tool and deletes the project's bars.
    void endTools();
    bool isOpen(int mode) const { return m_modes.isOpen(mode); }
    /// Returns whether no tool and no dialog is open.
    bool isIdle() const;
    bool isShown(int mode) const { return m_shown.tool == mode; }

    /// Identifies what was tapped on the map. Returns nullopt if it belongs to another reader. The object is nullptr
    /// for a segment of a figure.
    using PickReader = std::function<std::optional<MapPick>(Object *, scene::Key)>;
    void addPickReader(PickReader reader) { m_readers.push_back(std::move(reader)); }
    /// Returns where the surveyor has tapped. For the pick readers.
    const PntXYZ &tappedPlace() const { return m_tapped; }
    /// Returns whether a tap on open ground opens the map toolbar.
    std::function<bool()> offersPlaces = [] { return false; };
    /// Lets the surveyor pick on the map, with `title` as a hint. Ends when the receiver returns false or the tool
    /// changes.
    void pick(PickMode mode, const QString &title, PickReceiver receiver);
    void endPick();
    bool isPicking() const { return bool(m_receiver); }
    QString pickedPointName() const { return m_pickedPointName; }
    void ClearPickedPointName() { m_pickedPointName.clear(); }

    /// Returns the path of the help page for a bar mode; empty if there is none.
    QString GetToolbarHelpTopic(int mode) const;
    void ShowHelp(int mode);

    // CQMBaseMainFrame
    int GetBarMode() const override { return m_modes.mode(); }
    void SetBarMode(int mode) override { m_modes.set(mode); }
    void UpdateToolbars() override { RecalcBars(); }
    bool PickFromMap(QObject *edit, int kind) override;
    bool ShowPointList(const QString &title, const QString &text, QObject *edit) override;
    std::optional<QString> ChoosePointFromDatabase() override;
    /// Prevents the program from closing until the window is released, because its work is in the middle of a step.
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
    /// Emitted for a tap while no tool has asked for one.
    void tapped(const MapPick &pick);
    /// Emitted when a tool was opened or has ended.
    void toolChanged();
    /// Emitted when the last tool or dialog has ended and no other has followed.
    void becameIdle();
    /// Emitted when the surveyor has opened or created a project, so that subjects can offer the first steps.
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
    void queuePick(Object *object, scene::Key key);
    void queuePick(MapPick pick);
    void deliverPick(const MapPick &pick);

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
    std::vector<int> m_projectToolbars; // modes of the bars that are deleted with the project
    PageStack *m_pages;
    QPointer<QObject> m_blockingWindow;

    std::vector<std::function<bool()>> m_closeChecks;
    std::vector<PickReader> m_readers;
    PickReceiver m_receiver;
    int m_pickNumber = 0; // changes with m_receiver, so that a late pick does not reach the next receiver
    PntXYZ m_tapped;
    QString m_pickedPointName;
};
