#pragma once

#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

/// A window for dialogs, and a way to act while a modal one is running.
class KitTest : public testing::Test {
protected:
    KitTest()
    {
        window.resize(480, 800);
        window.show();
        window.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    /// Runs the actions one after the other while a modal dialog is open, each after all waiting events have been
    /// handled.
    void runWhileShown(QList<std::function<void()>> actions)
    {
        if (actions.isEmpty())
            return;
        QTimer::singleShot(0, &window, [this, actions]() mutable {
            QApplication::processEvents();
            const auto action = actions.takeFirst();
            runWhileShown(actions);
            action();
        });
    }

    static void press(Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); }
    static void tap(QWidget *widget) { QTest::mouseClick(widget, Qt::LeftButton); }

    QWidget window;
    PageStack stack{&window};
};
