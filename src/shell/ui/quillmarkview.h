#pragma once

#include "shell/mappick.h"

#include <QObject>

class MapWidget;
class NDCView;

/// Decides what a finger does on the map: it picks what the active tool has asked for, or moves the camera. The pick
/// mode is restored after panning, zooming and orbiting.
class CQuillmarkView : public QObject {
    Q_OBJECT

public:
    enum Operator { NoOperator = 0, Zoom = 1, ZoomBox = 2, Pick = 4, Pan = 6, Orbit = 12 };

    CQuillmarkView(NDCView &map, MapWidget &widget);

    NDCView &map() { return m_map; }
    Operator operatorMode() const { return m_operator; }
    PickMode pickMode() const { return m_pickMode; }

    void SetPickMode(PickMode mode);
    /// Shows what the surveyor is to tap. The hint appears again after the map was moved; an empty text removes it.
    void showHint(const QString &hint);
    QString hint() const { return m_hint; }
    void RestoreDefaultOperator();
    void SetPanOperator(bool on) { on ? install(Pan) : RestoreDefaultOperator(); }
    void SetZoomOperator(bool on) { on ? install(Zoom) : RestoreDefaultOperator(); }
    void SetZoomBoxOperator(bool on) { on ? install(ZoomBox) : RestoreDefaultOperator(); }
    void SetOrbitMode(bool on) { on ? install(Orbit) : RestoreDefaultOperator(); }
    /// Shows the whole project, seen from above.
    void ZoomExtents();
    /// With 1, remembers the current view; with 0, goes back to the one that was remembered last.
    void PushCameraHistory(int push);

signals:
    void operatorChanged();

private:
    void install(Operator wanted);

    NDCView &m_map;
    MapWidget &m_widget;
    Operator m_operator = NoOperator;
    PickMode m_pickMode = PickMode::Everything;
    QString m_hint;
    bool m_wasZoomed = false;
};
