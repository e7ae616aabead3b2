#pragma once

#include "job/jobstate.h"
#include "project/projectsession.h"
#include "units/surveycontext.h"

/// Gives typed values access to the open project: its points, its set-up, and messages to the surveyor.
class ProjectSurveyContext : public SurveyContext {
public:
    /// Borrows both; they must outlive this object.
    ProjectSurveyContext(CQuillmarkDoc &project, ProjectQuestions &questions)
        : m_project(project),
          m_questions(questions)
    {
    }

    std::optional<Pnt> FindPoint(const QString &name) const override { return m_project.points().pointRecord(name); }
    void ShowNotice(const SurveyNotice &notice) override
    {
        withHelp(notice.helpPage, [&] { m_questions.tell(notice.title, notice.message); });
    }
    TscStat *GetCurrentStation() override { return &m_project.job().station; }
    double GetScaleFactor() const override { return m_project.job().scale.cogoCalc_getScaleFactor(); }
    bool AxesPointSouth() const override { return axesPointSouth(); }

    /// Returns whether the axes point south in the coordinate system in force.
    std::function<bool()> axesPointSouth = [] { return false; };
    /// Runs `tell`, and lets its message offer this help page. Without windows, there is no help.
    std::function<void(const QString &page, const std::function<void()> &tell)> withHelp
        = [](const QString &, const std::function<void()> &tell) { tell(); };

private:
    CQuillmarkDoc &m_project;
    ProjectQuestions &m_questions;
};
