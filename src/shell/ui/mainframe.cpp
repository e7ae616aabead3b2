#include "shell/ui/mainframe.h"

#include "mapview/ui/mapwidget.h"
#include "shell/keymap.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/viewcontrolbar.h"
#include "uikit/ui/bars/xgtoolbar.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/focusstops.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFile>
#include <QKeyEvent>
#include <QPainter>
#include <QTimer>

CMainFrame::CMainFrame(QWidget *parent) : QWidget(parent), m_pages(new PageStack(this))
{
    setObjectName("ground");
    m_pages->ground = [this] { // notices leave the scale bar free
        return m_map ? m_map->geometry().adjusted(0, 0, 0, -int(m_map->map().overlayMargins().second)) : rect();
    };
    setFocusPolicy(Qt::TabFocus); // a tap on a key pad or a bar leaves the focus in its field
    connect(m_pages, &PageStack::coveredChanged, this, &CMainFrame::watchForIdle);
}

CMainFrame::~CMainFrame() { m_pages->disconnect(this); }

void CMainFrame::setMap(MapWidget *map, CQuillmarkView *view)
{
    m_map = map;
    m_view = view;
    map->setParent(this);
    map->lower();
    map->show();
    arrange();
}

void CMainFrame::adopt(QPointer<QWidget> &place, QWidget *bar)
{
    delete place;
    place = bar;
    if (!bar)
        return;
    bar->setParent(this);
    bar->hide();
    RecalcBars();
}

void CMainFrame::setReadout(QWidget *readout) { adopt(m_readout, readout); }
void CMainFrame::setViewBar(QWidget *bar) { adopt(m_viewBar, bar); }
void CMainFrame::setMeasuringBar(QWidget *bar) { adopt(m_measuringBar, bar); }
void CMainFrame::addToolbar(int mode, QWidget *bar) { adopt(m_toolbars[std::size_t(mode)], bar); }

void CMainFrame::setSectionView(QWidget *view) { adopt(m_sectionView, view); }

void CMainFrame::addProjectToolbar(int mode, QWidget *bar)
{
    m_projectToolbars.push_back(mode);
    addToolbar(mode, bar);
}

void CMainFrame::setMeasuringBarRight(bool isRight)
{
    m_isMeasuringBarRight = isRight;
    arrange();
}

void CMainFrame::showTool(int mode)
{
    m_modes.show(mode);
    changeTool();
}

void CMainFrame::switchTool(int mode)
{
    m_modes.set(mode);
    changeTool();
}

void CMainFrame::hideTool(int mode)
{
    if (!m_modes.isOpen(mode))
        return;
    m_modes.hide(mode);
    changeTool();
}

void CMainFrame::endTools()
{
    m_modes.hideAll();
    changeTool();
    for (const int mode : std::exchange(m_projectToolbars, {}))
        delete m_toolbars[std::size_t(mode)];
    delete m_sectionView;
    ClearPickedPointName();
}

void CMainFrame::changeTool()
{
    endPick();
    tapguard::start();
    RecalcBars();
    if (m_modes.isIdle() && !m_pages->top())
        setFocus(); // otherwise a field of the topo bar would receive the shortcut keys
    emit toolChanged();
    watchForIdle();
}

bool CMainFrame::isIdle() const { return m_modes.isIdle() && !m_pages->top() && !m_pages->hasHiddenPages(); }

/// Emits becameIdle() a moment later, unless something else has opened: one window often ends only to make room for the
/// next.
void CMainFrame::watchForIdle()
{
    QTimer::singleShot(0, this, [this] {
        if (isIdle() && !m_pages->isClosing())
            emit becameIdle();
    });
}

void CMainFrame::RecalcBars()
{
    m_situation.mode = m_modes.mode();
    m_shown = barsFor(m_situation);
    const auto show = [](QWidget *bar, bool isShown) {
        if (bar)
            bar->setVisible(isShown);
    };
    show(m_readout, m_shown.observation);
    show(m_sectionView, m_shown.sectionView);
    show(m_viewBar, m_shown.viewControl);
    show(m_measuringBar, m_shown.instrument);
    for (std::size_t mode = 0; mode < m_toolbars.size(); ++mode)
        show(m_toolbars[mode], int(mode) == m_shown.tool);
    arrange();
}

int CMainFrame::arrangeTool(const QRect &room)
{
    QWidget *bar = m_shown.tool ? m_toolbars[std::size_t(m_shown.tool)].data() : nullptr;
    if (!bar || bar->isHidden())
        return 0;
    const int height = bar->hasHeightForWidth() ? bar->heightForWidth(room.width()) : bar->sizeHint().height();
    bar->setGeometry(room.left(), room.bottom() + 1 - height, room.width(), height);
    return height;
}

void CMainFrame::arrange()
{
    const auto isUp = [](const QPointer<QWidget> &bar) { return bar && !bar->isHidden(); };
    const bool isPortrait = height() > width();
    QRect room = rect();

    // On a wide screen the measuring bar has the full height; on a high one it stands only beside the map.
    const auto placeMeasuringBar = [&] {
        if (!isUp(m_measuringBar))
            return;
        const int wide = Theme::current().measuringBarWidth();
        m_measuringBar->setGeometry(
            m_isMeasuringBarRight ? room.right() + 1 - wide : room.left(), room.top(), wide, room.height());
        m_isMeasuringBarRight ? room.setRight(room.right() - wide) : room.setLeft(room.left() + wide);
    };
    if (!isPortrait)
        placeMeasuringBar();
    room.setBottom(room.bottom() - arrangeTool(room));
    if (isUp(m_readout)) {
        const int high
            = m_readout->hasHeightForWidth() ? m_readout->heightForWidth(room.width()) : m_readout->sizeHint().height();
        m_readout->setGeometry(room.left(), room.top(), room.width(), high);
        room.setTop(room.top() + high);
    }
    if (isUp(m_viewBar)) {
        const int thick = isPortrait ? m_viewBar->sizeHint().height() : m_viewBar->sizeHint().width();
        m_viewBar->setGeometry(
            room.left(), room.top(), isPortrait ? room.width() : thick, isPortrait ? thick : room.height());
        isPortrait ? room.setTop(room.top() + thick) : room.setLeft(room.left() + thick);
    }
    if (isPortrait)
        placeMeasuringBar();
    if (isUp(m_sectionView)) {
        m_sectionView->setGeometry(room.left(), room.top(), room.width(), room.height() / 2);
        room.setTop(m_sectionView->geometry().bottom() + 1);
    }
    if (m_map)
        m_map->setGeometry(room);
    PassingNotice::placeIn(this);
    update();
}

void CMainFrame::resizeEvent(QResizeEvent *event)
{
    Theme::current().fitScreen(event->size());
    arrange();
}

bool CMainFrame::event(QEvent *event)
{
    if (event->type() == QEvent::LayoutRequest)
        arrange(); // a bar has more or fewer rows now
    return QWidget::event(event);
}

void CMainFrame::paintEvent(QPaintEvent *) { QPainter(this).fillRect(rect(), Theme::current().colour(Tone::Ground)); }

bool CMainFrame::confirmEndWork() const
{
    return std::ranges::all_of(m_closeChecks, [](const auto &mayEnd) { return mayEnd(); });
}

void CMainFrame::closeEvent(QCloseEvent *event)
{
    if (m_blockingWindow)
        m_pages->stayOpen();
    if (m_blockingWindow || !m_pages->confirmClose([this] { return confirmEndWork(); }))
        return event->ignore();
    emit closing();
    event->accept();
    // Ends the program at once: otherwise a timer could open a page before Qt notices that the last window has closed.
    if (QApplication::quitOnLastWindowClosed())
        QApplication::exit();
}

void CMainFrame::keyPressEvent(QKeyEvent *event)
{
    auto *viewBar = qobject_cast<CViewControlDlg *>(m_viewBar.data());
    if (viewBar && viewBar->handleKey(event->key()))
        return;
    if (shortcut(KeyMap::codeOf(event->key())) || moveMap(event->key()))
        return;
    if (event->key() == Qt::Key_Escape)
        return escape();
    if (event->key() == Qt::Key_F1 || event->key() == Qt::Key_Help)
        return ShowHelp(GetBarMode());
    const KitServices &services = KitServices::current();
    if (!services.FindShortcut(KeyId::KeyPad, event->key()))
        return QWidget::keyPressEvent(event);
    if (auto *field = qobject_cast<CEditEx *>(QApplication::focusWidget()); field && services.IsKeyPadEnabled())
        field->RunMode(CEditEx::FromKeyPad);
}

void CMainFrame::escape()
{
    auto *tool = qobject_cast<CXGToolbar *>(m_toolbars[std::size_t(m_shown.tool)].data());
    if (!(tool && tool->escape()) && isIdle())
        endMethod();
}

/// Moves the map with a key, unless a field or a button has the focus. Returns true if the key was used.
bool CMainFrame::moveMap(int key)
{
    const QWidget *focus = focusWidget();
    const bool isFree = !focus || focus == this || focus == m_map || qobject_cast<const CXGToolbar *>(focus);
    auto *viewBar = qobject_cast<CViewControlDlg *>(m_viewBar.data());
    if (!isFree || !m_map || !viewBar || !viewBar->moveMap(key))
        return false;
    m_map->setFocus(Qt::ShortcutFocusReason);
    return true;
}

/// Tab goes through the tool bar to the measuring bar and the readout; the buttons of the map and the map itself come
/// last.
bool CMainFrame::focusNextPrevChild(bool next)
{
    QList<QWidget *> stops;
    QWidget *tool = m_toolbars[std::size_t(m_shown.tool)];
    for (QWidget *bar : {tool, m_measuringBar.data(), m_readout.data(), m_viewBar.data()})
        if (bar && bar->isVisible())
            stops += focusStopsIn(*bar);
    if (m_map && m_map->isVisible())
        stops.append(m_map);
    if (stops.isEmpty())
        return false;
    const qsizetype at = stops.indexOf(focusWidget()), count = stops.size();
    stops[at < 0 ? (next ? 0 : count - 1) : (at + (next ? 1 : count - 1)) % count]->setFocus(
        next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

bool CMainFrame::PickFromMap(QObject *edit, int kind)
{
    auto *field = qobject_cast<CEditEx *>(edit);
    return field && fieldSources.map && fieldSources.map(*field, kind);
}

bool CMainFrame::ShowPointList(const QString &title, const QString &text, QObject *edit)
{
    auto *field = qobject_cast<CEditEx *>(edit);
    return field && fieldSources.pointList && fieldSources.pointList(*field, title, text);
}

std::optional<QString> CMainFrame::ChoosePointFromDatabase()
{
    return fieldSources.pointDatabase ? fieldSources.pointDatabase() : std::nullopt;
}

void CMainFrame::SetBlockingWindow(QObject *window)
{
    if (!m_blockingWindow)
        m_blockingWindow = window;
}

void CMainFrame::ReleaseBlockingWindow(QObject *window)
{
    if (m_blockingWindow != window)
        return;
    m_blockingWindow = nullptr;
    activateWindow();
}

QString CMainFrame::GetToolbarHelpTopic(int mode) const
{
    const char *page = barHelpPage(mode);
    const QString path = page ? KitServices::current().GetHelpFolder() + QLatin1String(page) : QString();
    return QFile::exists(path) ? path : QString();
}

void CMainFrame::ShowHelp(int mode)
{
    if (const QString page = GetToolbarHelpTopic(mode); !page.isEmpty())
        HelpPage(page, this).DoModal();
}

void CMainFrame::pick(PickMode mode, const QString &title, PickReceiver receiver)
{
    m_receiver = std::move(receiver);
    ++m_pickNumber;
    if (!m_view)
        return;
    m_view->SetPickMode(mode);
    m_view->showHint(title);
}

void CMainFrame::endPick()
{
    m_receiver = nullptr;
    ++m_pickNumber;
    if (!m_view)
        return;
    m_view->showHint({});
    m_view->SetPickMode(PickMode::Everything);
}

void CMainFrame::deliverPick(const MapPick &pick)
{
    if (!m_receiver) {
        if (pick.kind == MapPick::Point && pick.origin == MapPick::Project)
            m_pickedPointName = pick.point.name;
        emit tapped(pick);
        return;
    }
    // The receiver may start another pick, which must not be ended here.
    const int number = m_pickNumber;
    if (!PickReceiver(m_receiver)(pick) && number == m_pickNumber)
        endPick();
}

void CMainFrame::queuePick(MapPick pick)
{
    pick.tapped = m_tapped;
    QTimer::singleShot(0, this, [this, pick, number = m_pickNumber] {
        if (number == m_pickNumber)
            deliverPick(pick);
    });
}

void CMainFrame::queuePick(Object *object, scene::Key key)
{
    for (const PickReader &read : m_readers) {
        if (auto pick = read(object, key)) {
            pick->key = key;
            return queuePick(*pick);
        }
    }
}

void CMainFrame::NotifyPointPicked(Object *object, scene::Key key)
{
    object ? queuePick(object, key) : queuePick({.kind = MapPick::Place, .point = Pnt(m_tapped), .key = key});
}

void CMainFrame::FigurePicked(scene::Key key, bool) { queuePick(nullptr, key); }
void CMainFrame::BackgroundLinePicked(Object &object, scene::Key key, bool) { queuePick(&object, key); }
void CMainFrame::SelectPoint(Object &object, scene::Key key) { queuePick(&object, key); }
void CMainFrame::AlignmentPicked(Object &object) { queuePick(&object, 0); }
void CMainFrame::ShowParcelTool(Object &object) { queuePick(&object, 0); }
void CMainFrame::ShowMapToolbar(const PntXYZ &place) { queuePick({.kind = MapPick::Place, .point = Pnt(place)}); }
void CMainFrame::CancelPick() { queuePick({.kind = MapPick::BatchEnds}); }

void CMainFrame::NothingPicked()
{
    if (!m_receiver)
        return;
    QTimer::singleShot(0, this, [this, number = m_pickNumber] {
        if (number == m_pickNumber && m_view && !m_view->hint().isEmpty())
            PassingNotice::showText(m_view->hint(), PassingNotice::Caution);
    });
}
