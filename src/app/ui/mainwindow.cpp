#include "mainwindow.h"

#include "text_foundation.h"

MainWindow::MainWindow() { setWindowTitle(CLoadStr(text::ProgramName)); }
