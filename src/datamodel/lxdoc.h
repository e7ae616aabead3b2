#pragma once

#include "datamodel/parcels.h"
#include "datamodel/units.h"

class QIODevice;

// clang-format off
#define APPLICATION_ATTRIBUTES(A) \
    A(Text, Name, "name") \
    A(Text, Desc, "desc") \
    A(Text, Manufacturer, "manufacturer") \
    A(Text, Version, "version") \
    A(Text, ManufacturerURL, "manufacturerURL") \
    A(Text, TimeStamp, "timeStamp")
// clang-format on

/// A program that wrote the file, or a part of it.
class Application : public Element {
    OBJECT_ATTRIBUTES(Element, APPLICATION_ATTRIBUTES)
    explicit Application(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(Application, "Application")
};

#define PROJECT_ATTRIBUTES(A) A(Text, Name, "name") A(Text, Desc, "desc") A(State, State, "state")

class Project : public Element {
    OBJECT_ATTRIBUTES(Element, PROJECT_ATTRIBUTES)
    explicit Project(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(Project, "Project")

    FeatureCollection Feature() const { return childList<LXFeature>(); }
    /// The project's folder. It is not written to files.
    QString getDir() const { return m_dir; }
    void setDir(const QString &dir) { m_dir = dir; }

private:
    QString m_dir;
};

using UnitsCollection = CollectionOf<Units>;
using ApplicationCollection = CollectionOf<Application>;
using ProjectCollection = CollectionOf<Project>;
using RoadwaysCollection = CollectionOf<Roadways>;

// clang-format off
#define LXDOC_ATTRIBUTES(A) \
    A(Text, Date, "date") \
    A(Text, Time, "time") \
    A(Text, Version, "version") \
    A(Text, Language, "language") \
    A(Flag, ReadOnly, "readOnly") \
    A(Integer, LandXMLId, "LandXMLId") \
    A(Integer, Crc, "crc")
// clang-format on

/// The root of a LandXML document: its own attributes, and the collections that every file has.
class LXDoc : public Object {
    OBJECT_ATTRIBUTES(Object, LXDOC_ATTRIBUTES)
    LXDoc();

    /// Empties the document: each collection is replaced by a new, empty one.
    virtual void lowInit();
    /// Deletes all collections. Before the document is used again, lowInit() must create new ones.
    virtual void DeleteInternals();

    /// Returns the point of this name from the imported designs, or nullptr. Never returns one of the project's own
    /// points.
    virtual const CgPoint *FindDesignPoint(const QString &) const { return nullptr; }

    UnitsCollection &units() const { return *m_units; }
    ProjectCollection &project() const { return *m_project; }
    ApplicationCollection &application() const { return *m_application; }
    RoadwaysCollection &roadways() const { return *m_roadways; }

protected:
    /// Replaces `collection` by a new, empty one, which needs no reading to be complete.
    template <class T> void replaceByEmpty(std::unique_ptr<T> &collection)
    {
        collection = std::make_unique<T>(this);
        collection->raiseBits(complete);
    }

private:
    std::unique_ptr<UnitsCollection> m_units;
    std::unique_ptr<ProjectCollection> m_project;
    std::unique_ptr<ApplicationCollection> m_application;
    std::unique_ptr<RoadwaysCollection> m_roadways;
};

/// The list of points to be staked out. The points themselves hold their places in it; see CgPoint::GetStakeOrder().
class StakingList : public Object {
public:
    explicit StakingList(LXDoc *document) : Object(document) { }
};

/// The look of one feature code's points on the map.
class AutomapObject : public Object {
public:
    AutomapObject() : Object(nullptr, kindAutomap, newObject | complete) { }

    /// Borrows `feature` from the feature-code library.
    void setFeature(const FEATURE_CONTROL *feature) { m_feature = feature; }
    const FEATURE_CONTROL *feature() const { return m_feature; }
    /// Returns the code of the feature, or an empty text without a feature.
    QString getName() const;

private:
    const FEATURE_CONTROL *m_feature = nullptr;
};

/// Appends a block with a title to a report of calculations. The first line of `text` is the title.
void fldrpt_cogoResults(const QString &text, QIODevice &report);
