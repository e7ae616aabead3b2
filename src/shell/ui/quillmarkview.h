#pragma once

#include "shell/mappick.h"

#include <QObject>

class MapWidget;
class NDCView;

/// Decides what the surveyor's finger does on the map: picking in the way the active tool asked for, or moving the
/// camera. The way of picking outlives pan, zoom and orbit.
class CQuillmarkView : public QObject {
    Q_OBJECT

public:
    enum Operator { NoOperator = 0, Zoom = 1, ZoomBox = 2, Pick = 4, Pan = 6, Orbit = 12 };

    CQuillmarkView(NDCView &map, MapWidget &widget);

    NDCView &map() { return m_map; }
    Operator operatorMode() const { return m_operator; }
    PickMode pickMode() const { return m_pickMode; }

    void SetPickMode(PickMode mode);
    /// What the surveyor is to tap. It is there again after a look around; an empty text ends it.
    void showHint(const QString &hint);
    QString hint() const { return m_hint; }
    void RestoreDefaultOperator();
    void SetPanOperator(bool on) { on ? install(Pan) : RestoreDefaultOperator(); }
    void SetZoomOperator(bool on) { on ? install(Zoom) : RestoreDefaultOperator(); }
    void SetZoomBoxOperator(bool on) { on ? install(ZoomBox) : RestoreDefaultOperator(); }
    void SetOrbitMode(bool on) { on ? install(Orbit) : RestoreDefaultOperator(); }
    /// The whole project in view.
    void ZoomExtents();
    /// 1 keeps the camera, 0 goes back to the one kept last.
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
