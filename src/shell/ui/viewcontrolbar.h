#pragma once

#include <QList>
#include <QWidget>

class CBtn;
class CQuillmarkView;

/// The buttons of the map: fit, zoom, window, move and previous view, and on further pages colours and whatever else
/// the program offers for the map. The bar lies above the map on a high screen and stands beside it on a wide one.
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

    /// With 1, objects have their own colours. With 0 these are muted, so that the graphics of a tool stand out.
    void SetViewMode(int colourMode);
    int colourMode() const { return m_colourMode; }
    void setNavigationMode(int mode);
    void setOrbitOn(bool isOn) { m_isOrbitOn = isOn; }
    bool isOrbitOn() const { return m_isOrbitOn; }
    /// Lets the map follow the current position until the surveyor moves the map.
    void setFollowing(bool follows);
    /// Shows or hides the button of a command that the program carries out.
    void offer(Command command, bool isOffered = true);
    CBtn *button(Command command) const;

    /// Handles a key while a way of moving the map is switched on: arrows move the map, and Escape ends the mode.
    /// Returns true if the key was used.
    bool handleKey(int key);
    /// Handles a key of a map that has the focus: arrows, plus and minus, or Home for the whole project. Returns true
    /// if the key was used.
    bool moveMap(int key);

    QSize sizeHint() const override;

signals:
    /// Emitted for a command that the bar does not carry out itself.
    void commandGiven(int command);

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void paintEvent(QPaintEvent *) override;

private:
    enum Page { FirstPage, FurtherPage };
    struct Place {
        CBtn *button;
        Command command;
        Page page;
        bool isOffered;
    };
    void addButton(Command command, const QString &icon, int tip, Page page, bool isToggle, bool isOffered = true);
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
