#pragma once

#include "coding/attributes/featuredb.h"
#include "coding/edfcfdoc.h"
#include "coding/figures.h"
#include "coding/stakinglist.h"
#include "coding/topostate.h"
#include "job/points/pointentry.h"
#include "project/projectsession.h"

/// Everything that feature codes bring into a project: its code list, attributes, figures, staking list, and what the
/// next point gets. To be made once, after the project's document; it opens and closes with each project.
class ProjectCoding : public QObject, public ProjectPart, private PointListener {
    Q_OBJECT

public:
    /// All borrowed.
    ProjectCoding(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions);
    ~ProjectCoding() override;

    CEdFcfDoc &codes() { return m_codes; }
    CFigures &figures() { return m_figures; }
    CFeatureDB &attributes() { return m_attributes; }
    TopoState &topo() { return m_topo; }
    StakingListQM &stakingList() { return m_stakingList; }

    /// The one way for a single new point, by its page or at once: what was entered for it goes with it, it joins the
    /// line that is being drawn unless the surveyor has said otherwise, and the next name counts on. Without records
    /// the store words them.
    [[nodiscard]] std::optional<Failure> store(PointToStore point, const PointEntry::Records &writeRecords = {});

    /// What the surveyor should know before these points are deleted: what becomes of their lines and attributes.
    QString warningOfDeletion(const QStringList &points) const;

    /// Draws points and figures as the program settings want them now.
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
    bool m_isLineKnown = false; // the bar shows what the project's settings have, or what came since
};
