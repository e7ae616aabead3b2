#pragma once

#include <QMenu>
#include <QStringList>

/// A small menu of at most 16 texts at a place of the screen, for choosing one of several things under a finger.
class CMenuPopup {
public:
    static constexpr int maxEntries = 16;

    /// With a title the first text heads the menu and cannot be chosen. Entries are counted without it.
    void BuildMenu(const QStringList &texts, bool hasTitle = false, int checkedIndex = -1);
    /// Shows it at a place of the screen, inside its owner; below 0 means the owner's middle. The index of the chosen
    /// entry, or -1.
    int Track(int x, int y, QWidget *owner);

    const QMenu &menu() const { return m_menu; }
    /// The upper left corner: beside the place and centred on its height, but not over the owner's edges.
    static QPoint place(QPoint at, QSize menu, const QRect &owner);

private:
    QMenu m_menu;
};
