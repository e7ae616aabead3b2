#pragma once

#include <QStringList>
#include <functional>

class QWidget;

/// Looks at a screen the way a reviewer would. A test of a window is one line:
///     EXPECT_EQ(screencheck::run("store-point", [] { StorePointDialog().DoModal(); }), QStringList());
/// It shows the window at 480x800, 800x480 and 1280x800, light and dark, then with texts 30 % longer, and answers
/// what is wrong. With QUILLMARK_PICTURES=FOLDER in the environment it saves a picture of each.
namespace screencheck {

/// The function opens the window, modal or not; it is closed again by the check.
QStringList run(const QString &name, const std::function<void()> &open);

/// What is wrong with a window as it stands: texts wider than their place, targets under 48 pixels or over each
/// other, parts outside the window, tops and heights off the grid of 4 pixels.
QStringList problems(const QWidget &window);

/// Makes every wording of a window 30 % longer, like other languages do.
void lengthenTexts(QWidget &window);

} // namespace screencheck
