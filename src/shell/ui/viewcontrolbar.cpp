#include "shell/ui/viewcontrolbar.h"

#include "mapview/ndcview.h"
#include "shell/ui/quillmarkview.h"
#include "text_app_ui.h"
#include "text_map3d.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/theme/theme.h"

#include <QPainter>

#include <algorithm>

CViewControlDlg::CViewControlDlg(CQuillmarkView &view, QWidget *parent) : QWidget(parent), m_view(view)
{
    addButton(PageSwitch, "three-dots", text::MoreMapButtons, FurtherPage, false);
    addButton(ObservationBar, "eye", text::ShowReadout, FirstPage, true, false);
    addButton(ZoomExtents, "arrows-fullscreen", text::ShowWholeMap, FirstPage, false);
    addButton(Follow, "cursor", text::FollowPosition, FirstPage, true, false);
    addButton(RealtimeZoom, "zoom-in", text::ZoomMap, FirstPage, true);
    addButton(ZoomWindow, "bounding-box-circles", text::ZoomToWindow, FirstPage, true);
    addButton(PanMap, "arrows-move", text::MoveMap, FirstPage, true);
    addButton(PreviousView, "view-before", text::GoToPreviousView, FirstPage, false);
    addButton(ColourMode, "palette", text::MuteColours, FurtherPage, true);
    addButton(View3D, "box", text::OrbitMap, FurtherPage, true, false);
    addButton(BackgroundLayers, "layers", text::ShowBackgrounds, FurtherPage, false, false);
    addButton(Surfaces, "triangle", text::ShowSurfaces, FurtherPage, false, false);
    addButton(MapSettings, "gear", text::ShowMapSettings, FurtherPage, false, false);
    addButton(Help, "question-circle", text::HelpForBars, FurtherPage, false);
    connect(&view.map(), &NDCView::draggedByHand, this, [this] { setFollowing(false); });
    // When a tool asks for a tap, the way of moving the map is switched off.
    connect(&view, &CQuillmarkView::operatorChanged, this, [this] {
        m_navigation = m_view.operatorMode() == CQuillmarkView::Pick ? 0 : m_view.operatorMode();
        showMarks();
    });
}

void CViewControlDlg::addButton(Command command, const QString &icon, int tip, Page page, bool isToggle, bool isOffered)
{
    auto *button = new CBtn({}, icon, this);
    button->setRole(CBtn::Flat);
    button->setTip(CLoadStr(tip));
    button->setAccessibleName(CLoadStr(tip));
    button->setCheckable(isToggle);
    button->setFocusPolicy(Qt::TabFocus); // a tap leaves the focus where it is
    connect(button, &CBtn::clicked, this, [this, command] { run(command); });
    m_places.append({button, command, page, isOffered});
}

CBtn *CViewControlDlg::button(Command command) const
{
    const auto found
        = std::find_if(m_places.begin(), m_places.end(), [=](const Place &place) { return place.command == command; });
    return found == m_places.end() ? nullptr : found->button;
}

void CViewControlDlg::offer(Command command, bool isOffered)
{
    for (Place &place : m_places) {
        if (place.command == command)
            place.isOffered = isOffered;
    }
    arrange();
}

void CViewControlDlg::run(Command command)
{
    switch (command) {
    case PageSwitch:
        ++m_page;
        arrange();
        break;
    case ZoomExtents:
        m_navigation = 0;
        m_isOrbitOn = false;
        setFollowing(false);
        m_view.ZoomExtents();
        break;
    case Follow:
        setFollowing(!m_view.map().IsFollowing());
        break;
    case RealtimeZoom:
        toggle(CQuillmarkView::Zoom);
        break;
    case ZoomWindow:
        toggle(CQuillmarkView::ZoomBox);
        break;
    case PanMap:
        toggle(CQuillmarkView::Pan);
        break;
    case PreviousView:
        setFollowing(false);
        m_view.PushCameraHistory(0);
        break;
    case ColourMode:
        SetViewMode(1 - m_colourMode);
        m_view.map().UpdateSafe();
        break;
    default:
        emit commandGiven(command);
    }
    showMarks();
}

void CViewControlDlg::SetViewMode(int colourMode)
{
    if (colourMode == m_colourMode)
        return;
    m_colourMode = colourMode;
    m_view.map().SetColorMode(colourMode, 1);
    showMarks();
}

void CViewControlDlg::setFollowing(bool follows)
{
    if (follows != m_view.map().IsFollowing())
        m_view.map().SetFollowing(follows);
    showMarks();
}

void CViewControlDlg::toggle(int mode) { setNavigationMode(m_navigation == mode ? 0 : mode); }

void CViewControlDlg::setNavigationMode(int mode)
{
    m_navigation = mode;
    if (mode == CQuillmarkView::Zoom)
        m_view.SetZoomOperator(true);
    else if (mode == CQuillmarkView::ZoomBox)
        m_view.SetZoomBoxOperator(true);
    else if (mode == CQuillmarkView::Pan)
        m_view.SetPanOperator(true);
    else if (mode == CQuillmarkView::Orbit || m_isOrbitOn)
        m_view.SetOrbitMode(true);
    else
        m_view.RestoreDefaultOperator();
    showMarks();
}

void CViewControlDlg::showMarks()
{
    button(RealtimeZoom)->setChecked(m_navigation == CQuillmarkView::Zoom);
    button(ZoomWindow)->setChecked(m_navigation == CQuillmarkView::ZoomBox);
    button(PanMap)->setChecked(m_navigation == CQuillmarkView::Pan);
    button(Follow)->setChecked(m_view.map().IsFollowing());
    button(View3D)->setChecked(m_isOrbitOn);
    button(ColourMode)->setChecked(m_colourMode == 0);
}

bool CViewControlDlg::handleKey(int key)
{
    if (m_navigation == 0)
        return false;
    if (key == Qt::Key_Escape) {
        if (m_navigation == CQuillmarkView::Orbit)
            m_isOrbitOn = false; // otherwise the orbit would be switched on again
        toggle(m_navigation);
        return true;
    }
    NDCView &map = m_view.map();
    const int right = key == Qt::Key_Left ? 1 : key == Qt::Key_Right ? -1 : 0;
    const int up = key == Qt::Key_Up ? -1 : key == Qt::Key_Down ? 1 : 0;
    if (right == 0 && up == 0)
        return false;
    if (m_navigation == CQuillmarkView::Orbit)
        map.OrbitCamera(right, up);
    else if (m_navigation == CQuillmarkView::Zoom && up != 0)
        map.ZoomCamera(-up);
    else if (m_navigation != CQuillmarkView::ZoomBox)
        map.PanCamera(right, up);
    return true;
}

bool CViewControlDlg::moveMap(int key)
{
    NDCView &map = m_view.map();
    switch (key) {
    case Qt::Key_Plus:
    case Qt::Key_Minus:
        map.ZoomCamera(key == Qt::Key_Plus ? 1 : -1);
        return true;
    case Qt::Key_Home:
        run(ZoomExtents);
        return true;
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down:
        setFollowing(false);
        map.PanCamera((key == Qt::Key_Left) - (key == Qt::Key_Right), (key == Qt::Key_Down) - (key == Qt::Key_Up));
        return true;
    default:
        return false;
    }
}

QSize CViewControlDlg::sizeHint() const
{
    const int thick = Theme::current().screen() == Theme::Tablet ? 64 : 56;
    return {thick, thick};
}

QList<CBtn *> CViewControlDlg::buttonsOfPage(int room)
{
    QList<CBtn *> all, firstPage;
    for (const Place &place : m_places) {
        if (!place.isOffered || place.command == PageSwitch)
            continue;
        all.append(place.button);
        if (place.page == FirstPage)
            firstPage.append(place.button);
    }
    // Low screens have more pages instead of smaller buttons.
    const int maxButtons = std::max(1, room / Theme::smallestTarget - 1);
    const int onFirst = std::min(maxButtons, int(firstPage.size()));
    const int pages = 1 + (int(all.size()) - onFirst + maxButtons - 1) / maxButtons;
    m_page %= pages;
    return m_page == 0 ? all.mid(0, onFirst) : all.mid(onFirst + (m_page - 1) * maxButtons, maxButtons);
}

void CViewControlDlg::arrange()
{
    constexpr int margin = 4;
    const int thick = std::min(width(), height()) - 2 * margin;
    const int length = (isColumn() ? height() : width()) - 2 * margin;
    QList<CBtn *> shown{button(PageSwitch)};
    shown += buttonsOfPage(length);
    for (const Place &place : m_places)
        place.button->setVisible(shown.contains(place.button));
    // In a row the buttons share the whole width; in a column they stay together at the top.
    const int step = isColumn() ? std::min(thick + 8, length / int(shown.size())) : length / int(shown.size());
    const int size = isColumn() ? std::min(step, thick) : std::min(step, 68);
    for (int i = 0; i < shown.size(); ++i) {
        const int at = margin + i * step;
        shown[i]->setGeometry(
            isColumn() ? QRect(margin, at, thick, size) : QRect(at + (step - size) / 2, margin, size, thick));
    }
}

void CViewControlDlg::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Theme::current().colour(Tone::Surface));
    painter.setPen(Theme::current().colour(Tone::Divider));
    isColumn() ? painter.drawLine(width() - 1, 0, width() - 1, height())
               : painter.drawLine(0, height() - 1, width(), height() - 1);
}
