#pragma once

#include "project/settings/programsettings.h"
#include "uikit/keyid.h"

#include <QString>

#include <functional>
#include <map>

/// An action to which the surveyor can assign a key. The order is that of the list in the settings; if two actions
/// share a key, the first one counts.
struct KeyAction {
    KeyId id;
    const char *name; // name in the settings file
    int text;
};

/// The keyboard shortcuts. Each subject binds the actions that it can carry out; unbound actions are not offered.
class KeyMap {
public:
    /// Runs an action. Returns false if it cannot run in this bar mode. `key` is the code of the key that triggered it,
    /// or 0.
    using Run = std::function<bool(int barMode, int key)>;

    explicit KeyMap(ProgramSettings::Shortcuts &settings) : m_settings(settings) { }

    static const std::vector<KeyAction> &actions();
    void bind(KeyId action, Run run) { m_runs[action] = std::move(run); }
    /// Binds an action that is available only while no tool is open.
    void bindWhenIdle(KeyId action, std::function<void()> run);
    /// Sets the caption of an action whose meaning depends on the instrument. If the function returns an empty text,
    /// the standard caption is used.
    void setCaption(KeyId action, std::function<QString()> caption) { m_captions[action] = std::move(caption); }
    QString captionOf(const KeyAction &action) const;
    bool isBound(KeyId action) const { return m_runs.contains(action); }

    /// Runs the action of a key. Returns false if nothing was run, so that the key can be used otherwise.
    bool HandleKey(int key, int barMode) const;
    /// Runs the action that the surveyor has assigned to the user button.
    bool RunUserButton(int barMode) const { return RunAction(KeyId(m_settings.userButton), 0, barMode); }
    bool RunAction(KeyId action, int key, int barMode) const;
    /// Returns whether the key is assigned to the action. Dialogs ask this for key pad, accept and cancel.
    bool FindShortcut(KeyId action, int key) const;

    int keyOf(KeyId action) const;
    static QString KeyName(int key);
    /// Converts a Qt key to the key code of the settings file. Returns 0 for keys that cannot be assigned.
    static int codeOf(int qtKey);

private:
    ProgramSettings::Shortcuts &m_settings;
    std::map<KeyId, Run> m_runs;
    std::map<KeyId, std::function<QString()>> m_captions;
};
