#pragma once

#include <QString>
#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

class COptionTreeModel;

/// A row of a settings tree: a heading or group, or with one of the derived kinds a value.
class COptionTreeItem {
public:
    enum Kind { Plain = 0, Static = 1, CheckBox = 2, ComboBox = 4, Edit = 6 };

    explicit COptionTreeItem(Kind kind = Plain) : m_kind(kind) { }
    virtual ~COptionTreeItem() = default;
    COptionTreeItem(const COptionTreeItem &) = delete;
    COptionTreeItem &operator=(const COptionTreeItem &) = delete;

    int GetItemType() const { return m_kind; }
    /// The number that the tree gave it, 0 before it was inserted.
    int GetCtrlID() const { return m_number; }
    QString GetLabelText() const { return m_label; }
    void SetLabelText(const QString &text);
    /// The description that stands beside or below the tree while the row is selected.
    QString GetInfoText() const { return m_info; }
    void SetInfoText(const QString &text);
    /// Shown with a lock, not editable.
    bool IsReadOnly() const { return m_isReadOnly; }
    void SetReadOnly(bool isReadOnly);
    bool IsHidden() const { return m_isHidden; }
    void SetHidden(bool isHidden);

    COptionTreeItem *GetFirstChild() const { return m_children.empty() ? nullptr : m_children.front().get(); }
    COptionTreeItem *GetNextSibling() const;
    const std::vector<std::unique_ptr<COptionTreeItem>> &children() const { return m_children; }
    /// Its place among its siblings.
    int row() const;

    /// The value as the row shows it.
    virtual QString valueText() const { return {}; }

protected:
    bool isInTree() const { return m_model; }
    void changed();

private:
    friend class COptionTreeModel;

    Kind m_kind;
    int m_number = 0;
    QString m_label;
    QString m_info;
    bool m_isReadOnly = false;
    bool m_isHidden = false;
    COptionTreeItem *m_parent = nullptr;
    COptionTreeModel *m_model = nullptr;
    std::vector<std::unique_ptr<COptionTreeItem>> m_children;
};

/// A text that cannot be edited, and a number behind it.
class COptionTreeItemStatic : public COptionTreeItem {
public:
    COptionTreeItemStatic() : COptionTreeItem(Static) { }
    void SetStaticText(const QString &text);
    /// False before the row is in a tree.
    bool SetStaticValue(int value);
    int GetStaticValue() const { return m_value; }
    QString valueText() const override { return m_text; }

private:
    QString m_text;
    int m_value = 0;
};

class COptionTreeItemCheckBox : public COptionTreeItem {
public:
    enum Option { DrawBox = 0x400, DrawText = 0x40000 };

    COptionTreeItemCheckBox() : COptionTreeItem(CheckBox) { }
    /// Once, after the row was inserted; false otherwise.
    bool CreateCheckBoxItem(bool isChecked, int options = DrawBox);
    void SetCheck(bool isChecked);
    bool GetCheck() const { return m_isChecked; }
    bool drawsBox() const { return m_options & DrawBox; }
    QString valueText() const override;

private:
    int m_options = 0;
    bool m_isChecked = false;
};

class COptionTreeItemComboBox : public COptionTreeItem {
public:
    COptionTreeItemComboBox() : COptionTreeItem(ComboBox) { }
    /// After the row was inserted; empties the list.
    bool CreateComboBoxItem();
    void AddItem(const QString &text, int data);
    /// Selects the entry with the value, else (unless exact) the nearest one, the first of equally near ones.
    void SelectByData(int value, bool isExact = false);
    /// -1 without a selection.
    int GetSelectedData() const;
    void select(int entry);
    int selected() const { return m_selected; }
    const QStringList &entries() const { return m_texts; }
    QString valueText() const override { return m_texts.value(m_selected); }

private:
    QStringList m_texts;
    std::vector<int> m_data;
    int m_selected = -1;
};

class COptionTreeItemEdit : public COptionTreeItem {
public:
    enum Option {
        DigitsOnly = 0x200,
        Password = 0x400,
        Number = 0x800, ///< the key pad begins with its digits, as it does for a value with a unit
        PointName = 0x1000, ///< the name can be fetched from the point list
        MultiLine = 0x40000
    };

    COptionTreeItemEdit() : COptionTreeItem(Edit) { }
    bool CreateEditItem(int options = 0);
    int options() const { return m_options; }
    /// Stands behind the value.
    void SetUnit(const QString &unit);
    QString unit() const { return m_unit; }
    /// How a typed text is read, for the key pad to say; empty when it cannot be read.
    using Reader = std::function<QString(const QString &typed)>;
    void SetReader(Reader reader) { m_reader = std::move(reader); }
    const Reader &reader() const { return m_reader; }
    QString GetEditText() const { return m_text; }
    void SetEditText(const QString &text);
    /// The number that the text begins with, else 0.
    double GetEditDouble() const;
    int GetEditInt() const { return int(GetEditLong()); }
    long GetEditLong() const;
    void SetEditDouble(double value, int decimals);
    void SetEditInt(int value) { SetEditText(QString::number(value)); }
    /// 0 empties the field.
    void SetEditLong(long value) { SetEditText(value ? QString::number(value) : QString()); }
    QString valueText() const override;

private:
    int m_options = 0;
    Reader m_reader;
    QString m_unit;
    QString m_text;
};
