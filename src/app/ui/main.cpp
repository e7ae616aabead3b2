#include "app/ui/quillmarkapp.h"
#include "app/version.h"
#include "kit/device/singleinstance.h"
#include "shell/ui/mainframe.h"
#include "text_foundation.h"
#include "text_shell.h"
#include "uikit/ui/controls/tapguard.h"

#include <QApplication>
#include <QMessageBox>
#include <QScreen>
#include <QTimer>
#include <cstdio>

namespace {

/// Answers command-line options that do not start the program, and returns the exit code; nullopt without such an
/// option. Needs no screen.
std::optional<int> answerOptions(int argc, char **argv)
{
    for (int i = 1; i < argc; ++i) {
        const QString argument = QString::fromLocal8Bit(argv[i]);
        if (argument == "--help" || argument == "-h") {
            std::puts(qPrintable(CLoadStr(text::CommandLineHelp)));
            return 0;
        }
        if (argument == "--version") {
            std::puts(qPrintable(CLoadStr(text::ProgramName) + ' ' + programVersion()));
            return 0;
        }
        if (argument.startsWith("--")) {
            std::fprintf(stderr, "%s\n", qPrintable(CLoadStr(text::UnknownOption).arg(argument)));
            return 2;
        }
    }
    return std::nullopt;
}

} // namespace

int main(int argc, char **argv)
{
    if (const auto exitCode = answerOptions(argc, argv))
        return *exitCode;
    QApplication app(argc, argv);
    QApplication::setApplicationName(CLoadStr(text::ProgramName));
    QApplication::setApplicationVersion(programVersion());

    const DeviceFolders folders = deviceFolders(QApplication::arguments());
    if (folders.data.isEmpty()) {
        QMessageBox::critical(nullptr, CLoadStr(text::ProgramName), CLoadStr(text::NoDataFolder));
        return 1;
    }
    const SingleInstance instance(folders.data);
    if (!instance.isHeld()) {
        QMessageBox::information(
            nullptr, CLoadStr(text::ProgramName), CLoadStr(text::AlreadyRunning).arg(folders.data));
        return 1;
    }

    tapguard::setDelay(tapguard::defaultDelayMs);
    CQuillmarkApp program(folders);
    // The window fills the screen of a data collector, but not a larger one.
    const QSize screen = QGuiApplication::primaryScreen()->availableSize();
    program.frame().resize(screen.boundedTo(QSize(1280, 800)));
    program.frame().show();
    QTimer::singleShot(0, &program, &CQuillmarkApp::RunStartWorkflow);
    return QApplication::exec();
}
