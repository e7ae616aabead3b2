#pragma once

#include "foundation/baseapp.h"
#include "uikit/keyid.h"

/// What windows ask of the program around them: all that CQMBaseApp answers, and what only windows need. The program
/// makes one object derived from this and keeps it as long as windows are shown; a test makes its own. The defaults
/// answer like a program without instrument and map.
class KitServices : public CQMBaseApp {
public:
    static KitServices &current();

    /// Knows the map, the points and the bars. Without one the frame that is returned does nothing.
    virtual CQMBaseMainFrame &GetMainFrame();

    enum BatteryState { High = 1, Low = 2, Critical = 4, Charging = 8, NoBattery = 128, Unknown = 255 };
    struct Battery {
        int state = Unknown;
        int percent = -1; ///< -1 when unknown
        QString text; ///< the state in words
    };
    virtual Battery GetBatteryState();
    virtual void ShowAboutBox() { }
    virtual void PlaySoundEvent(int) { }
    /// The folder of the help pages, with a slash at its end.
    virtual QString GetHelpFolder() const;
    /// Where the file chooser begins; empty when there is no such folder.
    virtual QString GetProjectsFolder() const { return {}; }
    /// Where a file for the office or from it was chosen last; empty for that of the project.
    virtual QString GetExchangeFolder() const { return {}; }
    virtual void SetExchangeFolder(const QString &) { }
    /// Whether this key is the surveyor's own key for the action: key pad, accept or cancel.
    virtual bool FindShortcut(KeyId, int /*key*/) const { return false; }
    /// Whether digits and letters press the entries of menu pages.
    virtual bool HasMenuKeys() const { return true; }

    /// The ways to bring a value into an edit that this program has, as bits of CEditEx::Mode; others are not offered.
    virtual int GetInputSources() const { return ~0; }
    /// Offers to store a point that the project lacks and its design has; its name once it is stored.
    virtual std::optional<QString> StoreDesignPoint(const QString & /*name*/, const QString & /*title*/) { return {}; }

    bool IsKeyPadEnabled() const override { return true; }
    bool CannotReadInstrument() const override { return true; }
};
