#include "uikit/ui/dialogs/progresswnd.h"

#include "foundation/progress.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/buttonbar.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/kitservices.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QProgressBar>

namespace {

/// A progress bar that also fills the corners beside its round ends. With a transparent bar, everything below it would
/// be repainted at each step, including the map.
class OpaqueBar : public QProgressBar {
public:
    using QProgressBar::QProgressBar;

protected:
    void paintEvent(QPaintEvent *event) override
    {
        QPainter(this).fillRect(rect(), Theme::current().colour(Tone::Surface));
        QProgressBar::paintEvent(event);
    }
};

} // namespace

CProgressWnd::CProgressWnd(QWidget *parent, const QString &title, Kind kind)
    : QWidget(PageStack::of(parent).window()),
      m_kind(kind),
      m_title(new CStaticEx(title.isEmpty() ? CLoadStr(text::WorkingTitle) : title, 22, 700, Tone::Text, this)),
      m_message(new CStaticEx({}, 18, 400, Tone::Soft, this)),
      m_bar(new OpaqueBar(this)),
      m_buttons(new ButtonBar(this)),
      m_cancel(new CBtn(CLoadStr(text::CancelWork), {}, m_buttons))
{
    hide();
    m_title->setWordWrap(true);
    m_message->setWordWrap(true);
    m_bar->setTextVisible(false);
    m_buttons->setButtons({m_cancel});
    m_buttons->setVisible(kind == WithCancel);
    connect(m_cancel, &CBtn::clicked, this, &CProgressWnd::cancel);
    parentWidget()->installEventFilter(this);
    SetRange(0, 100);
    Show();
}

CProgressWnd::~CProgressWnd() { Hide(); }

void CProgressWnd::SetRange(int lower, int upper, int step)
{
    m_lower = lower;
    m_upper = upper;
    m_step = step;
    m_bar->setRange(lower, qMax(lower + 1, upper));
}

int CProgressWnd::SetPos(int position)
{
    const int before = m_position;
    m_position = position;
    const double part = m_upper > m_lower ? 100.0 * (double(position) - m_lower) / (double(m_upper) - m_lower) : 0;
    m_percent = m_upper > m_lower ? int(part + 0.5) : 0;
    m_bar->setValue(position);
    // Repaints the bar for each pixel. By itself it moves in steps of nine pixels, and in work of half a minute each of
    // them takes a second.
    const auto pixels
        = [this](int reached) { return qint64(reached - m_lower) * m_bar->width() / (m_bar->maximum() - m_lower); };
    if (pixels(position) != pixels(before))
        m_bar->repaint();
    if (!m_isCancelled)
        Show();
    return before;
}

void CProgressWnd::SetTitle(const QString &title)
{
    m_title->setText(title);
    arrange();
}

QString CProgressWnd::SetText(const QString &message)
{
    const QString before = m_message->text();
    m_message->setText(message);
    arrange();
    if (KitServices &services = KitServices::current(); services.GetDisplayOption() == 1)
        services.TraceText(message);
    return before;
}

void CProgressWnd::Show()
{
    if (isVisible())
        return;
    setGeometry(parentWidget()->rect());
    parentWidget()->show();
    show();
    raise();
    m_bar->setAttribute(Qt::WA_OpaquePaintEvent); // set again, because the style has cleared it
    arrange();
    if (m_kind == Still) // the focus stays where it is, because leaving a field may start other work
        return;
    m_cancel->setFocus();
    tapguard::start();
    KitServices::current().GetMainFrame().SetBlockingWindow(this);
}

void CProgressWnd::Hide()
{
    if (isHidden())
        return;
    hide();
    if (m_kind == Still)
        return tapguard::startForTaps();
    tapguard::start();
    KitServices::current().GetMainFrame().ReleaseBlockingWindow(this);
}

void CProgressWnd::Clear()
{
    m_message->setText({});
    m_position = m_lower;
    m_percent = 0;
    m_bar->setValue(m_lower);
    m_isCancelled = false;
    arrange();
}

bool CProgressWnd::ShowCancelBtn(bool isShown)
{
    const bool before = !m_buttons->isHidden();
    m_buttons->setVisible(isShown);
    arrange();
    return before;
}

bool CProgressWnd::PeekAndPump(bool cancelOnEscape)
{
    m_cancelsOnEscape = cancelOnEscape;
    QApplication::processEvents();
    return m_isCancelled;
}

void CProgressWnd::cancel()
{
    m_isCancelled = true;
    Hide();
    emit cancelled();
}

void CProgressWnd::keyPressEvent(QKeyEvent *event)
{
    event->accept();
    if (event->key() == Qt::Key_Escape && m_cancelsOnEscape)
        cancel();
}

bool CProgressWnd::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Resize && watched == parentWidget())
        setGeometry(parentWidget()->rect());
    return QWidget::eventFilter(watched, event);
}

void CProgressWnd::arrange()
{
    m_place = sheet::place(*this, *m_buttons, {m_title, m_message, m_bar});
    update();
}

void CProgressWnd::paintEvent(QPaintEvent *)
{
    sheet::paint(*this, m_place, QStringLiteral("hourglass-split"), Tone::AccentSoft);
}

constexpr int progressDelayMs = 100;

DelayedProgress::DelayedProgress(const QString &title, const QString &text, int end, QWidget *parent, qsizetype items)
    : m_title(title),
      m_text(text),
      m_end(end),
      m_parent(parent)
{
    m_time.start();
    if (isLongWork(std::size_t(items))) {
        show(0);
        m_window->PeekAndPump();
    }
}

DelayedProgress::~DelayedProgress() = default;

void DelayedProgress::show(int position)
{
    if (!m_window) {
        m_window = std::make_unique<CProgressWnd>(m_parent, m_title);
        m_window->SetText(m_text);
        m_window->SetRange(0, m_end);
    }
    m_window->SetPos(position);
}

bool DelayedProgress::operator()(int position)
{
    if (!m_window && m_time.elapsed() < progressDelayMs)
        return true;
    show(position);
    return !m_window->PeekAndPump();
}

void DelayedProgress::hide() { m_window.reset(); }
