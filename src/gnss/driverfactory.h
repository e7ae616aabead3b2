#pragma once

#include "gnss/drivers/g2base.h"
#include <map>

/// Returns the name of the driver class for a receiver model; empty if no driver supports it.
QByteArray driverClassOf(quint32 modelCode);

/// Creates the driver for a receiver model. All families are registered; a test may add its own.
class G2DriverFactory {
public:
    using Creator = std::function<std::unique_ptr<G2Base>(G2Setup)>;

    G2DriverFactory();
    void add(const QByteArray &driverClass, Creator maker) { m_creators[driverClass] = std::move(maker); }
    bool canMake(quint32 modelCode) const { return m_creators.count(driverClassOf(modelCode)); }
    /// Returns nullptr if no driver supports the setup's model.
    std::unique_ptr<G2Base> CreateDriver(G2Setup setup) const;

private:
    std::map<QByteArray, Creator> m_creators;
};
