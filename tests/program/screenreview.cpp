#include "screenreview.h"

#include "shell/ui/mainframe.h"
#include "support/screencheck.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/theme/theme.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDir>
#include <QLabel>
#include <QRegularExpression>

namespace {

struct View {
    QSize size;
    bool isDark;
};
// Only one thing changes from one view to the next, because each change styles all widgets again.
constexpr View views[] = {{{480, 800}, false}, {{480, 800}, true}, {{800, 480}, true}, {{800, 480}, false},
    {{1280, 800}, false}, {{1280, 800}, true}};
constexpr int stepsOfView = 3; // change the view, let the layouts settle, check
constexpr int allSteps = int(std::size(views)) * stepsOfView;

/// Returns the captions of the screen's buttons and fields.
QStringList controlsOf(const QWidget &screen)
{
    QStringList captions;
    for (const QWidget *widget : screen.findChildren<QWidget *>()) {
        const auto *button = qobject_cast<const QAbstractButton *>(widget);
        if (!widget->isVisible())
            continue;
        if (button && !button->text().isEmpty())
            captions << '[' + button->text() + ']';
        else if (FormField::of(widget) && !button)
            captions << widget->accessibleName();
    }
    captions.removeAll(QString());
    return captions;
}

QStringList labelsOf(const QWidget &screen)
{
    QStringList texts;
    for (const QLabel *label : screen.findChildren<QLabel *>()) {
        if (label->isVisible() && !FormField::of(label))
            texts << label->text().simplified();
    }
    return texts;
}

QString lettersOf(QString text)
{
    static const QRegularExpression others("[^A-Za-z]+");
    return text.replace(others, " ").trimmed().replace(' ', '_');
}

} // namespace

const QWidget &ScreenReview::screen() const
{
    const QWidget *page = m_frame.pages().top();
    return page ? *page : m_frame;
}

QString ScreenReview::nameOfScreen() const
{
    const CXGDialog *page = m_frame.pages().top();
    const QWidget *bar = m_frame.toolbar(m_frame.GetBarMode());
    const QWidget &part = page || !bar ? screen() : *bar;
    QString name = QStringLiteral("Map-%1").arg(m_frame.GetBarMode());
    if (page && page->inherits("CPrompt"))
        name = "Prompt-" + lettersOf(labelsOf(part).join(' ')).left(48);
    else if (page)
        name = "Page-" + lettersOf(page->title()).left(32);
    const QByteArray controls = lettersOf(controlsOf(part).join(' ')).toLatin1();
    return name + '-' + QString::number(qChecksum(controls), 16);
}

bool ScreenReview::takeNextStep()
{
    if (m_name.isEmpty() && !begin())
        return false;
    const int step = m_step++;
    if (step < allSteps && step % stepsOfView == 0) {
        Theme::current().setDark(views[step / stepsOfView].isDark);
        m_frame.resize(views[step / stepsOfView].size);
    } else if (step < allSteps && step % stepsOfView == stepsOfView - 1) {
        look();
    } else if (step == allSteps) {
        end();
    } else if (step == allSteps + stepsOfView - 1) {
        m_name.clear();
    }
    return true;
}

bool ScreenReview::begin()
{
    if (QApplication::activePopupWidget())
        return false;
    const QString name = nameOfScreen();
    if (m_seen.contains(name))
        return false;
    m_seen += name;
    if (!folder().isEmpty() && QDir(folder()).exists(name + ".txt"))
        return false;
    m_name = name;
    const CXGDialog *page = m_frame.pages().top();
    m_notes = {page ? page->title() : QString(), controlsOf(screen()).join(" | "), labelsOf(screen()).join(" | ")};
    if (page && !page->helpPage().isEmpty())
        m_notes << "? " + page->helpPage();
    m_step = 0;
    m_sizeBefore = m_frame.size();
    m_wasDark = Theme::current().isDark();
    return true;
}

void ScreenReview::look()
{
    for (int depth = 0; depth < 4; ++depth)
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    const QString view = QStringLiteral("%1-%2x%3-%4")
                             .arg(m_name)
                             .arg(m_frame.width())
                             .arg(m_frame.height())
                             .arg(Theme::current().isDark() ? "dark" : "light");
    for (const QString &problem : screencheck::problems(screen())) {
        if (problem.startsWith("off the grid"))
            continue;
        m_findings << view + ": " + problem;
        m_notes << "! " + m_findings.last().simplified();
    }
    if (!folder().isEmpty() && QDir().mkpath(folder()))
        m_frame.grab().save(folder() + '/' + view + ".png");
}

void ScreenReview::end()
{
    Theme::current().setDark(m_wasDark);
    m_frame.resize(m_sizeBefore);
    if (QFile file(folder() + '/' + m_name + ".txt"); !folder().isEmpty() && file.open(QIODevice::WriteOnly))
        file.write(m_notes.join('\n').toUtf8() + '\n');
}
