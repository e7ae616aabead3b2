#pragma once

#include "project/settings/programsettings.h"
#include "uikit/keyid.h"

#include <QString>

#include <functional>
#include <map>

/// What the surveyor can do with one key. Their order is that of the list in the settings, and the first one wins when
/// two share a key.
struct KeyAction {
    KeyId id;
    const char *name; // in the settings file
    int text;
};

/// The keyboard shortcuts in force. Each subject binds the actions that it can carry out; the others are not
/// offered.
class KeyMap {
public:
    /// Answers whether the action could run in the present bar mode; `key` is the code that called it, or 0.
    using Run = std::function<bool(int barMode, int key)>;

    explicit KeyMap(ProgramSettings::Shortcuts &settings) : m_settings(settings) { }

    static const std::vector<KeyAction> &actions();
    void bind(KeyId action, Run run) { m_runs[action] = std::move(run); }
    /// For what can be opened while no tool is.
    void bindWhenIdle(KeyId action, std::function<void()> run);
    /// For an action whose meaning depends on the instrument. An empty text stands for the usual caption.
    void setCaption(KeyId action, std::function<QString()> caption) { m_captions[action] = std::move(caption); }
    QString captionOf(const KeyAction &action) const;
    bool isBound(KeyId action) const { return m_runs.contains(action); }

    /// Runs the action of a key. False: the key is free for others.
    bool HandleKey(int key, int barMode) const;
    /// The action that the surveyor has put on the user button.
    bool RunUserButton(int barMode) const { return RunAction(KeyId(m_settings.userButton), 0, barMode); }
    bool RunAction(KeyId action, int key, int barMode) const;
    /// Whether this key stands for the action; dialogs ask for key pad, accept and cancel.
    bool FindShortcut(KeyId action, int key) const;

    int keyOf(KeyId action) const;
    static QString KeyName(int key);
    /// The key code of a Qt key, as the settings file has it; 0 for keys that cannot be bound.
    static int codeOf(int qtKey);

private:
    ProgramSettings::Shortcuts &m_settings;
    std::map<KeyId, Run> m_runs;
    std::map<KeyId, std::function<QString()>> m_captions;
};
