#include "shell/keymap.h"

#include <gtest/gtest.h>

TEST(KeyMap, ListsItsActionsInTheOrderOfTheSettings)
{
    const auto keys = ProgramSettings::Shortcuts::defaultKeys();
    ASSERT_EQ(keys.size(), KeyMap::actions().size());
    for (std::size_t i = 0; i < keys.size(); ++i)
        EXPECT_EQ(keys[i].name, KeyMap::actions()[i].name);
}

TEST(KeyMap, RunsTheFirstActionOfAKey)
{
    ProgramSettings::Shortcuts settings;
    KeyMap map(settings);
    QStringList ran;
    map.bind(KeyId::Measure, [&](int, int) {
        ran << "measure";
        return true;
    });
    map.bind(KeyId::KeyInPoints, [&](int mode, int) {
        ran << "store";
        return mode == 3;
    });
    EXPECT_TRUE(map.HandleKey(KeyMap::codeOf(Qt::Key_Return), 3));
    EXPECT_TRUE(map.HandleKey(KeyMap::codeOf(Qt::Key_W), 3));
    EXPECT_FALSE(map.HandleKey(KeyMap::codeOf(Qt::Key_W), 18)); // not available with this bar
    EXPECT_FALSE(map.HandleKey(KeyMap::codeOf(Qt::Key_S), 3)); // no tool has bound the action of this key
    settings.keys[20].keyCode = 13; // now two actions have the Enter key
    EXPECT_TRUE(map.HandleKey(13, 3));
    EXPECT_EQ(ran, (QStringList{"measure", "store", "store", "measure"}));
    settings.disabled = true;
    EXPECT_FALSE(map.HandleKey(13, 3));
    EXPECT_FALSE(map.FindShortcut(KeyId::Measure, 13));
}
