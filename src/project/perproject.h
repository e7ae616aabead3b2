#pragma once

#include "project/projectsession.h"

#include <functional>
#include <memory>

/// An object that belongs to the open project: it is created when a project has opened and deleted when that closes, so
/// that nothing of one project can reach the next.
///     PerProject<Stakeout> m_stakeout{project, [&] { return std::make_unique<Stakeout>(points); }};
template <class T> class PerProject {
public:
    PerProject(CQuillmarkDoc &project, std::function<std::unique_ptr<T>()> make)
    {
        QObject::connect(&project, &CQuillmarkDoc::opened, &m_listener, [this, make] { m_object = make(); });
        QObject::connect(&project, &CQuillmarkDoc::closing, &m_listener, [this] { m_object.reset(); });
        if (project.isOpen())
            m_object = make();
    }

    /// Returns nullptr while no project is open.
    T *get() const { return m_object.get(); }
    T *operator->() const { return get(); }
    T &operator*() const { return *m_object; }
    explicit operator bool() const { return bool(m_object); }

private:
    std::unique_ptr<T> m_object;
    QObject m_listener;
};
