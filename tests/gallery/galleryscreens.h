#pragma once

#include <QList>
#include <QString>
#include <functional>

/// A screen of the gallery. open() shows it, and returns when it is closed.
struct GalleryScreen {
    QString name;
    QString title;
    QString icon;
    std::function<void()> open;
};

const QList<GalleryScreen> &galleryScreens();
