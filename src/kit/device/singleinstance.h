#pragma once

#include <QString>

/// Held while the program works in a data folder. It ends with the program, however that ends.
class SingleInstance {
public:
    explicit SingleInstance(const QString &dataFolder);
    ~SingleInstance();
    SingleInstance(const SingleInstance &) = delete;
    SingleInstance &operator=(const SingleInstance &) = delete;

    /// False while another program works in the folder.
    bool isHeld() const { return m_isHeld; }

private:
    int m_file = -1;
    bool m_isHeld = false;
};
