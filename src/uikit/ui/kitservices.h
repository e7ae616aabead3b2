#pragma once

#include "foundation/baseapp.h"
#include "uikit/keyid.h"

/// The interface through which windows use the program around them: CQMBaseApp, extended by what only windows need. The
/// program creates one object of a derived class and keeps it as long as windows are shown; a test creates its own. The
/// default functions behave like a program without instrument and map.
class KitServices : public CQMBaseApp {
public:
    static KitServices &current();

    /// Returns the main frame, which provides the map, the points and the bars. The functions of the default frame do
    /// nothing.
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
    /// Returns the folder of the help pages, with a slash at its end.
    virtual QString GetHelpFolder() const;
    /// Returns the folder in which the file chooser starts; empty if there is none.
    virtual QString GetProjectsFolder() const { return {}; }
    /// Returns the folder in which a file was last exchanged with the office; empty for the project's own folder.
    virtual QString GetExchangeFolder() const { return {}; }
    virtual void SetExchangeFolder(const QString &) { }
    /// Returns whether the surveyor has assigned the key to this action. The kit asks for key pad, accept and cancel.
    virtual bool FindShortcut(KeyId, int /*key*/) const { return false; }
    /// Returns whether digits and letters press the entries of menu pages.
    virtual bool HasMenuKeys() const { return true; }

    /// Returns the sources of values that this program has, as bits of CEditEx::Mode. Fields offer no others.
    virtual int GetInputSources() const { return ~0; }
    /// Offers to store a point that exists in the design but not in the project. Returns its name once it is stored,
    /// else nullopt.
    virtual std::optional<QString> StoreDesignPoint(const QString & /*name*/, const QString & /*title*/) { return {}; }

    bool IsKeyPadEnabled() const override { return true; }
    bool CannotReadInstrument() const override { return true; }
};
