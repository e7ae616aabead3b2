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

/// A button font, its height in pixels of this screen.
struct ButtonFont {
    QString family;
    int height = 0;
    bool isBold = false;
};

struct PointMenuItem {
    QString text;
    int command = 0;
};

/// What lower layers ask of the program without knowing its classes. The program's application object derives from
/// it and answers; the defaults do nothing. Controls and dialogs travel as plain objects.
class CQMBaseApp {
public:
    CQMBaseApp();
    virtual ~CQMBaseApp();
    CQMBaseApp(const CQMBaseApp &) = delete;
    CQMBaseApp &operator=(const CQMBaseApp &) = delete;

    /// The one application object that exists, or none. For functions that are reached without it; everything else
    /// is handed what it needs.
    static CQMBaseApp *Current();

    CHiDpi *GetHiDpi() { return &m_hiDpi; }
    bool IsHD() const { return m_hiDpi.horizontalMultiplier() > 1; }
    bool IsHD_UseLegacyBitmap() const { return true; }

    /// To be called after CHiDpi::InitScaling.
    void InitButtonFonts();
    const ButtonFont &GetBoldButtonFont() const { return m_boldButtonFont; }
    const ButtonFont &GetButtonFont() const { return m_buttonFont; }

    /// The version of the running program, empty when unknown.
    QString GetExeVersion() const;
    /// The version of a library of this installation; nullopt when it has none.
    std::optional<QString> GetDllVersion(const QString &path) const;
    /// The libraries whose versions must agree with the program's.
    QStringList GetDllList() const;
    /// Compares what follows the second point: 4.2.0.15 and 5.3.0.15 agree.
    static bool CompareFileVersions(const QString &a, const QString &b);

    /// The calculator's result with its unit; empty when there is none.
    virtual QString ShowCalculator(const QString &text, int flag);
    virtual bool IsKeyPadEnabled() const { return false; }
    virtual void ShowKeyPad(QObject *control, bool isNumeric, bool isPassword);
    /// 2: a single tap opens an edit's choices, 3: a double tap.
    virtual int GetTapMode() const { return 0; }
    virtual const structAppColours *GetAppColours() const { return nullptr; }
    /// Where the program's icons, pictures and sounds lie; empty when they are missing.
    virtual QString GetResourceModule() const { return {}; }
    virtual CSvPnts_QMBase *GetPointStoreBase() { return nullptr; }
    virtual bool IsBaseLanguage() const;
    virtual TableEngine *GetDBEngine() { return nullptr; }
    virtual double GetDisplayScale() const { return 1.0; }
    /// The project document's survey point of that name.
    virtual CgPoint *FindDocPoint(const QString &name);
    virtual bool CannotReadInstrument() const { return false; }
    /// The latest reading as text.
    virtual std::optional<QString> GetInstrumentReadingText() { return std::nullopt; }
    /// The edit that gets the next instrument reading, or none.
    virtual void SetInstrumentReceiver(QObject *edit);
    virtual bool RestoreDialog(QObject *dialog);
    virtual bool HideDialog(QObject *dialog);
    /// Lets the surveyor enter a new point; its name when it was stored.
    virtual std::optional<QString> EnterNewPoint(const QString &name);
    virtual QString GetInstrumentWaitText() const { return {}; }
    /// One item for each allowed mode of a point-name edit.
    virtual std::vector<PointMenuItem> FillPointMenu(int modes) const;
    /// The file of a picture, below GetResourceModule; empty when missing.
    virtual QString LoadAppBitmap(int id) const;
    virtual int GetPlatformCode() const { return 0; }
    /// 1 to 6: the program runs on shared libraries, 8: it is self-contained.
    virtual int GetLibrarySet() const { return 0; }
    /// Writes to the instrument trace while that is on.
    virtual void TraceText(const QString &text);
    /// 1: the progress window passes its messages to TraceText.
    virtual int GetDisplayOption() const { return 0; }
    /// Shows an error and waits until it is read.
    virtual void ShowErrorBox(const QString &message);

private:
    CHiDpi m_hiDpi;
    ButtonFont m_boldButtonFont;
    ButtonFont m_buttonFont;
};

/// What lower layers ask of the program's main window.
class CQMBaseMainFrame {
public:
    virtual ~CQMBaseMainFrame() = default;

    virtual int GetBarMode() const { return 0; }
    /// The bar that hosts a running pick on the map, or none.
    virtual QObject *GetPickBar() { return nullptr; }
    /// Begins a pick on the map for an edit, which gets what was picked. False when there is nothing to pick from.
    virtual bool PickFromMap(QObject *edit, int kind);
    /// Opens the list of points for an edit, which gets the name that was chosen. False when there is none.
    virtual bool ShowPointList(const QString &title, const QString &text, QObject *edit);
    virtual void SetBarMode(int mode);
    virtual void UpdateToolbars() { }
    /// The name of the point; none when the surveyor cancels.
    virtual std::optional<QString> ChoosePointFromDatabase() { return std::nullopt; }
    /// Remembers the window that blocks the frame, unless there is one already.
    virtual void SetBlockingWindow(QObject *window);
    virtual void ReleaseBlockingWindow(QObject *window);
};

/// Shows up to three texts below each other as one error: the operation, the problem, the detail.
/// False when all are empty.
bool err_box(const QString &text1, const QString &text2, const QString &text3);

/// Called with true before a long read and with false after it; returns its first argument.
bool show_busy(bool isOn, const QString &caption);
