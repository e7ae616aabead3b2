#pragma once

#include "document/points/hexpoints.h"
#include "document/qmcollections.h"

#include <QStringList>

#include <functional>

/// The project document: everything of a project that LandXML can hold, besides the points and figures of its tables.
class LXDocQM : public LXDoc {
public:
    LXDocQM();
    ~LXDocQM() override;

    void lowInit() override;
    void DeleteInternals() override;
    /// Empties the document for another project.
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
    /// What files said beside all this, for instance pipe networks and survey measurements.
    CollectionOf<KeptXml> &kept() const { return *m_kept; }

    AlignmentQM *FindAlignment(const QString &name) const;
    /// Among the project's own points, then in the other sets.
    const CgPoint *FindPoint(const QString &name) const override;
    const CgPoint *FindDesignPoint(const QString &name) const override;

    /// The drawing of the open project; borrowed. Documents that are only read have none.
    void setScene(scene::Scene *scene) { m_scene = scene; }
    /// Gives the document and its collections fresh places in the drawing, below `model`; texts have the look of
    /// `font`. To be called before a project's points and design are loaded.
    void BuildSegmentTree(quint32 model, quint32 font);
    scene::Scene *scene() const override { return m_scene; }
    /// An empty point set of the kind that the program uses.
    virtual std::unique_ptr<CgPoints> newPointSet();
    /// Puts an element of the root into its collection.
    Object *add(std::unique_ptr<Object> element);

    /// The edition of LandXML, from 1.0: that of the newest file that the document took anything from.
    QString edition() const { return m_edition; }
    void setEdition(const QString &edition) { m_edition = edition; }

    /// Gives a document without units those of the project's length unit, as Units::forLengthUnit takes it.
    void EnsureUnits(int lengthUnit);
    /// Names another length unit and converts nothing. False when it is the present one.
    bool setLengthUnit(int lengthUnit);
    /// Brings every number of the document to these units, and angles to decimal degrees.
    void convertTo(const Units &units);

    /// Brings a file's document to this document's units, which are the file's when there are none yet.
    void adaptUnits(LXDocQM &file);
    /// Takes over everything from a file's document, in this document's units. Gives back the names that both had with
    /// different content, so that the surveyor hears of them.
    QStringList take(std::unique_ptr<LXDocQM> file);

    /// What a file gets besides units, project and application.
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
        /// All that the document itself holds; the project's points and figures have their tables.
        static Parts design();
    };
    /// Writes a file for other programs.
    [[nodiscard]] std::optional<Failure> SaveAsLandXML(const QString &path, const Parts &parts);
    /// Writes the whole design to the project's own file. To be called after each change.
    [[nodiscard]] std::optional<Failure> SaveDesign();
    /// The project's own file, named after the project. Imported files are never written to.
    void setDesignFile(const QString &path) { m_designFile = path; }
    QString designFile() const { return m_designFile; }

    /// This program, as the files that it writes name it.
    void FillApplicationRecord();
    QString programVersion;
    QString programWebsite;

    void toXml(FStream &out) const override;

private:
    void BuildCollectionSegments();
    void merge(Element &ours, Element &theirs, bool areSets, QStringList &conflicts);
    std::unique_ptr<Object> asOwnClass(std::unique_ptr<Object> set);
    void mergePoints(CgPoints &ours, CgPoints &theirs, QStringList &conflicts);
    std::vector<Element *> collections() const; // those that files fill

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

/// The roads of a design, whichever set they lie in.
std::vector<AlignmentQM *> allRoads(const LXDocQM &design);
