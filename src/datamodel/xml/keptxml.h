#pragma once

#include "datamodel/xml/unitchange.h"

#include <QByteArray>
#include <QByteArrayView>

// What a file says beyond what the program understands is kept as text. Its numbers cannot be brought to other units,
// so in a project with other units it is written back inside this program's own namespace, with its units named.

/// The namespace of what this program adds to LandXML, bound to the prefix "quillmark" in every file it writes.
inline constexpr const char *ownNamespace = "urn:quillmark:design";

inline constexpr const char *schemaInstanceNamespace = "http://www.w3.org/2001/XMLSchema-instance"; // bound to "xsi"

/// The content wrapped in an element that names its units; as it was when it holds nothing that the change concerns.
QByteArray wrapWithUnits(QByteArrayView xml, const UnitChange &change);

/// The name for an attribute whose number is in another unit than the project's.
QByteArray attributeNameWithUnit(QByteArrayView name, QByteArrayView value, const UnitChange &change);

/// Text as the content of an element.
QByteArray escapedXml(QByteArrayView text);
