#include "uikit/ui/kitservices.h"

#include "foundation/baseapp.h"
#include "uikit/ui/controls/editex.h"

static KitServices *installed = nullptr;

KitServices::KitServices() { installed = this; }

KitServices::~KitServices()
{
    if (installed == this)
        installed = nullptr;
}

KitServices &KitServices::current()
{
    static KitServices defaults{Silent{}};
    return installed ? *installed : defaults;
}

KitServices::Battery KitServices::GetBatteryState() { return {}; }

QString KitServices::GetHelpFolder() const { return QStringLiteral(":/help/en/"); }

bool KitServices::IsKeyPadEnabled() const
{
    const CQMBaseApp *app = CQMBaseApp::Current();
    return !app || app->IsKeyPadEnabled();
}

int KitServices::GetTapMode() const
{
    const CQMBaseApp *app = CQMBaseApp::Current();
    return app ? app->GetTapMode() : 0;
}

QString KitServices::ShowCalculator(const QString &text, int flag)
{
    CQMBaseApp *app = CQMBaseApp::Current();
    return app ? app->ShowCalculator(text, flag) : QString();
}

bool KitServices::StartMapPick(CEditEx *edit, int mode)
{
    CQMBaseMainFrame *frame = GetMainFrame();
    if (frame)
        frame->PickFromMap(true, edit, mode);
    return frame;
}

bool KitServices::StartPointList(const QString &title, const QString &text, int flag, CEditEx *edit)
{
    CQMBaseMainFrame *frame = GetMainFrame();
    if (frame)
        frame->ShowPointList(title, text, flag, edit);
    return frame;
}

std::optional<QString> KitServices::EnterNewPoint(const QString &name)
{
    CQMBaseApp *app = CQMBaseApp::Current();
    return app ? app->EnterNewPoint(name) : std::nullopt;
}

bool KitServices::CannotReadInstrument() const
{
    const CQMBaseApp *app = CQMBaseApp::Current();
    return !app || app->CannotReadInstrument();
}

QString KitServices::GetInstrumentWaitText() const
{
    const CQMBaseApp *app = CQMBaseApp::Current();
    return app ? app->GetInstrumentWaitText() : QString();
}

void KitServices::SetInstrumentReceiver(QObject *edit)
{
    if (CQMBaseApp *app = CQMBaseApp::Current())
        app->SetInstrumentReceiver(edit);
}

std::optional<QString> KitServices::GetInstrumentReadingText()
{
    CQMBaseApp *app = CQMBaseApp::Current();
    return app ? app->GetInstrumentReadingText() : std::nullopt;
}
