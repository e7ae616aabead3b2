#pragma once

#include "document/points/cgpointqm.h"
#include "document/roads/renamedroads.h"
#include "exchange/backgrounds/designmarks.h"
#include "exchange/outcome.h"

#include <optional>

class CQuillmarkDoc;
class JobQuestions;
class NDCModel;
class RevisedParts;
class Units;
struct PointNews;

/// The LandXML layer of the open project. A file is read aside and then taken over into the project's own design file,
/// so it is not needed again. A list beside the design remembers which objects it brought.
class DesignLayer {
public:
    enum Collection { Points, Chains, Alignments, Parcels };

    /// All borrowed; the project is open, or being opened.
    DesignLayer(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions);

    /// Asks when the file's length unit is not the project's, and converts. Asks whether its roads, templates and other
    /// parts replace those of the same names. With `storesPoints` the points of a HexagonLandXML file become points of
    /// the project. The remarks name what cannot be staked.
    ExchangeOutcome bringIn(const QString &path, bool storesPoints = true, const ExchangeProgress &progress = {});
    /// Brings a file in for the layer that is there: that goes as by remove(), once the new file is read.
    ExchangeOutcome replaceBy(const QString &path, const ExchangeProgress &progress = {});
    /// Whether a file has been taken over, in this session or an earlier one.
    bool isBroughtIn() const;
    /// For a project that lists no design: the power may have failed while one was brought in. Returns the file of one
    /// that is there all the same, and forgets one that was not written yet.
    QString findUnlisted() const;
    /// The file that was taken over last; empty when the power failed before the design was written, and in projects of
    /// earlier versions.
    QString source() const;
    /// Whether another version lies in the place of the file that was taken over. True once for each.
    bool findsRevision(const QString &path) const;
    /// Of the file that was taken over last since the program started.
    const QStringList &takenRoads() const { return m_takenRoads; }
    /// The roads and other parts that come back when the layer goes.
    QStringList replacedParts() const;
    /// Takes away what the file brought. What was made or changed in the field stays, with all that it refers to, and
    /// what the file replaced comes back.
    [[nodiscard]] std::optional<Failure> remove();
    /// The roads that are to come back run through survey points, too.
    [[nodiscard]] std::optional<Failure> followPoints(const std::vector<PointNews> &news) const;

    /// Draws all of the design, also what no file brought.
    void draw();
    void setShown(Collection collection, bool isShown);
    scene::Key segmentOf(Collection collection) const;

private:
    ExchangeOutcome take(const QString &path, bool storesPoints, bool replacesLayer, const ExchangeProgress &progress);
    [[nodiscard]] std::optional<Failure> takeAway(const DesignMarks &brought, std::vector<RoadRenaming> &renamed);
    /// Asks about those that would stay beside their next versions, with what was made here for them.
    std::vector<RoadRenaming> renamedIn(const LXDocQM &file, std::vector<NamedRoad> former) const;
    DesignMarks marksOfLayer() const; // of all that goes when it is deleted
    bool isDesignWritten() const; // since the marks were
    void forgetEarlier(const RevisedParts &revised, const DesignMarks &present) const;
    [[nodiscard]] std::optional<Failure> restoreDesign(const QByteArray &xml);
    bool acceptsUnits(const LXDocQM &file) const;
    bool settleFeet(Units &theirs, const Units &ours) const;
    /// Programs that know no missing elevation write 0.
    void settleZeroHeights(const LXDocQM &file) const;
    double factorOf(const LXDocQM &file, const QString &path) const;
    /// Returns the names of what stays as it is.
    QStringList takeRevised(RevisedParts &revised) const;
    /// Writes what was taken over, or takes it out again. Points are stored when their unit factor is given.
    [[nodiscard]] std::optional<Failure> keep(const QString &path, const DesignMarks &brought,
        std::optional<double> pointFactor, RevisedParts &revised, QStringList &remarks);
    [[nodiscard]] std::optional<Failure> storeHexagonPoints(double factor, QStringList &remarks);
    Object *objectOf(Collection collection) const; // null for chains, which lie in several
    QString marksFile() const;
    QString replacedFile() const;

    CQuillmarkDoc &m_project;
    NDCModel &m_model;
    JobQuestions &m_questions;
    PointRules m_rules;
    scene::Key m_lineWork = 0;
    QStringList m_takenRoads;
};
