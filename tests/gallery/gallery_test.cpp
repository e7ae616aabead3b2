#include "galleryscreens.h"

#include "screencheck.h"

#include <QApplication>
#include <gtest/gtest.h>

class Gallery : public testing::TestWithParam<GalleryScreen> {};

TEST_P(Gallery, IsReadableAtEverySizeInBothThemesAndInLongerLanguages)
{
    EXPECT_EQ(screencheck::run(GetParam().name, GetParam().open).join('\n').toStdString(), "");
}

INSTANTIATE_TEST_SUITE_P(Screens, Gallery, testing::ValuesIn(galleryScreens()),
    [](const auto &info) { return QString(info.param.name).replace('-', '_').toStdString(); });

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
