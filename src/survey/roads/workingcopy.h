#pragma once

#include "datamodel/xml/element.h"

// Editors work on copies. A copy knows its parent, so that it finds points and stations, but is none of its children.

/// Unlike Object::Copy it keeps the identifiers that other programs gave, since the copy will take the original's
/// place.
void deepCopy(Element &copy, const Element &original);

template <class T> std::unique_ptr<T> workingCopyOf(const T &original, Object *parent)
{
    std::unique_ptr<T> copy(static_cast<T *>(original.newOfSameClass().release()));
    copy->setParent(parent);
    deepCopy(*copy, original);
    return copy;
}

void swapAttributes(Object &first, Object &second);
/// Attributes and children. Doing it again undoes it.
void swapContent(Element &first, Element &second);

/// Before that child; without one after the last of its kind.
Object *insertChild(Element &parent, const Object *before, std::unique_ptr<Object> child);
