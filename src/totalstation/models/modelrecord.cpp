#include "totalstation/models/modelrecord.h"

#include <algorithm>

namespace t2 {

bool ModelRecord::HasEGL() const
{
    return guideLightOff.exists() || guideLight1.exists() || guideLight2.exists() || guideLight3.exists();
}

bool ModelRecord::reportsUnit() const
{
    return family != Family::SetBasic && family != Family::Trigger && family != Family::Plain5600;
}

int ModelRecord::GetMeasureTimeOut() const
{
    return (completeObservation.exists() ? completeObservation : distance).timeoutSeconds;
}

const Slot &ModelRecord::guideLight(int level) const
{
    return level == 1 ? guideLight1 : level == 2 ? guideLight2 : level == 3 ? guideLight3 : guideLightOff;
}

void ModelRecord::removeGuideLight()
{
    guideLightOff.use = guideLight1.use = guideLight2.use = guideLight3.use = Slot::Off;
}

const EDMEntry *ModelRecord::edmMode(int mode) const
{
    return IsValidEDMMode(mode) && edm[size_t(mode)].command.exists() ? &edm[size_t(mode)] : nullptr;
}

QString ModelRecord::GetEDMModeName(int mode) const { return edmMode(mode) ? edmMode(mode)->name : QString(); }

QString ModelRecord::GetEDMModeShortName(int mode) const
{
    return edmMode(mode) ? edmMode(mode)->shortName : QString();
}

bool ModelRecord::IsTrackingEDMMode(int mode) const { return edmMode(mode) && !edmMode(mode)->command.isSent(); }

bool ModelRecord::IsReflectorlessEDMMode(int mode) const
{
    return id == model::Disto3D || (edmMode(mode) && edmMode(mode)->isReflectorless);
}

/// Returns whether the mode is for reflective tape. Some makes call the tape "Reflector" in the mode's name.
bool ModelRecord::IsTapeEDMMode(int mode) const
{
    const QString name = GetEDMModeName(mode);
    return name.contains(u"tape", Qt::CaseInsensitive) || name.startsWith(u"Reflector -");
}

bool ModelRecord::IsPolledEDMMode(int mode) const
{
    return id == model::BasicW800 || (id == model::Rts350 && !IsTrackingEDMMode(mode));
}

bool ModelRecord::HasReflectorlessEDMMode() const
{
    return std::ranges::any_of(edm, [](const EDMEntry &mode) { return mode.command.exists() && mode.isReflectorless; });
}

QList<int> ModelRecord::listEDMModes(bool withPrism, bool withReflectorless) const
{
    QList<int> modes;
    for (int mode = 0; edmMode(mode); ++mode)
        if (IsReflectorlessEDMMode(mode) ? withReflectorless : withPrism)
            modes += mode;
    return modes;
}

} // namespace t2
