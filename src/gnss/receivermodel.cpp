#include "receivermodel.h"

#include "resourcetable.h"
#include <algorithm>

namespace {

template <class Array, class List>
void fill(Array &array, const List &list)
{
    std::copy_n(list.begin(), std::min<size_t>(array.size(), size_t(list.size())), array.begin());
}

ReceiverModelRecord readModel(const ResourceTable &table, int row)
{
    ReceiverModelRecord model;
    model.ModelCode = table.number(row, "ModelCode");
    model.Maker = table.text(row, "Maker");
    model.Name = table.text(row, "Name");
    model.Modes = int(table.number(row, "Modes"));
    model.Flag = int(table.number(row, "Flag"));
    model.PortOptions = table.text(row, "PortOptions").toLatin1();
    model.AutoBaud = int(table.number(row, "AutoBaud"));
    fill(model.PortNames, table.texts(row, "PortNames"));
    fill(model.InfoLabels, table.texts(row, "InfoLabels"));
    fill(model.AntennaIds, table.numbers(row, "AntennaIds"));
    return model;
}

} // namespace

const std::vector<ReceiverModelRecord> &ReceiverModelTable()
{
    static const std::vector<ReceiverModelRecord> models = [] {
        const ResourceTable table(":/gnss/receivers.tsv");
        std::vector<ReceiverModelRecord> read;
        for (int row = 0; row < table.rowCount(); ++row)
            read.push_back(readModel(table, row));
        return read;
    }();
    return models;
}

const std::vector<ReceiverMaker> &receiverMakers()
{
    static const std::vector<ReceiverMaker> makers = [] {
        const ResourceTable table(":/gnss/makers.tsv");
        std::vector<ReceiverMaker> read;
        for (int row = 0; row < table.rowCount(); ++row)
            read.push_back({table.number(row, "Code"), table.text(row, "Name")});
        return read;
    }();
    return makers;
}

const ReceiverModelRecord *findReceiverModel(quint32 modelCode)
{
    const auto &models = ReceiverModelTable();
    const auto found = std::find_if(models.begin(), models.end(),
                                    [modelCode](const auto &model) { return model.ModelCode == modelCode; });
    return found == models.end() ? nullptr : &*found;
}
