#include "shell/ui/quillmarkview.h"

#include "mapview/mapoperators.h"
#include "mapview/ui/mapwidget.h"
#include "text_mapview.h"

CQuillmarkView::CQuillmarkView(NDCView &map, MapWidget &widget) : m_map(map), m_widget(widget)
{
    SetPickMode(m_pickMode);
}

void CQuillmarkView::SetPickMode(PickMode mode)
{
    m_pickMode = mode;
    m_operator = Pick;
    if (mode >= PickMode::PointsInWindow)
        m_map.SetOperator(std::make_unique<NDCOpSelectArea>(m_map, mode));
    else
        m_map.SetOperator(std::make_unique<NDCOpSelectAperture>(m_map, mode));
    m_widget.setCursor(mode == PickMode::Nothing ? Qt::ArrowCursor : Qt::CrossCursor);
    emit operatorChanged();
}

void CQuillmarkView::showHint(const QString &hint)
{
    m_hint = hint;
    m_map.SetTitle(hint, 1);
}

void CQuillmarkView::RestoreDefaultOperator()
{
    m_map.SetPerspective(false);
    m_map.SetTitle(m_hint, 1);
    SetPickMode(m_pickMode);
    m_map.UpdateSafe();
}

void CQuillmarkView::install(Operator wanted)
{
    int title = 0;
    switch (wanted) {
    case Pan:
        m_map.SetOperator(std::make_unique<NDCOpCameraPan>(m_map));
        title = text::DragToPan;
        break;
    case Zoom:
        m_map.SetOperator(std::make_unique<NDCOpCameraZoom>(m_map));
        title = text::DragToZoom;
        break;
    case ZoomBox:
        m_map.SetOperator(std::make_unique<NDCOpCameraZoomBox>(m_map));
        title = text::DrawZoomWindow;
        break;
    case Orbit:
        m_map.SetOperator(std::make_unique<NDCOpCameraOrbit>(m_map));
        m_map.SetPerspective(true);
        title = text::DragToTurn;
        break;
    default:
        return;
    }
    m_operator = wanted;
    m_widget.setCursor(wanted == Pan ? Qt::SizeAllCursor : Qt::CrossCursor);
    m_map.SetTitle(CLoadStr(title), 1);
    m_map.UpdateSafe();
    emit operatorChanged();
}

void CQuillmarkView::ZoomExtents()
{
    if (m_wasZoomed)
        m_map.PushCameraHistory(1);
    m_wasZoomed = true;
    m_map.LookFromAbove(m_map.GetCamera()); // the camera may be tilted after an orbit
    m_map.FitBesideOverlay();
    RestoreDefaultOperator();
}

void CQuillmarkView::PushCameraHistory(int push) { m_map.PushCameraHistory(push); }
