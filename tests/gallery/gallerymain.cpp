#include "galleryscreens.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const QStringList arguments = app.arguments();
    Theme &theme = Theme::current();
    theme.setDark(arguments.contains("-dark"));
    QSize size(480, 800);
    if (const qsizetype at = arguments.indexOf("-size"); at >= 0) {
        const QStringList sides = arguments.value(at + 1).split('x');
        size = {sides.value(0).toInt(), sides.value(1).toInt()};
    }

    QWidget window;
    PageStack stack(&window);
    window.resize(size);
    window.show();

    CMenuPage menu("Gallery", "The pieces of the dialog kit", &window);
    menu.SetHeaderStyle(CXGDialog::OkCancel);
    menu.SetOkButton("Light, dark", "moon");
    menu.SetCancelButton("Exit", "box-arrow-right");
    const QList<GalleryScreen> &screens = galleryScreens();
    constexpr int first = 100; // above the return values of a page
    for (int i = 0; i < int(screens.size()); ++i)
        menu.addEntry(screens[i].title, screens[i].icon, first + i);
    for (int chosen = menu.DoModal(); chosen != CXGDialog::Cancel; chosen = menu.DoModal()) {
        if (chosen == CXGDialog::Ok)
            theme.setDark(!theme.isDark());
        else
            screens[chosen - first].open();
    }
    return 0;
}
