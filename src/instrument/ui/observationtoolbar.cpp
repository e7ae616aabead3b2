#include "instrument/ui/observationtoolbar.h"

#include "foundation/text.h"
#include "text_instrument.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QKeyEvent>
#include <QPainter>

CObservationToolbar::CObservationToolbar(int textSize, QWidget *parent)
    : QWidget(parent),
      m_textSize(textSize < minTextSize || textSize > maxTextSize ? defaultText : textSize)
{
    const auto add = [this](const QString &caption, const QString &icon, int name) {
        auto *button = new CBtn(caption, icon, this);
        button->setRole(CBtn::Flat);
        button->setFocusPolicy(Qt::TabFocus); // a tap leaves the focus where it is
        button->setAccessibleName(CLoadStr(name));
        button->setTip(CLoadStr(name));
        return button;
    };
    m_smaller = add({}, QStringLiteral("type"), text::SmallerReadout);
    m_larger = add({}, QStringLiteral("type"), text::LargerReadout);
    m_smaller->SetIcon(QStringLiteral("type"), 20);
    m_larger->SetIcon(QStringLiteral("type"), 36);
    m_next = add({}, QStringLiteral("chevron-right"), text::NextReadoutPage);
    m_extra = new Readout(this);
    m_extra->setFocusPolicy(Qt::TabFocus);
    m_extra->setAccessibleName(m_next->accessibleName());
    m_extra->hide();
    connect(m_smaller, &CBtn::clicked, this, [this] { ApplyFontSize(-1); });
    connect(m_larger, &CBtn::clicked, this, [this] { ApplyFontSize(1); });
    connect(m_next, &CBtn::clicked, this, [this] { ShowPage((m_page + 1) % std::max(1, pageCount())); });
    connect(&Theme::current(), &Theme::changed, this, [this] {
        updateGeometry();
        arrange();
    });
}

// ---- Pages

void CObservationToolbar::SetDisplayMode(int mode, const std::vector<Labels> &pages)
{
    if (mode == m_mode)
        return;
    m_mode = mode;
    m_pages.resize(pages.size() + (isStaking() ? 1 : 0));
    for (std::size_t i = 0; i < pages.size(); ++i)
        m_pages[i].labels = pages[i];
    ShowPage(isStaking() ? pageCount() - 1 : std::min(m_page, std::max(0, pageCount() - 1)));
}

void CObservationToolbar::SetPageLabels(int page, const Labels &labels)
{
    if (page < 0 || page >= pageCount() || m_pages[std::size_t(page)].labels == labels)
        return;
    m_pages[std::size_t(page)].labels = labels;
    update();
}

void CObservationToolbar::SetPageValues(int page, const Values &values)
{
    if (page < 0 || page >= pageCount())
        return;
    m_pages[std::size_t(page)].values = values;
    for (Value &value : m_pages[std::size_t(page)].values)
        value.text = withSpacedUnits(value.text);
    if (page == m_page)
        update();
}

void CObservationToolbar::ShowPage(int page)
{
    if (page < 0 || page >= pageCount())
        return;
    m_page = page;
    m_next->setText(CLoadStr(text::ProgressOf).arg(m_page + 1).arg(pageCount()));
    updateGeometry();
    arrange();
}

void CObservationToolbar::SetFirstPage(int page)
{
    m_firstPage = page;
    if (!isStaking())
        ShowPage(page);
}

void CObservationToolbar::SetLive(bool isOn)
{
    if (isOn == std::exchange(m_isLive, isOn) || m_mode == NoDisplay)
        return;
    m_pages.resize(m_pages.size() + (isOn ? 1 : -1));
    ShowPage(isOn ? pageCount() - 1 : m_firstPage);
}

void CObservationToolbar::SetExtraPage(const QVector<Readout::Cell> &cells) { m_extra->setCells(cells); }

void CObservationToolbar::mousePressEvent(QMouseEvent *)
{
    if (showsExtraPage())
        ShowPage(m_firstPage);
}

void CObservationToolbar::keyPressEvent(QKeyEvent *key)
{
    const bool isPressed = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter || key->key() == Qt::Key_Space;
    if (!isPressed || !m_extra->hasFocus())
        return QWidget::keyPressEvent(key);
    ShowPage(m_firstPage);
    m_next->setFocus(Qt::TabFocusReason); // from which Tab leads back to the page for staking out
}

// ---- Appearance

void CObservationToolbar::ApplyFontSize(int delta)
{
    m_textSize = std::clamp(m_textSize + delta, minTextSize, maxTextSize);
    emit textSizeChanged(m_textSize);
    updateGeometry();
    arrange();
}

int CObservationToolbar::valueSize() const { return 28 * m_textSize / defaultText; }

static bool isStacked() { return Theme::current().screen() == Theme::Portrait; }

int CObservationToolbar::heightForWidth(int) const
{
    if (showsExtraPage())
        return m_extra->sizeHint().height();
    const int line = QFontMetrics(Theme::current().font(valueSize(), 700)).height() + 2;
    if (!isStacked())
        return std::max(Theme::current().screen() == Theme::Tablet ? 72 : 56, (line + 8 + 3) / 4 * 4);
    return std::max(112, (3 * line + 12 + 3) / 4 * 4);
}

int CObservationToolbar::buttonsWidth() const
{
    return isStacked() ? 112 : Theme::current().screen() == Theme::Tablet ? 240 : 56;
}

void CObservationToolbar::arrange()
{
    // A low screen has no room for the buttons that change the text size.
    const bool hasSizes = Theme::current().screen() != Theme::Landscape;
    m_extra->setGeometry(rect());
    m_extra->setVisible(showsExtraPage());
    m_next->setVisible(!showsExtraPage());
    m_smaller->setVisible(hasSizes && !showsExtraPage());
    m_larger->setVisible(hasSizes && !showsExtraPage());
    m_smaller->setEnabled(m_textSize > minTextSize);
    m_larger->setEnabled(m_textSize < maxTextSize);
    const int left = width() - buttonsWidth();
    if (isStacked()) {
        m_smaller->setGeometry(left, 4, 52, 48);
        m_larger->setGeometry(left + 56, 4, 52, 48);
        m_next->setGeometry(left, 56, 108, 48);
    } else {
        const int top = (height() - 48) / 8 * 4;
        m_smaller->setGeometry(left, top, 56, 48);
        m_larger->setGeometry(left + 60, top, 56, 48);
        m_next->setGeometry(hasSizes ? QRect(left + 120, top, 112, 48) : QRect(left, top, 52, 48));
    }
    m_next->setText(hasSizes ? CLoadStr(text::ProgressOf).arg(m_page + 1).arg(pageCount()) : QString());
    update();
}

/// Returns where labels and values are drawn. All three values have the same text size: the chosen one, or a smaller
/// one if there is not enough room.
CObservationToolbar::Places CObservationToolbar::places() const
{
    const Theme &theme = Theme::current();
    const Page &page = m_pages[std::size_t(m_page)];
    const int room = width() - buttonsWidth() - 8;
    Places at;
    at.labelFont = theme.font(18);
    const QFontMetrics labels(at.labelFont);
    for (int size = valueSize();; --size) {
        at.valueFont = theme.font(size, 700);
        const QFontMetrics values(at.valueFont);
        int left = isStacked() ? 16 : 8;
        at.fits = true;
        for (std::size_t line = 0; line < 3; ++line) {
            const int label = labels.horizontalAdvance(page.labels[line]) + 1;
            const int value = values.horizontalAdvance(page.values[line].text) + 1;
            if (isStacked()) {
                const int high = (height() - 12) / 3, top = 6 + int(line) * high;
                at.labels[line] = QRect(left, top, label, high);
                at.values[line] = QRect(room - value, top, value, high);
                at.fits = at.fits && left + label + 8 <= room - value;
            } else {
                at.labels[line] = QRect(left, 0, label, height());
                at.values[line] = QRect(left + label + 8, 0, value, height());
                left += label + 8 + value + 24;
            }
        }
        if (!isStacked())
            at.fits = left - 24 <= room;
        if (at.fits || size <= 16)
            return at;
    }
}

QString CObservationToolbar::cutText() const
{
    return m_pages.empty() || places().fits ? QString() : m_pages[std::size_t(m_page)].values[0].text;
}

void CObservationToolbar::mapTexts(const std::function<QString(const QString &)> &change)
{
    for (Page &page : m_pages)
        for (QString &label : page.labels)
            label = change(label);
    update();
}

void CObservationToolbar::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.fillRect(rect(), theme.colour(Tone::Surface));
    painter.fillRect(0, height() - 1, width(), 1, theme.colour(Tone::Divider));
    if (m_pages.empty())
        return;
    const Page &page = m_pages[std::size_t(m_page)];
    const Places at = places();
    for (std::size_t line = 0; line < 3; ++line) {
        painter.setFont(at.labelFont);
        painter.setPen(theme.colour(Tone::Soft));
        painter.drawText(at.labels[line], Qt::AlignLeft | Qt::AlignVCenter, page.labels[line]);
        painter.setFont(at.valueFont);
        painter.setPen(theme.colour(page.values[line].isBad ? Tone::Bad : Tone::Text));
        painter.drawText(at.values[line], Qt::AlignLeft | Qt::AlignVCenter, page.values[line].text);
    }
}
