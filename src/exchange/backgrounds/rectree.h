#pragma once

#include "kit/scene/scene.h"
#include "units/unitcodes.h"

#include <QStringList>

/// A layer of the map, or a part of one that can be hidden by itself.
struct RecTree {
    enum Kind { DxfFile = 4, Picture, Database, LandXmlFile, DxfLayer, FeatureCode, LandXmlCollection };
    enum Shown { Hidden, All, Partly };

    Kind kind;
    QString name; // as the project's settings know it; empty for points without a code
    QString file = {};
    bool isVisible = true; // of one without children
    std::vector<RecTree> children = {};
    /// The state of a layer whose file could not be read this time. It stays in the project until it is deleted.
    std::optional<QString> unreadState = {};
    scene::Key segment = 0; // of a picture or a DXF layer

    // Of a DXF file
    int lengthUnit = unit::Display; // of its numbers, where the surveyor has chosen another than the project's
    bool textOn = true;
    // Of a picture
    int percent = 100; // how strongly it is drawn
    int worldFileUnit = unit::Metre; // projects of earlier versions have feet or, as unit::Display, the project's unit
    QSize pixels = {};
    scene::Point topLeft = {}, bottomRight = {};

    Shown shown() const;
    /// With all its children.
    void show(bool isOn);
    /// What the surveyor reads.
    QString title() const;

    /// The text that the project's settings keep: values and the names of hidden children, parted by commas.
    QString state() const;
    /// An empty text changes nothing.
    void takeState(const QString &state);
};
