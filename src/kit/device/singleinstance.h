#pragma once

#include <QString>

/// A lock on a data folder that the program holds while it runs. The system releases it when the program ends, even
/// after a crash.
class SingleInstance {
public:
    explicit SingleInstance(const QString &dataFolder);
    ~SingleInstance();
    SingleInstance(const SingleInstance &) = delete;
    SingleInstance &operator=(const SingleInstance &) = delete;

    /// Returns false if another program is using the folder.
    bool isHeld() const { return m_isHeld; }

private:
    int m_file = -1;
    bool m_isHeld = false;
};
