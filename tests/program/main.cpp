#include "uikit/ui/controls/tapguard.h"

#include <QApplication>
#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    QApplication app(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    tapguard::setDelay(20); // SurveyorHand waits for this delay, which need not be as long as for a thick glove
    return RUN_ALL_TESTS();
}
