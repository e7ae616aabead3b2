#include "support/screencheck.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/forms/valuecard.h"
#include "uikit/ui/theme/theme.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QDir>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QResizeEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>

namespace {

QScrollArea *scrollAreaAround(const QWidget *widget)
{
    for (QWidget *parent = widget->parentWidget(); parent && !parent->isWindow(); parent = parent->parentWidget())
        if (auto *area = qobject_cast<QScrollArea *>(parent))
            return area;
    return nullptr;
}

// Returns whether the widget is a part that Qt or a larger control has placed inside itself.
bool isInnerPart(const QWidget *widget)
{
    if (qobject_cast<const QScrollBar *>(widget) || widget->objectName().startsWith(QLatin1String("qt_")))
        return true;
    for (const QWidget *parent = widget->parentWidget(); parent && !parent->isWindow(); parent = parent->parentWidget())
        if (qobject_cast<const QAbstractItemView *>(parent) || qobject_cast<const QAbstractSpinBox *>(parent)
            || qobject_cast<const QComboBox *>(parent) || qobject_cast<const QScrollBar *>(parent))
            return true;
    return false;
}

bool isTarget(const QWidget *widget)
{
    if (FormField::of(widget))
        return false; // the form field around it is the target
    return qobject_cast<const QAbstractButton *>(widget) || qobject_cast<const FormField *>(widget)
        || qobject_cast<const QLineEdit *>(widget) || qobject_cast<const QComboBox *>(widget)
        || qobject_cast<const QAbstractSpinBox *>(widget);
}

QString cutTextOf(const QWidget *widget)
{
    if (const auto *painted = dynamic_cast<const PaintsText *>(widget))
        return painted->cutText();
    if (const auto *list = qobject_cast<const QAbstractItemView *>(widget)) {
        const auto *rows = dynamic_cast<const PaintsText *>(list->itemDelegate());
        return rows ? rows->cutText() : QString();
    }
    if (const auto *label = qobject_cast<const QLabel *>(widget)) {
        const QRect room = label->contentsRect();
        const int wraps = label->wordWrap() ? Qt::TextWordWrap : 0;
        const QRect needed = label->fontMetrics().boundingRect(QRect(0, 0, room.width(), 10000), wraps, label->text());
        const QScrollArea *area = scrollAreaAround(label);
        const bool scrolls = area && area->widget() == label;
        return needed.width() > room.width() || (needed.height() > room.height() && !scrolls) ? label->text()
                                                                                              : QString();
    }
    if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
        return button->sizeHint().width() > button->width() ? button->text() : QString();
    if (const auto *edit = qobject_cast<const QLineEdit *>(widget))
        return edit->fontMetrics().horizontalAdvance(edit->displayText()) > edit->width() ? edit->text() : QString();
    if (const auto *combo = qobject_cast<const CComboEx *>(widget)) {
        const int text = QFontMetrics(Theme::current().font(20, 500)).horizontalAdvance(combo->currentText());
        return text + Theme::current().textSize(24) > combo->width() ? combo->currentText() : QString();
    }
    return {};
}

QString nameOf(const QWidget *widget)
{
    QString text = widget->accessibleName();
    if (const auto *button = qobject_cast<const QAbstractButton *>(widget); button && !button->text().isEmpty())
        text = button->text();
    return QStringLiteral("%1 \"%2\"").arg(QLatin1String(widget->metaObject()->className()), text);
}

QString rectText(const QRect &rect)
{
    return QStringLiteral("%1,%2 %3x%4").arg(rect.x()).arg(rect.y()).arg(rect.width()).arg(rect.height());
}

QString longer(const QString &text)
{
    int letters = 0;
    for (const QChar character : text) {
        if (character.isDigit())
            return text;
        letters += character.isLetter();
    }
    if (letters < 3)
        return text;
    // Each word grows, as in other languages. The blanks stay, because lines may break there.
    QStringList words = text.split(QLatin1Char(' '));
    for (QString &word : words)
        word += QStringLiteral("nensteniste").left((int(word.size()) * 3 + 9) / 10);
    return words.join(QLatin1Char(' '));
}

} // namespace

QStringList screencheck::problems(const QWidget &window)
{
    QStringList found;
    QList<std::pair<const QWidget *, QRect>> targets;
    for (const QWidget *widget : window.findChildren<QWidget *>()) {
        if (!widget->isVisibleTo(&window) || widget->window() != window.window() || isInnerPart(widget))
            continue;
        if (const QString text = cutTextOf(widget); !text.isEmpty())
            found << QStringLiteral("cut: \"%1\" in %2 %3").arg(text, nameOf(widget), rectText(widget->geometry()));

        // A widget in a scroll area is measured on the area's page, which may be higher than the window.
        const QScrollArea *area = scrollAreaAround(widget);
        if (area && !(area->widget() && area->widget()->isAncestorOf(widget)))
            area = nullptr; // the widget belongs to the frame of the area
        const QWidget *page = area ? area->widget() : &window;
        const QRect rect(widget->mapTo(page, QPoint(0, 0)), widget->size());
        const QRect limits = area ? QRect(0, 0, area->viewport()->width(), page->height()) : window.rect();
        if (!rect.isEmpty() && !limits.contains(rect))
            found << QStringLiteral("outside: %1 %2").arg(nameOf(widget), rectText(rect));

        const bool isBlock = isTarget(widget) || qobject_cast<const ValueCard *>(widget);
        if (isBlock && (rect.y() % 4 || rect.height() % 4))
            found << QStringLiteral("off the grid: %1 %2").arg(nameOf(widget), rectText(rect));
        if (!isTarget(widget))
            continue;
        if (rect.width() < Theme::smallestTarget || rect.height() < Theme::smallestTarget)
            found << QStringLiteral("small: %1 %2").arg(nameOf(widget), rectText(rect));
        for (const auto &[other, place] : std::as_const(targets))
            if (scrollAreaAround(other) == area && place.intersects(rect) && !other->isAncestorOf(widget)
                && !widget->isAncestorOf(other))
                found << QStringLiteral("over each other: %1 and %2").arg(nameOf(other), nameOf(widget));
        targets.append({widget, rect});
    }
    return found;
}

void screencheck::lengthenTexts(QWidget &window)
{
    const QList<QWidget *> widgets = window.findChildren<QWidget *>();
    for (QWidget *widget : widgets) {
        if (isInnerPart(widget))
            continue;
        if (auto *painted = dynamic_cast<PaintsText *>(widget))
            painted->mapTexts(longer);
        if (auto *label = qobject_cast<QLabel *>(widget))
            label->setText(longer(label->text()));
        const auto *key = qobject_cast<const CBtn *>(widget);
        if (auto *button = qobject_cast<QAbstractButton *>(widget); button && !(key && key->role() == CBtn::Key))
            button->setText(longer(button->text()));
    }
    for (QWidget *widget : widgets) {
        QResizeEvent again(widget->size(), widget->size());
        QApplication::sendEvent(widget, &again);
    }
    for (int depth = 0; depth < 4; ++depth) // repeated, because each widget passes the request on to its parent
        QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    QApplication::processEvents();
}

QStringList screencheck::run(const QString &name, const std::function<void()> &open)
{
    const QString folder = qEnvironmentVariable("QUILLMARK_PICTURES");
    QStringList found;
    Theme &theme = Theme::current();
    const bool wasDark = theme.isDark();
    for (const QSize size : {QSize(480, 800), QSize(800, 480), QSize(1280, 800)}) {
        for (const bool isDark : {false, true}) {
            const QString screen = QStringLiteral("%1-%2x%3-%4")
                                       .arg(name)
                                       .arg(size.width())
                                       .arg(size.height())
                                       .arg(QLatin1String(isDark ? "dark" : "light"));
            theme.setDark(isDark);
            QWidget window;
            window.resize(size);
            PageStack stack(&window);
            theme.fitScreen(size);
            window.show();
            window.activateWindow();

            bool wasSeen = false, hasReturned = false;
            const std::function<void()> look = [&] {
                if (wasSeen)
                    return;
                // `open` may process events before it shows its page. Looking too early would miss the page, which
                // would then wait for ever.
                if (!hasReturned && !stack.top()) {
                    QTimer::singleShot(10, &window, look);
                    return;
                }
                wasSeen = true;
                QApplication::processEvents();
                const auto note = [&](const QString &circumstance) {
                    for (const QString &problem : problems(window))
                        found << screen + circumstance + QStringLiteral(": ") + problem;
                };
                if (!stack.top() && window.findChildren<QWidget *>().isEmpty())
                    found << screen + QStringLiteral(": nothing was opened");
                note({});
                if (!folder.isEmpty() && QDir().mkpath(folder))
                    window.grab().save(folder + QLatin1Char('/') + screen + QStringLiteral(".png"));
                lengthenTexts(window);
                note(QStringLiteral(" (longer texts)"));
                if (!folder.isEmpty() && !isDark)
                    window.grab().save(folder + QLatin1Char('/') + screen + QStringLiteral("-long.png"));
                stack.cancelAll();
            };
            QTimer::singleShot(0, &window, look);
            open();
            hasReturned = true;
            if (!wasSeen)
                QApplication::processEvents();
            if (!wasSeen)
                look();
        }
    }
    theme.setDark(wasDark);
    return found;
}
