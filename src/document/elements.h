#pragma once

#include "datamodel/xml/object.h"

/// Creates the object for a LandXML element, of the class that this program uses for it. Returns nullptr for elements
/// that the program only preserves. `name` receives the spelling of the standard.
std::unique_ptr<Object> newElement(QByteArrayView &name);
