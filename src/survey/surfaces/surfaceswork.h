#pragma once

#include "foundation/text.h"
#include "job/raw/rawfile.h"
#include "surface/surfacemodule.h"
#include "survey/surfaces/projectsurfaces.h"
#include "text_answers.h"
#include "text_survey_surfaces.h"

// What the sources of ProjectSurfaces share.

/// In seconds. In a longer pause the ground may have been dug or filled.
constexpr qint64 oneHour = 3600;

/// Stands between the work and the surveyor. It keeps messages for the end, and takes the progress window away before
/// anything is asked or told.
class ProjectSurfaces::Host : public SurfaceHost, public JobQuestions {
public:
    explicit Host(JobQuestions &surveyor) : m_surveyor(surveyor) { }

    void cad_alert(const QString &text) override
    {
        if (!messages.contains(text))
            messages << text;
    }
    /// In the program the module only ever asks for yes or no.
    HostAnswer cad_getstring(const QString &prompt) override
    {
        tellMessages();
        const bool isYes = askToDo(CLoadStr(text::SurfacesTitle), prompt.section(u':', 0, -2).trimmed(),
            {text::AnswerStore, text::AnswerNotNow});
        return {HostNormal, isYes ? QStringLiteral("Yes") : QStringLiteral("No")};
    }
    bool cad_usrbrk(double done) override
    {
        if (sign) {
            sign->reach(done);
            return false;
        }
        if (isWorking && makeProgress && !m_progress)
            m_progress = makeProgress();
        isCancelled |= m_progress && !m_progress(done);
        return isCancelled;
    }
    bool askToDo(const QString &title, const QString &question, Answers answers) override
    {
        m_progress = nullptr;
        return m_surveyor.askToDo(title, question, answers);
    }
    void tell(const QString &title, const QString &text) override
    {
        m_progress = nullptr;
        if (!text.isEmpty())
            m_surveyor.tell(title, text);
    }
    void tellMessages()
    {
        tell(CLoadStr(text::SurfacesTitle), std::exchange(messages, {}).join(QStringLiteral("\n\n")));
    }

    QStringList messages;
    std::function<Progress()> makeProgress;
    bool isWorking = false; // on something that the surveyor asked for
    bool isCancelled = false; // that
    ::Progress::Part *sign = nullptr; // of other work

private:
    JobQuestions &m_surveyor;
    Progress m_progress;
};

/// Work that the surveyor asked for. It starts with surfaces that are up to date, and tells its messages at the end.
/// Its progress window lets other things happen meanwhile, which must keep away from the module.
class ProjectSurfaces::Work {
public:
    explicit Work(ProjectSurfaces &owner) : m_owner(owner)
    {
        owner.readReplacedFiles();
        owner.catchUp();
        owner.m_host->isWorking = true;
    }
    Work(const Work &) = delete;
    ~Work()
    {
        m_owner.m_host->isWorking = m_owner.m_host->isCancelled = false;
        m_owner.leaveLostSurface();
        m_owner.m_catchUpTimer.start();
        emit m_owner.changed();
        m_owner.m_host->tellMessages();
    }

private:
    ProjectSurfaces &m_owner;
};
