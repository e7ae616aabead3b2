#include "foundation/baseapp.h"

#include "foundation/text.h"

#include <QCoreApplication>

static CQMBaseApp *current = nullptr;

CQMBaseApp::CQMBaseApp() : m_hiDpi(*this) { current = this; }

CQMBaseApp::~CQMBaseApp()
{
    if (current == this)
        current = nullptr;
}

CQMBaseApp *CQMBaseApp::Current() { return current; }

void CQMBaseApp::InitButtonFonts()
{
    m_boldButtonFont = {QStringLiteral("Tahoma"), m_hiDpi.ScaleY(15), true};
    m_buttonFont = {QStringLiteral("Tahoma"), m_hiDpi.ScaleY(13), false};
}

QString CQMBaseApp::GetExeVersion() const { return QCoreApplication::applicationVersion(); }

std::optional<QString> CQMBaseApp::GetDllVersion(const QString &path) const
{
    return path == baseTextLibrary ? QString::fromUtf8(baseTextVersion) : languageVersion(path);
}

QStringList CQMBaseApp::GetDllList() const
{
    QStringList list;
    if (const int set = GetLibrarySet(); set >= 1 && set <= 6)
        list = {"tvdatabase.dll", "tvgraphics.dll", "tvgraphics2.dll", "tvimage.dll", "tvmap.dll", "tvsurface.dll",
            "tvtools.dll"};
    return list << baseTextLibrary;
}

// Returns the part of the version from its second point on, or the whole text if it has fewer points.
static QString build(const QString &version)
{
    const qsizetype first = version.indexOf('.');
    const qsizetype second = first < 0 ? -1 : version.indexOf('.', first + 1);
    return second < 0 ? version : version.mid(second);
}

bool CQMBaseApp::CompareFileVersions(const QString &a, const QString &b) { return build(a) == build(b); }

bool CQMBaseApp::IsBaseLanguage() const { return !isLanguageLoaded(); }

QString CQMBaseApp::ShowCalculator(const QString &, int) { return {}; }
void CQMBaseApp::ShowKeyPad(QObject *, bool, bool) { }
CgPoint *CQMBaseApp::FindDocPoint(const QString &) { return nullptr; }
void CQMBaseApp::SetInstrumentReceiver(QObject *) { }
bool CQMBaseApp::RestoreDialog(QObject *) { return false; }
bool CQMBaseApp::HideDialog(QObject *) { return false; }
std::optional<QString> CQMBaseApp::EnterNewPoint(const QString &) { return std::nullopt; }
std::vector<PointMenuItem> CQMBaseApp::FillPointMenu(int) const { return {}; }
QString CQMBaseApp::LoadAppBitmap(int) const { return {}; }
void CQMBaseApp::TraceText(const QString &) { }
void CQMBaseApp::ShowErrorBox(const QString &) { }

bool CQMBaseMainFrame::PickFromMap(QObject *, int) { return false; }
bool CQMBaseMainFrame::ShowPointList(const QString &, const QString &, QObject *) { return false; }
void CQMBaseMainFrame::SetBarMode(int) { }
void CQMBaseMainFrame::SetBlockingWindow(QObject *) { }
void CQMBaseMainFrame::ReleaseBlockingWindow(QObject *) { }

bool err_box(const QString &text1, const QString &text2, const QString &text3)
{
    if (text1.isEmpty() && text2.isEmpty() && text3.isEmpty())
        return false;
    QString message;
    for (const QString &text : {text1, text2})
        if (!text.isEmpty())
            message += text + '\n';
    if (current)
        current->ShowErrorBox(message + text3);
    return true;
}

bool show_busy(bool isOn, const QString &) { return isOn; }
