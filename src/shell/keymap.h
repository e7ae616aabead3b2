#pragma once

#include "project/settings/programsettings.h"

#include <QString>

#include <functional>
#include <map>

/// What the surveyor can do with one key. Their order is that of the list in the settings, and the first one wins when
/// two share a key.
struct KeyAction {
    int id;
    const char *name; // in the settings file
    int text;
};

/// The keyboard shortcuts in force. The program gives each action that it can carry out a function; the others are not
/// offered.
class KeyMap {
public:
    /// Answers whether the action could run in the present bar mode; `key` is the code that called it, or 0.
    using Run = std::function<bool(int barMode, int key)>;

    explicit KeyMap(ProgramSettings::Shortcuts &settings) : m_settings(settings) { }

    static const std::vector<KeyAction> &actions();
    void bind(int action, Run run) { m_runs[action] = std::move(run); }
    bool isBound(int action) const { return m_runs.contains(action); }

    /// Runs the action of a key. False: the key is free for others.
    bool HandleKey(int key, int barMode) const;
    /// The action that the surveyor has put on the user button.
    bool RunUserButton(int barMode) const { return RunAction(m_settings.userButton, 0, barMode); }
    bool RunAction(int action, int key, int barMode) const;
    /// Whether this key stands for the action: 29 key pad, 47 accept, 48 cancel.
    bool FindShortcut(int action, int key) const;

    int keyOf(int action) const;
    static QString KeyName(int key);
    /// The key code of a Qt key, as the settings file has it; 0 for keys that cannot be bound.
    static int codeOf(int qtKey);

private:
    ProgramSettings::Shortcuts &m_settings;
    std::map<int, Run> m_runs;
};
