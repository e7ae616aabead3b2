#include "shell/livesettings.h"

#include "foundation/files/inistore.h"

void LiveSettings::addGroups(QObject *owner, const std::function<void(IniStore &)> &read, WriteGroups write)
{
    IniStore file;
    file.config_setIniFileName(m_file);
    if (file.config_openIniFile() && file.config_loadAllGroups())
        read(file);
    connect(this, &LiveSettings::writing, owner, std::move(write), Qt::DirectConnection);
}

bool LiveSettings::write()
{
    const auto failure = saveProgramSettings(m_file, m_values, [this](IniStore &file) { emit writing(file); });
    if (failure && !std::exchange(m_isFailureReported, true))
        emit notSaved(failure->text);
    if (!failure)
        m_isFailureReported = false;
    return !failure;
}

bool LiveSettings::saveOnRequest()
{
    m_isFailureReported = false;
    return save();
}

bool LiveSettings::save()
{
    const bool isWritten = write();
    emit changed();
    return isWritten;
}
