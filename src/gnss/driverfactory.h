#pragma once

#include "gnss/drivers/g2base.h"
#include <map>

/// Names the driver class of a receiver model; empty when no driver knows the code.
QByteArray driverClassOf(quint32 modelCode);

/// Makes drivers by model code. It knows every family; a test may add its own.
class G2DriverFactory {
public:
    using Creator = std::function<std::unique_ptr<G2Base>(G2Setup)>;

    G2DriverFactory();
    void add(const QByteArray &driverClass, Creator maker) { m_creators[driverClass] = std::move(maker); }
    bool canMake(quint32 modelCode) const { return m_creators.count(driverClassOf(modelCode)); }
    /// Null: there is no driver for the setup's model.
    std::unique_ptr<G2Base> CreateDriver(G2Setup setup) const;

private:
    std::map<QByteArray, Creator> m_creators;
};
