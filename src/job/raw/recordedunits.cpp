#include "job/raw/recordedunits.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"

std::optional<int> lengthUnitIn(const CTDSRaw &raw)
{
    std::optional<int> unit;
    const auto failure = raw.readRecords([&unit](qint64, QByteArrayView record, bool isDamaged) {
        int recorded = 0;
        if (!isDamaged && record.startsWith("MO,") && RawFields(record).number(2, "UN", recorded))
            unit = lengthUnitOfRecord(recorded);
    });
    return failure ? std::nullopt : unit;
}
