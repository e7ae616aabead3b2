#pragma once

#include "datamodel/xml/element.h"

// Editors work on copies. A copy has a parent, so that it finds points and stations, but is not in the parent's list of
// children.

/// Copies attributes and children. Unlike Object::Copy(), it keeps identifiers from other programs, because the copy
/// will replace the original.
void deepCopy(Element &copy, const Element &original);

template <class T> std::unique_ptr<T> workingCopyOf(const T &original, Object *parent)
{
    std::unique_ptr<T> copy(static_cast<T *>(original.newOfSameClass().release()));
    copy->setParent(parent);
    deepCopy(*copy, original);
    return copy;
}

void swapAttributes(Object &first, Object &second);
/// Swaps attributes and children. A second call undoes the first.
void swapContent(Element &first, Element &second);

/// Inserts `child` before the child `before`; after the last one of its kind if `before` is nullptr.
Object *insertChild(Element &parent, const Object *before, std::unique_ptr<Object> child);
