#include "uikit/ui/controls/tapguard.h"

#include <QApplication>
#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    QApplication app(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    tapguard::setDelay(20); // SurveyorHand waits for it, but need not wait as long as a thick glove trembles
    return RUN_ALL_TESTS();
}
