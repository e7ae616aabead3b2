#include "uikit/optiontreemodel.h"

#include <gtest/gtest.h>

namespace {

template <class Item> Item *insert(COptionTreeModel &model, COptionTreeItem *parent = nullptr)
{
    auto item = std::make_unique<Item>();
    Item *added = item.get();
    model.InsertItem(std::move(item), parent, "label");
    return added;
}

} // namespace

TEST(OptionTree, ListsSelectByNumber)
{
    COptionTreeModel model;
    auto *list = insert<COptionTreeItemComboBox>(model);
    ASSERT_TRUE(list->CreateComboBoxItem());
    EXPECT_EQ(list->GetSelectedData(), -1);
    for (const int data : {0, 10, 20})
        list->AddItem(QString::number(data), data);
    const struct {
        int value;
        bool isExact;
        int selected;
    } rows[] = {
        {14, false, 10}, {15, false, 10}, {16, false, 20}, {-2000000000, false, 0}, {2000000000, false, 20},
        {20, true, 20}, {14, true, 20}, // no entry has the number 14, so the selection stays
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.value);
        list->SelectByData(row.value, row.isExact);
        EXPECT_EQ(list->GetSelectedData(), row.selected);
    }
}

TEST(OptionTree, EditsReadTheNumberThatTheirTextBeginsWith)
{
    COptionTreeModel model;
    auto *edit = insert<COptionTreeItemEdit>(model);
    const struct {
        const char *text;
        double number;
        long whole;
    } rows[] = {
        {"12.5", 12.5, 12},
        {"2,5", 2.5, 2},
        {" +3", 3, 3},
        {"-4 m", -4, -4},
        {"abc", 0, 0},
        {"", 0, 0},
        {"infinity", 0, 0},
        {"nan", 0, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.text);
        edit->SetEditText(row.text);
        EXPECT_DOUBLE_EQ(edit->GetEditDouble(), row.number);
        EXPECT_EQ(edit->GetEditLong(), row.whole);
    }
    edit->SetEditDouble(2, 3);
    EXPECT_EQ(edit->GetEditText(), "2.000");
    edit->SetEditInt(0);
    EXPECT_EQ(edit->GetEditText(), "0");
    edit->SetEditLong(0);
    EXPECT_EQ(edit->GetEditText(), "");
    edit->CreateEditItem(COptionTreeItemEdit::Password);
    edit->SetEditText("abc");
    EXPECT_EQ(edit->valueText(), "***");
}

TEST(OptionTree, RowsGetTheirKindOnlyInATree)
{
    COptionTreeItemCheckBox outside;
    EXPECT_FALSE(outside.CreateCheckBoxItem(true));
    EXPECT_FALSE(COptionTreeItemStatic().SetStaticValue(3));
    COptionTreeModel model;
    auto *check = insert<COptionTreeItemCheckBox>(model);
    EXPECT_TRUE(check->CreateCheckBoxItem(true, COptionTreeItemCheckBox::DrawBox | COptionTreeItemCheckBox::DrawText));
    EXPECT_EQ(check->valueText(), "Checked");
    EXPECT_FALSE(check->CreateCheckBoxItem(false));
}

TEST(OptionTree, TellsItsOwnerOfEntriesAndDeletions)
{
    COptionTreeModel model;
    QStringList emitted;
    QObject::connect(&model, &COptionTreeModel::inserted,
        [&](COptionTreeItem *item) { emitted << "in" + QString::number(item->GetCtrlID()); });
    QObject::connect(&model, &COptionTreeModel::aboutToDelete,
        [&](COptionTreeItem *item) { emitted << "out" + QString::number(item ? item->GetCtrlID() : 0); });
    QObject::connect(&model, &COptionTreeModel::committed,
        [&](COptionTreeItem *item) { emitted << "set" + QString::number(item->GetCtrlID()); });

    auto *group = insert<COptionTreeItem>(model);
    auto *check = insert<COptionTreeItemCheckBox>(model, group);
    EXPECT_TRUE(model.enter(check, true));
    check->SetReadOnly(true);
    EXPECT_FALSE(model.enter(check, false));
    EXPECT_TRUE(check->GetCheck());
    EXPECT_FALSE(model.enter(group, 1));
    model.DeleteItem(group);
    EXPECT_EQ(model.rowCount(), 0);
    model.DeleteAllItems();
    EXPECT_EQ(insert<COptionTreeItem>(model)->GetCtrlID(), 2);
    EXPECT_EQ(emitted.join(' '), "in1 in2 set2 out1 out2 out0 in2");
}
