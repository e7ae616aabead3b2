#pragma once

#include "kit/scene/scene.h"
#include "project/fileaxes.h"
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
    static constexpr int asFileSays = -1; // until a new one is read
    int lengthUnit = unit::Display; // of its numbers, where that is not the project's
    FileAxes axes = {}; // by which its numbers count
    QString replaced = {}; // the first of its former versions that had another name
    /// Other drawings, by their origins, that the surveyor has kept beside this one though they look alike, such as the
    /// floors of a house. So it is no version of theirs.
    QStringList keptBeside = {};
    bool textOn = true;
    std::optional<bool> isZeroMissing = {}; // whether height 0 stands for none; asked when it first matters
    // Of a picture
    int percent = 100; // how strongly it is drawn
    int worldFileUnit = unit::Metre; // or one of the feet; unit::Display for the project's unit
    QSize pixels = {};
    scene::Point topLeft = {}, bottomRight = {};

    Shown shown() const;
    /// With all its children.
    void show(bool isOn);
    /// One name for all versions of a drawing, each of which has taken the place of the one before.
    QString origin() const { return replaced.isEmpty() ? name : replaced; }
    /// What the surveyor reads.
    QString title() const;

    /// The text that the project's settings keep: values and the names of hidden children, parted by commas.
    QString state() const;
    /// An empty text changes nothing.
    void takeState(const QString &state);
};
