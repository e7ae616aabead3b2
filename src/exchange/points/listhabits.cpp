#include "exchange/points/listhabits.h"

#include "foundation/files/inistore.h"

namespace {

const QString group = QStringLiteral("POINTLISTS");

/// Each with its key and how many there are to choose from.
template <typename Habits, typename Visit> void visitHabits(Habits &habits, const Visit &visit)
{
    visit("Fields", habits.layout, 8);
    visit("Separator", habits.separator, 2);
}

} // namespace

ListHabits readListHabits(const QString &path)
{
    IniStore file;
    file.config_setIniFileName(path);
    ListHabits habits;
    if (!file.config_openIniFile() || !file.config_loadAllGroups())
        return habits;
    visitHabits(habits, [&](const char *key, auto &habit, int count) {
        bool isNumber = false;
        const int value = file.config_getItemValue(group, key).toInt(&isNumber);
        if (isNumber && value >= 0 && value < count)
            habit = value;
    });
    return habits;
}

std::optional<Failure> writeListHabits(const QString &path, const ListHabits &habits)
{
    IniStore file;
    file.config_setIniFileName(path);
    visitHabits(habits, [&](const char *key, std::optional<int> habit, int) {
        if (habit)
            file.config_setItemIntValue(group, key, *habit);
    });
    file.config_openIniFileForWrite();
    file.config_wrtAllGroupsToIniFile();
    return file.config_closeFile();
}
