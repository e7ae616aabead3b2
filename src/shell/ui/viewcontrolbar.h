#pragma once

#include <QList>
#include <QWidget>

class CBtn;
class CQuillmarkView;

/// The map's own buttons: fit, zoom, window, move, previous view; on a second page colours and whatever else the
/// program offers for the map. It lies above the map on a high screen and stands beside it on a wide one.
class CViewControlDlg : public QWidget {
    Q_OBJECT

public:
    enum Command {
        PageSwitch = 1739,
        ObservationBar = 1156,
        ZoomExtents = 2816,
        RealtimeZoom = 2817,
        ZoomWindow = 2818,
        Follow = 2815,
        PanMap = 2819,
        PreviousView = 1188,
        ColourMode = 1186,
        View3D = 2820,
        BackgroundLayers = 24,
        Surfaces = 25,
        MapSettings = 3025,
        Help = 23
    };

    CViewControlDlg(CQuillmarkView &view, QWidget *parent = nullptr);

    /// 1: objects in their own colours, 0: muted, so that a tool's own graphics stand out.
    void SetViewMode(int colourMode);
    int colourMode() const { return m_colourMode; }
    void setNavigationMode(int mode);
    void setOrbitOn(bool isOn) { m_isOrbitOn = isOn; }
    bool isOrbitOn() const { return m_isOrbitOn; }
    /// The map moves with the position, until the surveyor drags it away.
    void setFollowing(bool follows);
    /// The commands that the program answers besides the map's own; their buttons are shown.
    void offer(Command command, bool isOffered = true);
    CBtn *button(Command command) const;

    /// Arrows, and Escape to end, while a way of moving the map is on. True: the key is used.
    bool handleKey(int key);
    /// The keys of a map that has the focus: arrows, plus and minus, Home for all of it.
    bool moveMap(int key);

    QSize sizeHint() const override;

signals:
    /// A command that the bar does not carry out itself.
    void commandGiven(int command);

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void paintEvent(QPaintEvent *) override;

private:
    struct Place {
        CBtn *button;
        Command command;
        int page; // 2: both
        bool isOffered;
    };
    void addButton(Command command, const QString &icon, int tip, int page, bool isToggle, bool isOffered = true);
    void run(Command command);
    void toggle(int mode);
    void showMarks();
    QList<CBtn *> buttonsOfPage(int room);
    void arrange();
    bool isColumn() const { return height() > width(); }

    CQuillmarkView &m_view;
    QList<Place> m_places;
    int m_page = 0;
    int m_navigation = 0;
    int m_colourMode = 1;
    bool m_isOrbitOn = false;
};
