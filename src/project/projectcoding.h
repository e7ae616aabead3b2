#pragma once

#include "coding/attributes/featuredb.h"
#include "coding/edfcfdoc.h"
#include "coding/figures.h"
#include "coding/stakinglist.h"
#include "coding/topostate.h"
#include "job/points/pointentry.h"
#include "project/projectsession.h"

/// All that feature codes bring into a project: its code list, attributes, figures and staking list, and what the next
/// point gets. Create one object, after the project's document; it opens and closes with each project.
class ProjectCoding : public QObject, public ProjectPart, private PointListener {
    Q_OBJECT

public:
    /// Borrows all of them.
    ProjectCoding(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions);
    ~ProjectCoding() override;

    CEdFcfDoc &codes() { return m_codes; }
    CFigures &figures() { return m_figures; }
    CFeatureDB &attributes() { return m_attributes; }
    TopoState &topo() { return m_topo; }
    StakingListQM &stakingList() { return m_stakingList; }

    /// Stores a single new point, from its page or directly. The point gets the attributes that were entered for it and
    /// joins the line that is being drawn, unless the surveyor chose otherwise; the name of the next point counts on
    /// from it. Without `writeRecords`, the point store writes the records.
    [[nodiscard]] std::optional<Failure> store(PointToStore point, const PointEntry::Records &writeRecords = {});

    /// Returns a warning for before these points are deleted, on what becomes of their lines and attributes; empty if
    /// there is nothing to say.
    QString warningOfDeletion(const QStringList &points) const;

    /// Redraws points and figures according to the present program settings.
    void ApplySettings();

    [[nodiscard]] std::optional<Failure> prepare(CQuillmarkDoc &project) override;
    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &project) override;
    void close() override;

private:
    [[nodiscard]] std::optional<Failure> follow(const std::vector<PointEvent> &events) override;
    void undo() override;
    void takeSettings();
    void restyle();
    void removeFormerCodes();
    void restoreLine();
    void rememberLine();

    CQuillmarkDoc &m_project;
    NDCModel &m_model;
    JobQuestions &m_questions;
    CEdFcfDoc m_codes;
    CFigures m_figures;
    CFeatureDB m_attributes;
    TopoState m_topo;
    StakingListQM m_stakingList;
    bool m_isRestylePending = false;
    bool m_isLineKnown = false; // the line being drawn belongs to this project, whose settings may remember it
};
