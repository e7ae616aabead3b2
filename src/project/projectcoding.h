#pragma once

#include "coding/edfcfdoc.h"
#include "coding/figures.h"
#include "coding/stakinglist.h"
#include "coding/topostate.h"
#include "project/projectsession.h"

/// Everything that feature codes bring into a project: its code list, figures, staking list, and what the next point
/// gets. To be made once, after the project's document; it opens and closes with each project.
class ProjectCoding : public QObject, public ProjectPart {
    Q_OBJECT

public:
    /// All borrowed.
    ProjectCoding(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions);
    ~ProjectCoding() override;

    CEdFcfDoc &codes() { return m_codes; }
    CFigures &figures() { return m_figures; }
    TopoState &topo() { return m_topo; }
    StakingListQM &stakingList() { return m_stakingList; }

    /// Draws points and figures as the program settings want them now.
    void ApplySettings();

    [[nodiscard]] std::optional<Failure> prepare(CQuillmarkDoc &project) override;
    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &project) override;
    void close() override;

private:
    void takeSettings();
    void restyle();

    CQuillmarkDoc &m_project;
    NDCModel &m_model;
    CEdFcfDoc m_codes;
    CFigures m_figures;
    TopoState m_topo;
    StakingListQM m_stakingList;
    bool m_isRestylePending = false;
};
