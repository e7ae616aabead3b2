#pragma once

#include "datamodel/xml/object.h"

/// A new object for a LandXML element, of the class that this program uses for it; null for elements that it only
/// keeps. `name` becomes the name as the standard spells it.
std::unique_ptr<Object> newElement(QByteArrayView &name);
