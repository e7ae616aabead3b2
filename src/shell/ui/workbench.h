#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>
#include <typeindex>
#include <vector>

class CGPSPosition;
class CMainFrame;
class CMenuApp;
class CQuillmarkDoc;
class CQuillmarkView;
class CSurveyUtility;
class CSvPnts;
class CViewControlDlg;
class DialogQuestions;
class KeyMap;
class LiveSettings;
class MapCommands;
class NDCModel;
class NDCView;
class ProgramMapHost;
class ProjectCoding;
class ProjectCoordSys;
struct DeviceFolders;
struct JobState;
struct PointContext;
namespace geodesy {
class Dictionary;
}

/// The objects that subjects keep for as long as the program runs. They are deleted in reverse order, before the
/// project object.
class Subjects {
public:
    ~Subjects() { clear(); }

    template <class T, class... Arguments> T &make(Arguments &&...arguments)
    {
        const auto made = std::make_shared<T>(std::forward<Arguments>(arguments)...);
        m_objects.emplace_back(typeid(T), made);
        return *made;
    }
    /// Returns the object of this type; nullptr if its subject is not installed.
    template <class T> T *find() const
    {
        for (const auto &[type, object] : m_objects) {
            if (type == typeid(T))
                return static_cast<T *>(object.get());
        }
        return nullptr;
    }
    /// Like find(), for a subject that is always installed.
    template <class T> T &get() const
    {
        if (T *found = find<T>())
            return *found;
        qFatal("%s was asked for before it was installed", typeid(T).name());
    }
    void clear()
    {
        while (!m_objects.empty())
            m_objects.pop_back();
    }

private:
    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> m_objects;
};

/// What every tool works with; all of it outlives the tools. A subject joins the program with one function, which binds
/// its menu entries, keys and map commands:
///     void installCogoTools(Workbench &bench)
///     {
///         const auto inverse = [&bench] { ToolBar::of<CInverseToolbar>(bench).open(); };
///         bench.menu.bind(MenuId::Inverse, inverse);
///         bench.keys.bindWhenIdle(KeyId::Inverse, inverse);
///     }
struct Workbench {
    // The open project
    CQuillmarkDoc &project;
    CSvPnts &points;
    JobState &job;
    CSurveyUtility &units;
    ProjectCoding &coding;
    ProjectCoordSys &coordSys;
    CGPSPosition &positions;
    geodesy::Dictionary &dictionary;
    PointContext &pointContext; // for the point dialog and the point list, to which subjects add their commands

    // The map
    NDCModel &model;
    NDCView &map;
    ProgramMapHost &mapHost;
    CQuillmarkView &view;
    CViewControlDlg &viewBar;

    // What leads to the tools
    CMainFrame &frame;
    CMenuApp &menu;
    KeyMap &keys;
    MapCommands &commands;

    LiveSettings &settings;
    DialogQuestions &questions;
    const DeviceFolders &folders;

    QStringList startNotices = {}; // messages to be shown as soon as there is a window
    Subjects subjects = {};
};
