#pragma once

#include "foundation/hidpi.h"

#include <QString>
#include <QStringList>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

class QObject;
class CgPoint;
class CSvPnts_QMBase;
class TableEngine;

/// The program's colours as 0xRRGGBB. The window layer fills them from its theme.
struct structAppColours {
    std::uint32_t face = 0xEDF0F4;
    std::uint32_t headerFace = 0xEDF0F4;
    std::uint32_t text = 0x0C1116;
    std::uint32_t headerText = 0x0C1116;
    std::uint32_t buttonText = 0x0C1116;
    std::uint32_t warning = 0xC00029;
    std::uint32_t buttonFace = 0xEDF0F4;
    std::uint32_t listFace = 0xEDF0F4;
    std::uint32_t shadow = 0x7A8592;
    std::uint32_t highlight = 0xFFFFFF;
};

/// A font for buttons. Its height is in pixels of the present screen.
struct ButtonFont {
    QString family;
    int height = 0;
    bool isBold = false;
};

struct PointMenuItem {
    QString text;
    int command = 0;
};

/// The taps that open the choices of an edit. Settings files store these numbers.
enum TapMode { NoTap = 1, OneTap = 2, TwoTaps = 3 };

/// What lower layers need from the program without knowing its classes. The program's application object derives from
/// this class; the defaults do nothing. Controls and dialogs are passed as QObject.
class CQMBaseApp {
public:
    CQMBaseApp();
    virtual ~CQMBaseApp();
    CQMBaseApp(const CQMBaseApp &) = delete;
    CQMBaseApp &operator=(const CQMBaseApp &) = delete;

    /// Returns the only application object, or nullptr. Use this only in functions that get no reference to it.
    static CQMBaseApp *Current();

    CHiDpi *GetHiDpi() { return &m_hiDpi; }
    bool IsHD() const { return m_hiDpi.horizontalMultiplier() > 1; }
    bool IsHD_UseLegacyBitmap() const { return true; }

    /// Call after CHiDpi::InitScaling().
    void InitButtonFonts();
    const ButtonFont &GetBoldButtonFont() const { return m_boldButtonFont; }
    const ButtonFont &GetButtonFont() const { return m_buttonFont; }

    /// The version of the running program, empty when unknown.
    QString GetExeVersion() const;
    /// The version of a library of this installation; nullopt when it has none.
    std::optional<QString> GetDllVersion(const QString &path) const;
    /// The libraries whose versions must agree with the program's.
    QStringList GetDllList() const;
    /// Returns whether the versions are equal from their second point on: 4.2.0.15 and 5.3.0.15 are.
    static bool CompareFileVersions(const QString &a, const QString &b);

    /// Returns the calculator's result with its unit; empty if there is none.
    virtual QString ShowCalculator(const QString &text, int flag);
    virtual bool IsKeyPadEnabled() const { return false; }
    virtual void ShowKeyPad(QObject *control, bool isNumeric, bool isPassword);
    /// Returns the TapMode of edits.
    virtual int GetTapMode() const { return 0; }
    virtual const structAppColours *GetAppColours() const { return nullptr; }
    /// Returns the folder of the program's icons, pictures and sounds; empty if it is missing.
    virtual QString GetResourceModule() const { return {}; }
    virtual CSvPnts_QMBase *GetPointStoreBase() { return nullptr; }
    virtual bool IsBaseLanguage() const;
    virtual TableEngine *GetDBEngine() { return nullptr; }
    virtual double GetDisplayScale() const { return 1.0; }
    /// Returns the survey point of the project that has this name, or nullptr.
    virtual CgPoint *FindDocPoint(const QString &name);
    virtual bool CannotReadInstrument() const { return false; }
    /// Returns the latest reading of the instrument as text.
    virtual std::optional<QString> GetInstrumentReadingText() { return std::nullopt; }
    /// Sets the edit that gets the next instrument reading; nullptr for none.
    virtual void SetInstrumentReceiver(QObject *edit);
    virtual bool RestoreDialog(QObject *dialog);
    virtual bool HideDialog(QObject *dialog);
    /// Lets the surveyor enter a new point. Returns its name if it was stored.
    virtual std::optional<QString> EnterNewPoint(const QString &name);
    virtual QString GetInstrumentWaitText() const { return {}; }
    /// Returns one item for each mode that is allowed for an edit for point names.
    virtual std::vector<PointMenuItem> FillPointMenu(int modes) const;
    /// Returns the path of a picture in the folder GetResourceModule(); empty if it is missing.
    virtual QString LoadAppBitmap(int id) const;
    virtual int GetPlatformCode() const { return 0; }
    /// Returns 1 to 6 if the program uses shared libraries, 8 if it does not.
    virtual int GetLibrarySet() const { return 0; }
    /// Writes to the instrument trace if it is switched on.
    virtual void TraceText(const QString &text);
    /// Returns 1 if the progress window passes its messages to TraceText().
    virtual int GetDisplayOption() const { return 0; }
    /// Shows an error and waits until the surveyor closes it.
    virtual void ShowErrorBox(const QString &message);

private:
    CHiDpi m_hiDpi;
    ButtonFont m_boldButtonFont;
    ButtonFont m_buttonFont;
};

/// What lower layers need from the program's main window.
class CQMBaseMainFrame {
public:
    virtual ~CQMBaseMainFrame() = default;

    virtual int GetBarMode() const { return 0; }
    /// Returns the bar that is waiting for a pick on the map, or nullptr.
    virtual QObject *GetPickBar() { return nullptr; }
    /// Starts a pick on the map for an edit, which receives what is picked. Returns false if nothing can be picked.
    virtual bool PickFromMap(QObject *edit, int kind);
    /// Opens the list of points for an edit, which receives the chosen name. Returns false if there is no list.
    virtual bool ShowPointList(const QString &title, const QString &text, QObject *edit);
    virtual void SetBarMode(int mode);
    virtual void UpdateToolbars() { }
    /// Returns the name of the chosen point; nullopt if the surveyor cancels.
    virtual std::optional<QString> ChoosePointFromDatabase() { return std::nullopt; }
    /// Stores the window that blocks the frame, unless another window already does.
    virtual void SetBlockingWindow(QObject *window);
    virtual void ReleaseBlockingWindow(QObject *window);
};

/// Shows up to three texts below each other as one error: the operation, the problem and the details. Returns false if
/// all are empty.
bool err_box(const QString &text1, const QString &text2, const QString &text3);

/// Call with true before reading for a long time, and with false afterwards. Returns `isOn`.
bool show_busy(bool isOn, const QString &caption);
