#pragma once

#include "kit/scene/scene.h"
#include "units/unitcodes.h"

#include <QStringList>

/// A layer of the map, or a part of one that can be hidden separately.
struct RecTree {
    enum Kind { DxfFile = 4, Picture, Database, LandXmlFile, DxfLayer, FeatureCode, LandXmlCollection };
    enum Shown { Hidden, All, Partly };

    Kind kind;
    QString name; // as in the project's settings; empty for points without a code
    QString file = {};
    bool isVisible = true; // counts only if there are no children
    std::vector<RecTree> children = {};
    /// The state from the settings of a layer whose file could not be read. It is kept until the file is back or the
    /// layer is deleted.
    std::optional<QString> unreadState = {};
    scene::Key segment = 0; // of a picture or a DXF layer

    // Of a DXF file
    // The unit of the file's numbers, or unit::Display for the project's unit.
    int lengthUnit = unit::Display;
    bool textOn = true;
    // Of a picture
    int percent = 100; // opacity
    // The unit of the world file if no .prj file states one. Projects of earlier versions may have feet, or
    // unit::Display for the project's unit.
    int worldFileUnit = unit::Metre;
    QSize pixels = {};
    scene::Point topLeft = {}, bottomRight = {};

    /// Returns whether the file's numbers have a unit of their own, so that they change with the project's unit.
    bool hasOwnUnit() const { return (kind == Picture ? worldFileUnit : lengthUnit) != unit::Display; }
    Shown shown() const;
    /// Shows or hides the layer with all its children.
    void show(bool isOn);
    /// Returns the name to be shown to the surveyor.
    QString title() const;

    /// Returns the state for the project's settings: values and the names of hidden children, separated by commas.
    QString state() const;
    /// Restores the state from the project's settings. An empty text changes nothing.
    void takeState(const QString &state);
};
