// Measures the time from a tap to the painted screen, and a page of scrolling in a list of 100,000 rows.
//     QT_QPA_PLATFORM=offscreen build/bench/bench_dialogs
#include "galleryscreens.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QScrollBar>
#include <QTimer>
#include <benchmark/benchmark.h>

namespace {

struct Frame {
    explicit Frame(QSize size)
    {
        window.resize(size);
        window.show();
        QApplication::processEvents();
    }
    QWidget window;
    PageStack stack{&window};
};

void open(benchmark::State &state, const GalleryScreen &screen, QSize size)
{
    Frame frame(size);
    for (auto run : state) {
        // The timer fires when everything that the opening has queued is done, including the painting.
        QTimer::singleShot(0, &frame.window, [&] {
            QApplication::sendPostedEvents();
            frame.window.repaint();
            frame.stack.cancelAll();
        });
        screen.open();
    }
}

void scroll(benchmark::State &state)
{
    Frame frame({1280, 800});
    const auto &screens = galleryScreens();
    const auto longList = std::find_if(
        screens.begin(), screens.end(), [](const GalleryScreen &screen) { return screen.name == "long-list"; });
    QTimer::singleShot(0, &frame.window, [&] {
        auto *list = frame.window.findChild<GridView *>();
        QScrollBar *bar = list->verticalScrollBar();
        for (auto run : state) {
            bar->setValue((bar->value() + 500) % bar->maximum());
            list->viewport()->repaint();
        }
        frame.stack.cancelAll();
    });
    longList->open();
}

} // namespace

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    Theme::current();
    for (const GalleryScreen &screen : galleryScreens())
        for (const QSize size : {QSize(480, 800), QSize(1280, 800)})
            benchmark::RegisterBenchmark(("open/" + screen.name + '/' + QString::number(size.width())).toLatin1(),
                [&screen, size](benchmark::State &state) { open(state, screen, size); })
                ->Unit(benchmark::kMillisecond);
    benchmark::RegisterBenchmark("scroll/100000 rows", scroll)->Unit(benchmark::kMillisecond);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
