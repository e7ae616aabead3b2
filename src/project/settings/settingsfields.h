#pragma once

#include "foundation/files/inistore.h"
#include "foundation/undefined.h"

#include <QString>

#include <optional>

/// Whether to take a value from the file if it is missing there, or 0.
enum class Take {
    WhenPresent,
    WhenNotZero,
    Always,
};

/// Reads settings from the groups of a settings file. It has the same functions as SettingsWriter, so that one list of
/// fields serves for both.
class SettingsReader {
public:
    explicit SettingsReader(const IniStore &store) : m_store(store) { }
    void group(const char *name) { m_group = QLatin1String(name); }

    void field(const char *key, QString &value, Take take = Take::WhenPresent)
    {
        const QString text = m_store.config_getItemValue(m_group, QLatin1String(key));
        if (take == Take::Always || !text.isEmpty())
            value = text;
    }
    void field(const char *key, bool &value, Take take = Take::WhenPresent)
    {
        const int stored = m_store.config_getItemBoolValue(m_group, QLatin1String(key));
        if (take == Take::Always || stored >= 0)
            value = stored == 1;
    }
    void field(const char *key, int &value, Take take = Take::WhenPresent)
    {
        const int stored = m_store.config_getItemIntValue(m_group, QLatin1String(key));
        const bool isPresent = !m_store.config_getItemValue(m_group, QLatin1String(key)).isEmpty();
        if (take == Take::Always || (take == Take::WhenPresent && isPresent) || stored != 0)
            value = stored;
    }
    void field(const char *key, std::optional<int> &value)
    {
        if (!m_store.config_getItemValue(m_group, QLatin1String(key)).isEmpty())
            value = m_store.config_getItemIntValue(m_group, QLatin1String(key));
    }
    void field(const char *key, double &value, Take = Take::WhenPresent)
    {
        const double stored = m_store.config_getItemDblValue(m_group, QLatin1String(key));
        if (isDefined(stored))
            value = stored;
    }

private:
    const IniStore &m_store;
    QString m_group;
};

class SettingsWriter {
public:
    explicit SettingsWriter(IniStore &store) : m_store(store) { }
    void group(const char *name) { m_group = QLatin1String(name); }

    void field(const char *key, const QString &value, Take = {})
    {
        // A line break would end the entry. Only texts from outside the program can have one.
        QString line = value;
        m_store.config_setItemValue(
            m_group, QLatin1String(key), line.replace(QLatin1Char('\n'), QLatin1Char(' ')).remove(QLatin1Char('\r')));
    }
    void field(const char *key, bool value, Take = {})
    {
        m_store.config_setItemBoolValue(m_group, QLatin1String(key), value);
    }
    void field(const char *key, int value, Take = {})
    {
        m_store.config_setItemIntValue(m_group, QLatin1String(key), value);
    }
    void field(const char *key, std::optional<int> value)
    {
        m_store.config_setItemValue(m_group, QLatin1String(key), value ? QString::number(*value) : QString());
    }
    void field(const char *key, double value, Take = {})
    {
        m_store.config_setItemDblValue(m_group, QLatin1String(key), toStored(value));
    }

private:
    IniStore &m_store;
    QString m_group;
};
