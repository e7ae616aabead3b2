#include "app/ui/quillmarkapp.h"
#include "app/version.h"
#include "kit/device/singleinstance.h"
#include "shell/ui/mainframe.h"
#include "text_foundation.h"

#include <QApplication>
#include <QMessageBox>
#include <QScreen>
#include <QTimer>

int main(int argc, char **argv)
{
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

    CQuillmarkApp program(folders);
    // A data collector's screen is filled; on a larger one the program is a window.
    const QSize screen = QGuiApplication::primaryScreen()->availableSize();
    program.frame().resize(screen.boundedTo(QSize(1280, 800)));
    program.frame().show();
    QTimer::singleShot(0, &program, &CQuillmarkApp::RunStartWorkflow);
    return QApplication::exec();
}
