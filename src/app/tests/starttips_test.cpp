#include "app/starttips.h"

#include <QTemporaryFile>
#include <gtest/gtest.h>

TEST(StartTips, ComeOneAfterTheOther)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write("~\r\nFirst\nline~~\nSecond~Third");
    file.flush();
    const QStringList tips = readStartTips(file.fileName());
    ASSERT_EQ(tips, (QStringList{"First\nline", "Second", "Third"}));
    int number = 5; // from an earlier file, which had more tips
    StartTips start(tips, number);
    EXPECT_EQ(start.current(), "First\nline");
    start.next();
    start.next();
    EXPECT_EQ(start.current(), "Third");
    start.next();
    EXPECT_EQ(number, 1);
    start.switchOff();
    EXPECT_FALSE(StartTips(tips, number).isOn());
    EXPECT_FALSE(StartTips({}, number = 1).isOn());
}
