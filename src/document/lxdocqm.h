#pragma once

#include "document/points/hexpoints.h"
#include "document/qmcollections.h"

#include <QStringList>

#include <functional>

/// The project document: everything in a project that LandXML can hold, apart from the points and figures in the
/// project's tables.
class LXDocQM : public LXDoc {
public:
    LXDocQM();
    ~LXDocQM() override;

    void lowInit() override;
    void DeleteInternals() override;
    /// Empties the document, for use with another project.
    void Reset();
    void CacheUnload() override;

    AlignmentsCollectionQM &alignments() const { return *m_alignments; }
    GradeModelCollectionQM &gradeModels() const { return *m_gradeModels; }
    SurfacesCollectionQM &surfaces() const { return *m_surfaces; }
    PlanFeaturesCollectionQM &planFeatures() const { return *m_planFeatures; }
    ParcelsCollectionQM &parcels() const { return *m_parcels; }
    CgPointsCollectionQM &cgPoints() const { return *m_cgPoints; }
    CHexPointCollection &hexPoints() const { return *m_hexPoints; }
    FiguresCollectionQM &figures() const { return *m_figures; }
    CoordGeomCollectionQM &coordGeoms() const { return *m_coordGeoms; }
    /// Elements of files for which the program has no class, for example pipe networks and survey measurements.
    CollectionOf<KeptXml> &kept() const { return *m_kept; }

    AlignmentQM *FindAlignment(const QString &name) const;
    /// Returns a point of the project or, if it has none of this name, of the design; else nullptr.
    const CgPoint *FindPoint(const QString &name) const override;
    const CgPoint *FindDesignPoint(const QString &name) const override;

    /// Sets the drawing of the open project, which is borrowed. Documents that are only read have none.
    void setScene(scene::Scene *scene) { m_scene = scene; }
    /// Creates new segments in the drawing for the document and its collections, below `model`. `font` is the style of
    /// their texts. Call this before loading the points and the design of a project.
    void BuildSegmentTree(quint32 model, quint32 font);
    scene::Scene *scene() const override { return m_scene; }
    /// Returns an empty point set of the class that this document uses.
    virtual std::unique_ptr<CgPoints> newPointSet();
    /// Adds a top-level element to the collection for its kind, and returns it.
    Object *add(std::unique_ptr<Object> element);

    /// The LandXML version, from 1.0: that of the newest file whose content was taken over.
    QString edition() const { return m_edition; }
    void setEdition(const QString &edition) { m_edition = edition; }

    /// Gives a document without units those for a length unit of the project; see Units::forLengthUnit().
    void EnsureUnits(int lengthUnit);
    /// Sets another length unit without converting any number. Returns false if the unit is unknown or
    /// the same.
    bool setLengthUnit(int lengthUnit);
    /// Converts all numbers of the document to these units, and angles to decimal degrees.
    void convertTo(const Units &units);

    /// Converts a file's document to the units of this one, which takes over those of the file if it has none. Then
    /// recomputes the file's lengths and directions from its points.
    void adaptUnits(LXDocQM &file);
    /// Merges a file's document into this one, in this document's units. Returns the names of things that both have
    /// with different content, to tell the surveyor; this document keeps its own.
    QStringList take(std::unique_ptr<LXDocQM> file);

    /// What is written to a LandXML file, besides units, project and application.
    struct Parts {
        bool alignments = false;
        bool projectPoints = false;
        bool figures = false;
        bool pointSets = false;
        bool gradeModels = false;
        bool parcels = false;
        bool planFeatures = false;
        bool surfaces = false;
        bool roadways = false;
        bool kept = false;
        /// Returns everything that the document itself holds. The project's points and figures are in tables of their
        /// own.
        static Parts design();
    };
    /// Writes these parts to a LandXML file.
    [[nodiscard]] std::optional<Failure> SaveAsLandXML(const QString &path, const Parts &parts);
    /// Writes the whole design to the project's own file. To be called after each change.
    [[nodiscard]] std::optional<Failure> SaveDesign();
    /// Sets the project's own design file, which is named after the project. Imported files are never written to.
    void setDesignFile(const QString &path) { m_designFile = path; }
    QString designFile() const { return m_designFile; }

    /// Names this program as the one that writes the file.
    void FillApplicationRecord();

    /// Names of points that were read without their elevation, because it is no number; for points without a name, that
    /// of the object that they belong to, or of their element.
    QStringList unreadElevations;

    void toXml(FStream &out) const override;

private:
    void BuildCollectionSegments();
    void merge(Element &ours, Element &theirs, bool areSets, QStringList &conflicts);
    std::unique_ptr<Object> asOwnClass(std::unique_ptr<Object> set);
    void mergePoints(CgPoints &ours, CgPoints &theirs, QStringList &conflicts);
    std::vector<Element *> collections() const; // those that a file can fill

    std::unique_ptr<AlignmentsCollectionQM> m_alignments;
    std::unique_ptr<GradeModelCollectionQM> m_gradeModels;
    std::unique_ptr<SurfacesCollectionQM> m_surfaces;
    std::unique_ptr<PlanFeaturesCollectionQM> m_planFeatures;
    std::unique_ptr<ParcelsCollectionQM> m_parcels;
    std::unique_ptr<CgPointsCollectionQM> m_cgPoints;
    std::unique_ptr<FiguresCollectionQM> m_figures;
    std::unique_ptr<CoordGeomCollectionQM> m_coordGeoms;
    std::unique_ptr<CollectionOf<KeptXml>> m_kept;
    std::unique_ptr<CHexPointCollection> m_hexPoints;
    scene::Scene *m_scene = nullptr;
    QString m_edition = "1.0";
    QString m_designFile;
    Parts m_parts = Parts::design();
};

/// Returns the roads of a design from all of its sets.
std::vector<AlignmentQM *> allRoads(const LXDocQM &design);

/// Adds a number to the names of roads in `file` that other roads have too, there or in another set of `design`: roads
/// are found by their names alone. The file's templates follow their roads. Returns the old and new names.
std::vector<std::pair<QString, QString>> numberRepeatedRoads(LXDocQM &file, const LXDocQM *design = nullptr);
