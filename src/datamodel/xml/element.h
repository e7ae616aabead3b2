#pragma once

#include "datamodel/xml/object.h"

#include <functional>
#include <string>

/// XML that the program does not interpret: an element or text, kept as it was read and written back.
class KeptXml : public Object {
public:
    KeptXml(Object *parent, QByteArray xml);

    const char *elementName() const override { return m_name.c_str(); } // empty for text
    const QByteArray &xml() const { return m_xml; }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<KeptXml>(nullptr, m_xml); }
    void toXml(FStream &out) const override;
    void convertUnits(const UnitChange &change) override;
    /// Adds the attribute to the outermost tag, unless that already has one of this name. Text without a tag stays as
    /// it is.
    void keepAttribute(QByteArrayView name, QByteArrayView value) override;

private:
    void setXml(QByteArray xml);

    std::string m_name;
    QByteArray m_xml;
};

template <class T> class ChildList;

/// An object with child elements, which it owns. Children from a file keep their order; addChild() inserts new ones
/// where the LandXML schema wants them.
class Element : public Object {
public:
    using Object::Object;

    const std::vector<std::unique_ptr<Object>> &children() const { return m_children; }
    /// Takes ownership of `child` and inserts it where the LandXML schema wants it, or at the end if the schema does
    /// not have it.
    Object *addChild(std::unique_ptr<Object> child);
    /// Takes ownership of `child` and puts it at the end, as the file reader needs it.
    Object *appendChild(std::unique_ptr<Object> child);
    /// Removes `child` and returns it, or returns nullptr if this element does not have it.
    std::unique_ptr<Object> takeChild(const Object *child);
    std::vector<std::unique_ptr<Object>> takeChildren() { return std::exchange(m_children, {}); }
    void clearChildren() { m_children.clear(); }

    /// Returns the first child of class T, or nullptr.
    template <class T> T *child() const
    {
        for (const auto &child : m_children)
            if (const auto match = dynamic_cast<T *>(child.get()))
                return match;
        return nullptr;
    }
    /// Replaces the first child of class T by the new one, or adds it if there is none. nullptr only removes the old
    /// one.
    template <class T> T *setChild(std::unique_ptr<T> child);
    template <class T> ChildList<T> childList() const { return ChildList<T>(const_cast<Element &>(*this)); }

    void Copy(const Object &other) override;
    void keepContent(QByteArrayView xml) override;
    void keepText(QByteArrayView text) override;
    void convertUnits(const UnitChange &change) override;

protected:
    void writeContent(FStream &out) const override;

private:
    std::vector<std::unique_ptr<Object>> m_children;
};

/// Calls `visitor` for `object`, and then for all elements inside it.
void visitAll(Object &object, const std::function<void(Object &)> &visitor);

/// Returns whether the LandXML schema allows `child` in `element`. The file reader makes objects only of such children.
bool mayContain(const char *element, const char *child);

/// The children of class T of one element, in order. Changes made through this view change the element.
template <class T> class ChildList {
public:
    explicit ChildList(Element &owner) : m_owner(&owner) { }

    class Iterator {
    public:
        using Place = std::vector<std::unique_ptr<Object>>::const_iterator;
        Iterator(Place at, Place end) : m_at(at), m_end(end) { match(); }
        T *operator*() const { return m_match; }
        Iterator &operator++()
        {
            ++m_at;
            match();
            return *this;
        }
        bool operator==(const Iterator &other) const { return m_at == other.m_at; }

    private:
        void match()
        {
            for (m_match = nullptr; m_at != m_end; ++m_at)
                if ((m_match = dynamic_cast<T *>(m_at->get())))
                    return;
        }
        Place m_at, m_end;
        T *m_match = nullptr;
    };
    Iterator begin() const { return {m_owner->children().begin(), m_owner->children().end()}; }
    Iterator end() const { return {m_owner->children().end(), m_owner->children().end()}; }

    int size() const { return int(list().size()); }
    bool isEmpty() const { return begin() == end(); }
    T *first() const { return *begin(); } // nullptr if there is none
    /// Returns the children as a vector, for access by index and for loops that remove some of them.
    std::vector<T *> list() const
    {
        std::vector<T *> all;
        for (T *child : *this)
            all.push_back(child);
        return all;
    }
    T *find(const QString &name) const
    {
        const QByteArray wanted = name.toUtf8();
        for (T *child : *this)
            if (child->rawName() == wanted)
                return child;
        return nullptr;
    }

    T *append(std::unique_ptr<T> child) const
    {
        T *added = child.get();
        m_owner->addChild(std::move(child));
        return added;
    }
    void remove(T *child) const { m_owner->takeChild(child); }
    void clear() const
    {
        for (T *child : list())
            m_owner->takeChild(child);
    }

private:
    Element *m_owner;
};

template <class T> T *Element::setChild(std::unique_ptr<T> child)
{
    T *added = child.get();
    if (T *old = this->child<T>()) {
        for (auto &place : m_children)
            if (place.get() == old) {
                if (child) {
                    child->setParent(this);
                    place = std::move(child);
                } else {
                    takeChild(old);
                }
                return added;
            }
    }
    if (child)
        addChild(std::move(child));
    return added;
}

#define LXFEATURE_ATTRIBUTES(A) A(Text, Name, "name") A(Text, Code, "code") A(Text, Source, "source")

/// Additional data in LandXML's general Feature element. Its properties are kept as they were read.
class LXFeature : public Element {
    OBJECT_ATTRIBUTES(Element, LXFEATURE_ATTRIBUTES)
    explicit LXFeature(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(LXFeature, "Feature")
};
using FeatureCollection = ChildList<LXFeature>;

/// Objects of one class that LandXML lists without an element around them, so toXml() writes only the objects.
template <class T> class CollectionOf : public Element {
public:
    using Element::Element;

    void toXml(FStream &out) const override { writeContent(out); }
    ChildList<T> list() const { return childList<T>(); }
    auto begin() const { return list().begin(); }
    auto end() const { return list().end(); }
    bool isEmpty() const { return children().empty(); }
    int size() const { return list().size(); }
    T *first() const { return list().first(); }
    T *find(const QString &name) const { return list().find(name); }
    T *append(std::unique_ptr<T> object) { return static_cast<T *>(appendChild(std::move(object))); }
    void DeleteAll() { clearChildren(); }
};
