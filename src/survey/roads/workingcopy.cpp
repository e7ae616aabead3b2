#include "survey/roads/workingcopy.h"

static void copyAttributesBelow(Element &copy, const Element &original)
{
    copy.Object::Copy(original);
    if (copy.children().size() != original.children().size())
        return;
    for (std::size_t i = 0; i < copy.children().size(); ++i)
        if (const auto inner = dynamic_cast<Element *>(copy.children()[i].get()))
            copyAttributesBelow(*inner, static_cast<const Element &>(*original.children()[i]));
}

void deepCopy(Element &copy, const Element &original)
{
    copy.Copy(original);
    copyAttributesBelow(copy, original);
}

void swapAttributes(Object &first, Object &second)
{
    Object kept;
    kept.Copy(first);
    first.Object::Copy(second);
    second.Object::Copy(kept);
}

void swapContent(Element &first, Element &second)
{
    swapAttributes(first, second);
    auto ofFirst = first.takeChildren();
    for (auto &child : second.takeChildren())
        first.appendChild(std::move(child));
    for (auto &child : ofFirst)
        second.appendChild(std::move(child));
}

Object *insertChild(Element &parent, const Object *before, std::unique_ptr<Object> child)
{
    if (!before)
        return parent.addChild(std::move(child));
    Object *added = child.get();
    for (auto &each : parent.takeChildren()) {
        if (each.get() == before)
            parent.appendChild(std::move(child));
        parent.appendChild(std::move(each));
    }
    return added;
}
