#pragma once

#include <QStringList>
#include <functional>

class QWidget;

/// Checks screens as a reviewer would. A test of a window is one line:
///     EXPECT_EQ(screencheck::run("store-point", [] { StorePointDialog().DoModal(); }), QStringList());
/// It shows the window at 480x800, 800x480 and 1280x800, in light and dark colours, then with texts 30 % longer, and
/// returns what is wrong. If the environment variable QUILLMARK_PICTURES names a folder, a picture of each is saved
/// there.
namespace screencheck {

/// Returns the problems of the window that `open` shows, modal or not. The check closes the window again.
QStringList run(const QString &name, const std::function<void()> &open);

/// Returns what is wrong with a window in its present state: texts that are cut off, targets that are smaller than 48
/// pixels or overlap, parts outside the window, and tops and heights off the grid of 4 pixels.
QStringList problems(const QWidget &window);

/// Makes all texts of a window 30 % longer, as in other languages.
void lengthenTexts(QWidget &window);

} // namespace screencheck
