#pragma once

#include "uikit/keyid.h"

#include <QString>
#include <optional>

class CEditEx;
class CQMBaseMainFrame;
class QObject;

/// What the windows ask of the program around them. The program makes one object derived from this and keeps it as
/// long as windows are shown; a test makes its own. What CQMBaseApp and the main frame offer already is taken from
/// there; the other defaults answer like a program without instrument and map.
class KitServices {
public:
    KitServices();
    virtual ~KitServices();
    KitServices(const KitServices &) = delete;
    KitServices &operator=(const KitServices &) = delete;

    static KitServices &current();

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
    /// Whether this key is the surveyor's own key for the action: key pad, accept or cancel.
    virtual bool FindShortcut(KeyId, int /*key*/) const { return false; }
    virtual CQMBaseMainFrame *GetMainFrame() { return nullptr; }

    /// The program's own key pad is used for typing on the screen.
    virtual bool IsKeyPadEnabled() const;

    // Ways to bring a value into an edit.

    /// The ways that this program has, as bits of CEditEx::Mode; the others are not offered.
    virtual int GetFetchWays() const { return ~0; }

    /// 2: a single tap into an edit opens its choices, 3: a double tap; 0: only its button does.
    virtual int GetTapMode() const;
    /// The calculator's result with its unit; empty when there is none.
    virtual QString ShowCalculator(const QString &text, int flag);
    /// Starts a pick on the map; the answer goes to CEditEx::ModeReturn. False when there is no map to pick from.
    virtual bool StartMapPick(CEditEx *edit, int mode);
    /// Opens the list of points; the answer goes to CEditEx::ModeReturn. False when there is none.
    virtual bool StartPointList(const QString &title, const QString &text, int flag, CEditEx *edit);
    /// The name of a point chosen in the coordinate database.
    virtual std::optional<QString> ChoosePointName() { return std::nullopt; }
    /// Lets the surveyor enter a new point; its name once it is stored.
    virtual std::optional<QString> EnterNewPoint(const QString &name);
    /// Offers to store a point that the project lacks and its design has; its name once it is stored.
    virtual std::optional<QString> StoreDesignPoint(const QString & /*name*/, const QString & /*title*/) { return {}; }
    virtual bool CannotReadInstrument() const;
    virtual QString GetInstrumentWaitText() const;
    /// The edit that is told of the next reading by CEditEx::ReadingReady, or none.
    virtual void SetInstrumentReceiver(QObject *edit);
    virtual std::optional<QString> GetInstrumentReadingText();

private:
    struct Silent { };
    explicit KitServices(Silent) { }
};
