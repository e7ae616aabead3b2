#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QFile>
#include <QFontDatabase>
#include <QPainter>
#include <QPalette>
#include <QRegularExpression>
#include <QStyleFactory>
#include <QWidget>

namespace {

struct Token {
    const char *name;
    QRgb light;
    QRgb dark;
};

// In the order of Tone.
constexpr Token tokens[] = {
    {"ground", 0xffEDF0F4, 0xff0D1115},
    {"surface", 0xffFFFFFF, 0xff1B2128},
    {"text", 0xff0C1116, 0xffF7F9FB},
    {"soft", 0xff3C4650, 0xffC5CDD6},
    {"line", 0xff7A8592, 0xff7F8B98},
    {"hair", 0xffD5DBE2, 0xff323B45},
    {"accent", 0xff0A4CC2, 0xff8FBBFF},
    {"onAccent", 0xffFFFFFF, 0xff06183A},
    {"accentSoft", 0xffDCE7FC, 0xff1F3556},
    {"good", 0xff0B6330, 0xff74E095},
    {"bad", 0xffAE1212, 0xffFFA59B},
    {"amber", 0xffFFC861, 0xffFFC861},
    {"onAmber", 0xff0C1116, 0xff0C1116},
    {"goodSoft", 0xffD3F0DB, 0xff16351F},
    {"warnSoft", 0xffFFEFCF, 0xff3D3015},
    {"badSoft", 0xffFBDEDC, 0xff472020},
};

void loadFonts()
{
    for (const char *weight : {"Regular", "Medium", "Bold"})
        QFontDatabase::addApplicationFont(QStringLiteral(":/fonts/Roboto-%1.ttf").arg(QLatin1String(weight)));
}

} // namespace

Theme &Theme::current()
{
    // The theme belongs to the application object, so that a test with its own application starts with a new one.
    Theme *theme = qApp->findChild<Theme *>(QString(), Qt::FindDirectChildrenOnly);
    return theme ? *theme : *new Theme(qApp);
}

Theme::Theme(QObject *application) : QObject(application)
{
    loadFonts();
    QApplication::setStyle(QStyleFactory::create(QStringLiteral("Fusion")));
    apply();
}

void Theme::setDark(bool dark)
{
    if (dark == m_dark)
        return;
    m_dark = dark;
    apply();
}

void Theme::setLargeFont(bool large)
{
    if (large == m_largeFont)
        return;
    m_largeFont = large;
    apply();
}

void Theme::fitScreen(QSize window)
{
    const Screen screen = window.width() >= 1100 ? Tablet : window.height() < 600 ? Landscape : Portrait;
    if (screen == m_screen)
        return;
    m_screen = screen;
    apply();
}

QColor Theme::colour(Tone tone) const
{
    const Token &token = tokens[int(tone)];
    return QColor::fromRgb(m_dark ? token.dark : token.light);
}

int Theme::textSize(int designSize) const { return m_screen == Tablet ? qRound(designSize * 1.2) : designSize; }

QFont Theme::font(int designSize, int weight) const
{
    QFont font(QStringLiteral("Roboto"));
    font.setPixelSize(textSize(designSize));
    font.setWeight(QFont::Weight(weight));
    return font;
}

void Theme::paintCard(QPainter &painter, const QRect &card) const
{
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour(Tone::Surface));
    painter.drawRoundedRect(card, radius, radius);
}

void Theme::paintField(QPainter &painter, const QWidget &field) const
{
    QPen edge(colour(field.hasFocus() ? Tone::Accent : Tone::Line), field.hasFocus() ? 3 : 2);
    if (!field.isEnabled())
        edge.setStyle(Qt::DashLine);
    painter.setPen(edge);
    painter.setBrush(colour(field.isEnabled() ? Tone::Surface : Tone::Ground));
    painter.drawRoundedRect(QRectF(field.rect()).adjusted(1.5, 1.5, -1.5, -1.5), radius - 1, radius - 1);
}

int Theme::headerHeight() const { return m_screen == Portrait ? 56 : m_screen == Landscape ? 48 : 64; }
int Theme::rowHeight() const { return m_screen == Landscape ? 56 : 64; }
int Theme::valueRowHeight() const { return m_screen == Tablet ? 64 : 48; }
int Theme::measuringBarWidth() const { return m_screen == Portrait ? 120 : m_screen == Landscape ? 128 : 168; }

void Theme::apply()
{
    QPalette palette;
    palette.setColor(QPalette::Window, colour(Tone::Ground));
    palette.setColor(QPalette::Base, colour(Tone::Surface));
    palette.setColor(QPalette::AlternateBase, colour(Tone::Ground));
    palette.setColor(QPalette::Button, colour(Tone::Surface));
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(role, colour(Tone::Text));
    palette.setColor(QPalette::PlaceholderText, colour(Tone::Soft));
    palette.setColor(QPalette::Highlight, colour(Tone::Accent));
    palette.setColor(QPalette::HighlightedText, colour(Tone::OnAccent));
    palette.setColor(QPalette::Link, colour(Tone::Accent));
    QApplication::setPalette(palette);
    QApplication::setFont(font(18));
    qApp->setStyleSheet(styleSheet());
    emit changed();
}

QString Theme::styleSheet() const
{
    QFile file(QStringLiteral(":/theme/theme.qss"));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QString sheet = QString::fromUtf8(file.readAll());
    sheet.replace(
        QLatin1String("@check"), QLatin1String(m_dark ? ":/theme/check-dark.svg" : ":/theme/check-light.svg"));
    sheet.replace(QLatin1String("@dot"), QLatin1String(m_dark ? ":/theme/dot-dark.svg" : ":/theme/dot-light.svg"));

    static const QRegularExpression marks(QStringLiteral("@([a-zA-Z]+)|\\b(\\d+)t\\b"));
    QString result;
    qsizetype end = 0;
    for (auto match = marks.globalMatch(sheet); match.hasNext();) {
        const QRegularExpressionMatch mark = match.next();
        result += QStringView(sheet).mid(end, mark.capturedStart() - end);
        end = mark.capturedEnd();
        if (mark.capturedLength(2)) {
            result += QStringLiteral("%1px").arg(textSize(mark.captured(2).toInt()));
            continue;
        }
        const auto token = std::find_if(std::begin(tokens), std::end(tokens),
            [&](const Token &candidate) { return mark.captured(1) == QLatin1String(candidate.name); });
        if (token != std::end(tokens))
            result += colour(Tone(token - std::begin(tokens))).name();
    }
    result += QStringView(sheet).mid(end);
    return result;
}

void Theme::follow(QWidget &widget) const
{
    connect(this, &Theme::changed, &widget, [&widget] {
        widget.updateGeometry();
        widget.update();
    });
}
