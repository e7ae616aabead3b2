#include "uikit/ui/dialogs/xgheader.h"

#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QPainter>

namespace {

constexpr int tightLine = 18; // line height in pixels for text of size 16; three lines fill the header on a high screen

/// Splits a text that is too wide after the last blank, hyphen or slash at which its first part fits. Returns the whole
/// text and an empty rest if it fits or cannot be split.
std::pair<QString, QString> brokenAt(const QString &text, const QFontMetrics &metrics, int width)
{
    qsizetype end = text.size();
    while (end > 0 && metrics.horizontalAdvance(text.left(end)) > width) {
        const QStringView before = QStringView(text).left(end - 1);
        end = qMax(qMax(before.lastIndexOf(u' '), before.lastIndexOf(u'/')), before.lastIndexOf(u'-')) + 1;
    }
    return end > 0 ? std::pair(text.left(end), text.mid(end)) : std::pair(text, QString());
}

} // namespace

CXGHeader::CXGHeader(QWidget *parent) : QWidget(parent)
{
    const std::pair<const char *, int> looks[] = {{"compass", text::About}, {"battery-half", text::Battery},
        {"keyboard", text::KeyPad}, {"calculator", text::Calculator}, {"question-circle", text::Help}};
    for (size_t i = 0; i < std::size(allZones); ++i) {
        auto *button = new CBtn({}, QLatin1String(looks[i].first), this);
        button->setRole(CBtn::Flat);
        button->setFocusPolicy(Qt::TabFocus); // a tap leaves the focus in the field
        button->setAccessibleName(CLoadStr(looks[i].second));
        button->setTip(button->accessibleName());
        button->hide();
        connect(button, &CBtn::clicked, this, [this, zone = allZones[i]] { emit zoneTapped(zone); });
        m_buttons.append(button);
    }
    connect(&Theme::current(), &Theme::changed, this, &CXGHeader::placeZones);
}

CBtn *CXGHeader::button(int zone) const
{
    return m_buttons[std::find(std::begin(allZones), std::end(allZones), zone) - std::begin(allZones)];
}

void CXGHeader::setTitle(const QString &title, const QString &subtitle)
{
    m_title = title;
    m_subtitle = withSpacedUnits(subtitle);
    update();
}

void CXGHeader::setZones(int zones)
{
    m_zones = zones;
    placeZones();
}

QString CXGHeader::batteryIcon(int state)
{
    switch (state) {
    case KitServices::High:
        return QStringLiteral("battery-full");
    case KitServices::Low:
        return QStringLiteral("battery-half");
    case KitServices::Charging:
        return QStringLiteral("battery-charging");
    default:
        return QStringLiteral("battery");
    }
}

void CXGHeader::SetBatteryState(int state, int percent)
{
    CBtn *battery = button(Battery);
    const QString icon = batteryIcon(state);
    if (icon != battery->iconName())
        battery->SetIcon(icon);
    const QString charge = percent < 0 ? QString() : CLoadStr(text::Percent).arg(percent);
    if (battery->property("charge").toString() == charge)
        return;
    battery->setProperty("charge", charge);
    placeZones();
}

int CXGHeader::HitTestZone(QPoint point) const
{
    for (size_t i = 0; i < std::size(allZones); ++i)
        if (!m_buttons[i]->isHidden() && m_buttons[i]->geometry().contains(point))
            return allZones[i];
    return 0;
}

void CXGHeader::placeZones()
{
    const bool isWide = Theme::current().screen() == Theme::Tablet;
    const int pitch = isWide ? 56 : 48;
    const int size = isWide ? 56 : 48;
    const int top = (height() - size) / 2 / 4 * 4;
    int right = width() - (isWide ? 4 : 4);
    for (size_t i = std::size(allZones); i-- > 0;) {
        CBtn *button = m_buttons[i];
        const bool isOn = m_zones & allZones[i];
        button->setVisible(isOn);
        if (!isOn || allZones[i] == Logo)
            continue;
        // Only a wide screen has room for the charge in percent.
        const QString charge = isWide ? button->property("charge").toString() : QString();
        button->setText(charge);
        const int width = charge.isEmpty() ? pitch : 112;
        right -= width;
        button->setGeometry(right, top, width, size);
    }
    if (m_zones & Logo)
        button(Logo)->setGeometry(0, top, size, size);
    m_titleRight = right - 4;
    update();
}

CXGHeader::Titles CXGHeader::titles() const
{
    const Theme &theme = Theme::current();
    const int left = m_zones & Logo ? 60 : 16;
    const QRect room(left, 0, m_titleRight - left, height() - 1);
    Titles result;
    for (const int size : {22, 18, 16}) {
        result.font = theme.font(size, 700);
        const QFontMetrics metrics(result.font);
        result.fits = metrics.horizontalAdvance(m_title) <= room.width();
        if (result.fits)
            break;
    }
    if (m_subtitle.isEmpty()) {
        result.title = room;
        if (!result.fits) { // without a subtitle, the title may take two lines
            const QRect box = QFontMetrics(result.font).boundingRect(room, Qt::TextWordWrap, m_title);
            result.fits = box.height() <= room.height() && box.width() <= room.width();
        }
        return result;
    }
    const bool isLong = m_subtitleWraps && !m_subtitle.startsWith(u'/')
        && !brokenAt(m_subtitle, QFontMetrics(theme.font(16)), room.width()).second.isEmpty();
    if (const QFont small = theme.font(16, 700);
        isLong && 3 * tightLine <= room.height() && QFontMetrics(small).horizontalAdvance(m_title) <= room.width()) {
        const int top = (room.height() - 3 * tightLine) / 2;
        result.font = small;
        result.title = QRect(left, top, room.width(), tightLine);
        result.subtitle = QRect(left, top + tightLine, room.width(), 2 * tightLine);
        return result;
    }
    const int titleHeight = QFontMetrics(result.font).height();
    const int subtitleHeight = QFontMetrics(theme.font(16)).height();
    if (titleHeight + subtitleHeight > room.height()) { // in a low header, title and subtitle stand side by side
        const int width = qMin(room.width(), QFontMetrics(result.font).horizontalAdvance(m_title));
        result.title = QRect(left, 0, width, room.height());
        result.subtitle = QRect(left + width + 16, 1, qMax(0, room.width() - width - 16), room.height());
        return result;
    }
    const int top = qMax(0, (room.height() - titleHeight - subtitleHeight) / 2);
    result.title = QRect(left, top, room.width(), titleHeight);
    result.subtitle = QRect(left, top + titleHeight - 1, room.width(), subtitleHeight);
    return result;
}

// Checks only the title. The subtitle often contains a name from the field, and may be elided.
QString CXGHeader::cutText() const { return titles().fits ? QString() : m_title; }

void CXGHeader::mapTexts(const std::function<QString(const QString &)> &change)
{
    setTitle(change(m_title), change(m_subtitle));
}

void CXGHeader::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.fillRect(rect(), theme.colour(Tone::Surface));
    painter.fillRect(0, height() - 1, width(), 1, theme.colour(Tone::Divider));

    const Titles place = titles();
    painter.setPen(theme.colour(Tone::Text));
    painter.setFont(place.font);
    painter.drawText(place.title, Qt::AlignLeft | Qt::AlignVCenter | (m_subtitle.isEmpty() ? Qt::TextWordWrap : 0),
        place.fits ? m_title : QFontMetrics(place.font).elidedText(m_title, Qt::ElideMiddle, place.title.width()));
    if (m_subtitle.isEmpty())
        return;
    painter.setPen(theme.colour(Tone::Soft));
    painter.setFont(theme.font(16));
    const QFontMetrics metrics(painter.font());
    const auto draw = [&](const QRect &line, const QString &text) {
        painter.drawText(line, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextDontClip,
            metrics.elidedText(text, Qt::ElideMiddle, line.width()));
    };
    if (place.subtitle.height() != 2 * tightLine)
        return draw(place.subtitle, m_subtitle);
    const auto [first, second] = brokenAt(m_subtitle, metrics, place.subtitle.width());
    const QRect line(place.subtitle.topLeft(), QSize(place.subtitle.width(), tightLine));
    draw(line, first);
    draw(line.translated(0, tightLine), second);
}
