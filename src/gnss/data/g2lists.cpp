#include "gnss/data/g2lists.h"

#include "gnss/profile/g2profile.h"

namespace {

template <class List> const typename List::value_type *entryAt(const List &list, int index)
{
    return index >= 0 && index < int(list.size()) ? list.data() + index : nullptr;
}

} // namespace

const G2DataFile *G2DataFileList::GetFileAt(int index) const { return entryAt(List, index); }

void G2DataFileList::SetCurrentFile(const QString &name)
{
    bool found = false;
    for (G2DataFile &file : List) {
        file.Current = file.Name.compare(name, Qt::CaseInsensitive) == 0;
        found |= file.Current != 0;
    }
    CurrentName = found && !name.isEmpty() ? QString() : name;
}

QString G2DataFileList::GetCurrentFileName() const
{
    QString name = CurrentName;
    for (const G2DataFile &file : List)
        if (file.Current)
            name = file.Name;
    return name;
}

void G2DataFileList::Clear()
{
    MemoryTotal.reset();
    MemoryFree.reset();
    List.clear();
}

void G2DataNTRIPMountpoint::ClassifyFormat()
{
    const QString format = Format.toUpper();
    const struct {
        const char *text;
        int code;
    } formats[] = {
        {"RTCM 2", FormatRtcm2},
        {"RTCM2", FormatRtcm2},
        {"CMR", FormatCmr},
        {"LEICA", FormatLeica},
        {"LEICA4G", FormatLeica4G},
        {"LEICA 4G", FormatLeica4G},
        {"RTCM 3", FormatRtcm3},
        {"RTCM3", FormatRtcm3},
    };
    FormatCode = 0;
    for (const auto &known : formats)
        if (format.contains(QLatin1String(known.text)))
            FormatCode = known.code; // later entries are more specific
}

void G2DataNTRIPSourcetable::AddMountpoint(G2DataNTRIPMountpoint mountpoint)
{
    mountpoint.ClassifyFormat();
    List.push_back(std::move(mountpoint));
}

void G2DataNTRIPSourcetable::UpdateMountpoint(const G2DataNTRIPMountpoint &mountpoint)
{
    for (G2DataNTRIPMountpoint &known : List) {
        if (known.Mountpoint != mountpoint.Mountpoint)
            continue;
        known = mountpoint;
        known.ClassifyFormat();
    }
}

const G2DataNTRIPMountpoint *G2DataNTRIPSourcetable::FindMountpoint(const QString &name) const
{
    for (const G2DataNTRIPMountpoint &mountpoint : List)
        if (mountpoint.Mountpoint == name)
            return &mountpoint;
    return nullptr;
}

const G2DataNTRIPMountpoint *G2DataNTRIPSourcetable::GetMountpointAt(int index) const { return entryAt(List, index); }

void G2DataLBandConfig::AddBeam(const QString &name, double frequency, int longitude, const QString &description)
{
    Beams.push_back({description, frequency, longitude, name});
}

const G2DataLBandBeamConfig *G2DataLBandConfig::GetBeamAt(int index) const { return entryAt(Beams, index); }

void G2RadioChoices::Add(int value, const QString &text, int current, double frequency)
{
    List.push_back({current, value, text, frequency});
}

const G2RadioChoice *G2RadioChoices::GetAt(int index) const { return entryAt(List, index); }

bool G2RadioChoices::Select(int value)
{
    bool found = false;
    for (G2RadioChoice &choice : List) {
        choice.Current = choice.Value == value;
        found |= choice.Current != 0;
    }
    return found;
}

void G2RadioChoices::Set(int value, const QString &text)
{
    if (!Select(value))
        Add(value, text.isEmpty() ? QString::number(value) : text, 1);
}

const G2RadioChoice *G2RadioChoices::GetCurrentEntry() const
{
    const G2RadioChoice *current = nullptr;
    for (const G2RadioChoice &choice : List)
        if (choice.Current)
            current = &choice;
    return current;
}

int G2RadioChoices::GetCurrent() const
{
    const G2RadioChoice *current = GetCurrentEntry();
    return current ? current->Value : whenNone;
}
