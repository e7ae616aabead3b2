// Measures the search for a code among 2,000, from a key to the painted list.
#include "foundation/files/wholefile.h"
#include "program/program.h"
#include "shell/ui/workbench.h"
#include "uikit/ui/lists/gridview.h"

#include <QApplication>
#include <QLineEdit>
#include <QTest>
#include <benchmark/benchmark.h>

namespace {

void keyInCodeList(benchmark::State &state)
{
    Program program;
    program.newProject("Site");
    QByteArray list = "KEY,DESC TEXT\n";
    for (int i = 0; i < 2000; ++i)
        list += "C" + QByteArray::number(i) + ",Kerb stone of kind " + QByteArray::number(i) + '\n';
    if (writeWholeFile(program.bench().project.MakeProjectPath("_automap.csv"), list))
        return state.SkipWithError("The list was not written");
    program.reopenProject();
    program.hand.tap("Code").at("Codes").then([&] {
        auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        // After the first letter all rows are still in the list, which is the most work.
        for (auto _ : state) {
            field->selectAll();
            QTest::keyClick(field, 'c');
            field->window()->repaint();
        }
        state.counters["rows"] = program.app.frame().pages().top()->findChild<GridView *>()->model()->rowCount();
    });
    program.hand.tap("Cancel");
    if (!program.run())
        state.SkipWithError("The list did not open");
}
BENCHMARK(keyInCodeList)->Unit(benchmark::kMillisecond)->Iterations(50);

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
