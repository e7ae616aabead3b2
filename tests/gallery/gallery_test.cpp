#include "galleryscreens.h"

#include "support/screencheck.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/waitdlg.h"

#include <QApplication>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

class Gallery : public testing::TestWithParam<GalleryScreen> { };

TEST_P(Gallery, IsReadableAtEverySizeInBothThemesAndInLongerLanguages)
{
    EXPECT_EQ(screencheck::run(GetParam().name, GetParam().open).join('\n').toStdString(), "");
}

// Returns whether the screen can be left by keys alone, or by touch alone. Visits everything that Tab reaches, and
// looks for the way out among it.
static bool leaves(const GalleryScreen &screen, bool byKeys)
{
    QWidget window;
    PageStack stack(&window);
    window.resize(480, 800);
    window.show();
    window.activateWindow();
    if (!QTest::qWaitForWindowActive(&window))
        return false;
    bool isReached = false;
    bool isStuck = false;
    QTimer::singleShot(0, &window, [&] {
        QApplication::processEvents();
        CXGDialog *page = stack.top();
        const QList<QWidget *> stops = page->focusOrder();
        QList<QWidget *> visited;
        CBtn *wayOut = nullptr;
        for (int i = 0; i <= stops.size(); ++i) {
            QWidget *focus = QApplication::focusWidget();
            visited << focus;
            auto *button = qobject_cast<CBtn *>(focus);
            const bool leadsOut = button && button->isEnabled()
                && (button == page->cancelButton() || button->text() == "Done" || button->iconName() == "x-lg"
                    || button->iconName() == "arrow-left" || button->iconName() == "list");
            if (leadsOut)
                wayOut = button;
            QTest::keyClick(focus, Qt::Key_Tab);
        }
        for (QWidget *stop : stops)
            isStuck = isStuck || !visited.contains(stop);
        isReached = wayOut;
        if (wayOut && byKeys) {
            wayOut->setFocus();
            QTest::keyClick(wayOut, Qt::Key_Space);
        } else if (wayOut) {
            QTest::mouseClick(wayOut, Qt::LeftButton);
        }
        if (auto *wait = qobject_cast<CWaitDlg *>(page))
            wait->queue()->finish(); // as a worker does when it is told to stop
        QTimer::singleShot(2000, &window, [&] {
            isStuck = true;
            stack.cancelAll();
        });
    });
    screen.open();
    return isReached && !isStuck;
}

TEST_P(Gallery, CanBeUsedByKeysAloneAndByTouchAlone)
{
    EXPECT_TRUE(leaves(GetParam(), true));
    EXPECT_TRUE(leaves(GetParam(), false));
}

INSTANTIATE_TEST_SUITE_P(Screens, Gallery, testing::ValuesIn(galleryScreens()),
    [](const auto &info) { return QString(info.param.name).replace('-', '_').toStdString(); });

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
