#pragma once

#include <QString>
#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

class COptionTreeModel;

/// A row of a settings tree. This class itself is a heading or a group; the derived classes have a value.
class COptionTreeItem {
public:
    enum Kind { Plain = 0, Static = 1, CheckBox = 2, ComboBox = 4, Edit = 6 };

    explicit COptionTreeItem(Kind kind = Plain) : m_kind(kind) { }
    virtual ~COptionTreeItem() = default;
    COptionTreeItem(const COptionTreeItem &) = delete;
    COptionTreeItem &operator=(const COptionTreeItem &) = delete;

    int GetItemType() const { return m_kind; }
    /// Returns the number that the tree has assigned to the row; 0 before it was inserted.
    int GetCtrlID() const { return m_number; }
    QString GetLabelText() const { return m_label; }
    void SetLabelText(const QString &text);
    /// Returns the description that is shown while the row is selected.
    QString GetInfoText() const { return m_info; }
    void SetInfoText(const QString &text);
    /// A read-only row shows a lock and cannot be edited.
    bool IsReadOnly() const { return m_isReadOnly; }
    void SetReadOnly(bool isReadOnly);
    bool IsHidden() const { return m_isHidden; }
    void SetHidden(bool isHidden);

    COptionTreeItem *GetFirstChild() const { return m_children.empty() ? nullptr : m_children.front().get(); }
    COptionTreeItem *GetNextSibling() const;
    const std::vector<std::unique_ptr<COptionTreeItem>> &children() const { return m_children; }
    /// Returns the position among the siblings, from 0.
    int row() const;

    /// Returns the value as the row shows it.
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

/// A row with a text that cannot be edited, and a number that belongs to it.
class COptionTreeItemStatic : public COptionTreeItem {
public:
    COptionTreeItemStatic() : COptionTreeItem(Static) { }
    void SetStaticText(const QString &text);
    /// Returns false, and changes nothing, while the row is not in a tree.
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
    /// Sets up the check box. Returns false before the row was inserted, and if the check box is set up already.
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
    /// Clears the list of entries. Returns false before the row was inserted.
    bool CreateComboBoxItem();
    void AddItem(const QString &text, int data);
    /// Selects the entry with the number `value`, else the one with the nearest number (the first of two equally near
    /// ones). With `isExact`, keeps the selection if no entry has that number.
    void SelectByData(int value, bool isExact = false);
    /// Returns the number of the selected entry, or -1 if none is selected.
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
        Number = 0x800, ///< the key pad starts with digits, as it does for a value with a unit
        PointName = 0x1000, ///< the surveyor can choose the name of a stored point
        MultiLine = 0x40000
    };

    COptionTreeItemEdit() : COptionTreeItem(Edit) { }
    bool CreateEditItem(int options = 0);
    int options() const { return m_options; }
    /// Sets the unit that is shown behind the value.
    void SetUnit(const QString &unit);
    QString unit() const { return m_unit; }
    /// Returns how the program understands a typed text, which the key pad shows; empty if the text cannot be read.
    using Reader = std::function<QString(const QString &typed)>;
    void SetReader(Reader reader) { m_reader = std::move(reader); }
    const Reader &reader() const { return m_reader; }
    QString GetEditText() const { return m_text; }
    void SetEditText(const QString &text);
    /// Returns the number at the beginning of the text, or 0 if there is none.
    double GetEditDouble() const;
    int GetEditInt() const { return int(GetEditLong()); }
    long GetEditLong() const;
    void SetEditDouble(double value, int decimals);
    void SetEditInt(int value) { SetEditText(QString::number(value)); }
    /// Shows `value` as text; 0 empties the field.
    void SetEditLong(long value) { SetEditText(value ? QString::number(value) : QString()); }
    QString valueText() const override;

private:
    int m_options = 0;
    Reader m_reader;
    QString m_unit;
    QString m_text;
};
