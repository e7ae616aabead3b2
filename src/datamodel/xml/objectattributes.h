#pragma once

#include "datamodel/xml/enumerations.h"
#include "foundation/undefined.h"

#include <QByteArrayView>
#include <QString>
#include <QVarLengthArray>

#include <span>
#include <string_view>
#include <utility>

/// The type of an attribute. For numbers it also says what they measure, so that their units can be converted.
enum class AttributeKind : quint8 {
    text,
    number,
    length,
    area,
    volume,
    angle,
    direction,
    radius,
    integer,
    positive,
    flag,
    choice
};

struct AttributeRow {
    std::string_view name; // as it stands in the file
    AttributeKind kind;
    const EnumWords *words = nullptr; // allowed words of a choice
};

/// The attributes of a class. Their numbers continue those of the base class.
struct AttributeTable {
    const AttributeTable *base;
    int begin; // number of the first row
    std::span<const AttributeRow> rows;

    int end() const { return begin + int(rows.size()); }
    const AttributeRow &row(int number) const { return number < begin ? base->row(number) : rows[number - begin]; }
    int find(QByteArrayView name) const; // -1 when there is none; names match in any letter case
};

using StoredChoice = qint16;

/// The attributes that an object has, in one block of memory. An object without attributes needs only a pointer.
class AttributeStore {
public:
    /// Numbers beyond those of all tables, for content and attributes that the program keeps without knowing them.
    enum { keptContent = 254, keptAttribute = 255 };

    AttributeStore() = default;
    AttributeStore(const AttributeStore &other) { *this = other; }
    AttributeStore(AttributeStore &&other) noexcept : m_block(std::exchange(other.m_block, nullptr)) { }
    AttributeStore &operator=(const AttributeStore &other);
    AttributeStore &operator=(AttributeStore &&other) noexcept
    {
        std::swap(m_block, other.m_block);
        return *this;
    }
    ~AttributeStore() { clear(); }

    bool has(int number) const { return find(number) != nullptr; }
    QByteArrayView bytes(int number) const;
    void set(int number, QByteArrayView value);
    void reset(int number);
    void clear();

    template <class T> T value(int number, T otherwise) const
    {
        const QByteArrayView stored = bytes(number);
        if (stored.size() == sizeof(T))
            memcpy(&otherwise, stored.data(), sizeof(T));
        return otherwise;
    }
    template <class T> void setValue(int number, T value)
    {
        set(number, {reinterpret_cast<const char *>(&value), sizeof(T)});
    }

    /// An iterator over all attributes: for (AttributeStore::Entry e = store.first(); e; e = e.next()).
    struct Entry {
        const char *at = nullptr;
        const char *end = nullptr;
        explicit operator bool() const { return at != end; }
        int number() const { return uchar(*at); }
        QByteArrayView bytes() const;
        Entry next() const;
    };
    Entry first() const;

    /// Collects attributes and stores them in one block of exactly their size. addTo() adds them to those of the store,
    /// putInto() replaces these.
    class Builder {
    public:
        void clear() { m_bytes.clear(); }
        void add(int number, QByteArrayView value);
        template <class T> void addValue(int number, T value)
        {
            add(number, {reinterpret_cast<const char *>(&value), sizeof(T)});
        }
        void addTo(AttributeStore &store) const;
        void putInto(AttributeStore &store) const;

    private:
        QVarLengthArray<char, 256> m_bytes;
    };

private:
    const char *find(int number) const;
    quint32 size() const;
    void adopt(quint32 before, QByteArrayView entries);

    char *m_block = nullptr; // total size of the entries (4 bytes), then the entries
};

/// The types of attributes for OBJECT_ATTRIBUTES: how C++ code reads and sets their values.
namespace attribute {

template <AttributeKind k> struct TextOf {
    using Value = QString;
    static constexpr AttributeRow row(const char *name) { return {name, k}; }
    static QString get(const AttributeStore &store, int number) { return QString::fromUtf8(store.bytes(number)); }
    static void set(AttributeStore &store, int number, const QString &value) { store.set(number, value.toUtf8()); }
};
using Text = TextOf<AttributeKind::text>;

/// A text attribute for which an empty text clears an existing value but creates no new attribute.
struct Filled : Text {
    static void set(AttributeStore &store, int number, const QString &value)
    {
        if (!value.isEmpty() || store.has(number))
            Text::set(store, number, value);
    }
};

template <AttributeKind k> struct NumberOf {
    using Value = double;
    static constexpr AttributeRow row(const char *name) { return {name, k}; }
    static double get(const AttributeStore &store, int number) { return store.value(number, undefined); }
    static void set(AttributeStore &store, int number, double value)
    {
        if (value == value)
            store.setValue(number, value);
        else
            store.reset(number);
    }
};
using Number = NumberOf<AttributeKind::number>;
using Length = NumberOf<AttributeKind::length>;
using Area = NumberOf<AttributeKind::area>;
using Volume = NumberOf<AttributeKind::volume>;
using Angle = NumberOf<AttributeKind::angle>;
using Direction = NumberOf<AttributeKind::direction>;
using Radius = NumberOf<AttributeKind::radius>; // may be infinite

struct Integer {
    using Value = int;
    static constexpr AttributeRow row(const char *name) { return {name, AttributeKind::integer}; }
    static int get(const AttributeStore &store, int number) { return store.value(number, 0); }
    static void set(AttributeStore &store, int number, int value) { store.setValue(number, value); }
};

/// A count or number from 1. Setting anything below 1 removes the attribute; without a value it reads as 0.
struct Positive {
    using Value = int;
    static constexpr AttributeRow row(const char *name) { return {name, AttributeKind::positive}; }
    static int get(const AttributeStore &store, int number) { return store.value(number, 0); }
    static void set(AttributeStore &store, int number, int value)
    {
        if (value > 0)
            store.setValue(number, value);
        else
            store.reset(number);
    }
};

struct Flag {
    using Value = bool;
    static constexpr AttributeRow row(const char *name) { return {name, AttributeKind::flag}; }
    static bool get(const AttributeStore &store, int number) { return store.value(number, false); }
    static void set(AttributeStore &store, int number, bool value) { store.setValue(number, value); }
};

/// A value of the enumeration `Enum`. 0 means that there is none.
template <class Enum> struct Choice {
    using Value = int;
    static constexpr AttributeRow row(const char *name) { return {name, AttributeKind::choice, &Enum::words()}; }
    static int get(const AttributeStore &store, int number) { return store.value(number, StoredChoice()); }
    static void set(AttributeStore &store, int number, int value)
    {
        if (value)
            store.setValue(number, StoredChoice(value));
        else
            store.reset(number);
    }
};
using State = Choice<EnumStateType>;

} // namespace attribute

/// Declares the attributes of a class from one list of entries A(Kind, Name, "name in the file"):
///
///     #define LINE_ATTRIBUTES(A) A(Text, Desc, "desc") A(Direction, Dir, "dir")
///     class Line : public CoordGeomType { OBJECT_ATTRIBUTES(CoordGeomType, LINE_ATTRIBUTES) ... };
///
/// Each entry defines getDir, setDir, hasValue_Dir and resetValue_Dir. Reading, writing and unit conversion use the
/// same list.
#define OBJECT_ATTRIBUTES(Base, LIST)                                                                                  \
private:                                                                                                               \
    enum { attributesBefore = Base::attributesEnd - 1, LIST(OBJECT_ATTRIBUTE_NUMBER) attributesNext };                 \
                                                                                                                       \
public:                                                                                                                \
    enum { attributesEnd = attributesNext };                                                                           \
    LIST(OBJECT_ATTRIBUTE_ACCESS)                                                                                      \
    static const AttributeTable &attributeTable()                                                                      \
    {                                                                                                                  \
        static constexpr AttributeRow rows[] = {LIST(OBJECT_ATTRIBUTE_ROW)};                                           \
        static const AttributeTable table{&Base::attributeTable(), Base::attributesEnd, rows};                         \
        return table;                                                                                                  \
    }                                                                                                                  \
    const AttributeTable &attributeRows() const override { return attributeTable(); }

#define OBJECT_ATTRIBUTE_NUMBER(Kind, Name, label) attribute##Name,
#define OBJECT_ATTRIBUTE_ROW(Kind, Name, label) attribute::Kind::row(label),
#define OBJECT_ATTRIBUTE_ACCESS(Kind, Name, label)                                                                     \
    attribute::Kind::Value get##Name() const { return attribute::Kind::get(m_attributes, attribute##Name); }           \
    void set##Name(const attribute::Kind::Value &value)                                                                \
    {                                                                                                                  \
        attribute::Kind::set(m_attributes, attribute##Name, value);                                                    \
        dropKeptAttribute(label);                                                                                      \
    }                                                                                                                  \
    bool hasValue_##Name() const { return m_attributes.has(attribute##Name); }                                         \
    void resetValue_##Name()                                                                                           \
    {                                                                                                                  \
        m_attributes.reset(attribute##Name);                                                                           \
        dropKeptAttribute(label);                                                                                      \
    }

/// Defines the name of a class's LandXML element and the creation of new objects for copies. It avoids make_unique,
/// which every file that includes the model would instantiate for each class; that would double the build time.
#define OBJECT_ELEMENT(Class, label)                                                                                   \
    const char *elementName() const override { return label; }                                                         \
    std::unique_ptr<Object> newOfSameClass() const override { return std::unique_ptr<Object>(new Class); }
