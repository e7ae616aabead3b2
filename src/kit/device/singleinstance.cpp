#include "kit/device/singleinstance.h"

#include <QFile>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

SingleInstance::SingleInstance(const QString &dataFolder)
{
    const QByteArray path = QFile::encodeName(dataFolder + "/.running");
    m_file = ::open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // If the file cannot be created, the folder is not writable, so two programs cannot damage each other's files
    // there.
    m_isHeld = m_file < 0 || ::flock(m_file, LOCK_EX | LOCK_NB) == 0;
}

SingleInstance::~SingleInstance()
{
    if (m_file >= 0)
        ::close(m_file);
}
