#pragma once

#include "datamodel/xml/unitchange.h"

#include <QByteArray>
#include <QByteArrayView>

// Whatever a file contains that the program does not understand is kept as text. Its numbers cannot be converted. If
// the project has other units than the file, the text is therefore written back inside an element of the program's own
// namespace that names its units.

/// The XML namespace of this program's additions to LandXML. Every file that the program writes binds it to the prefix
/// "quillmark".
inline constexpr const char *ownNamespace = "urn:quillmark:design";

inline constexpr const char *schemaInstanceNamespace = "http://www.w3.org/2001/XMLSchema-instance"; // bound to "xsi"

/// Returns `xml` inside an element that names the units of its numbers. Returns `xml` unchanged if `change` affects
/// none of them, or if it is already in the program's own namespace.
QByteArray wrapWithUnits(QByteArrayView xml, const UnitChange &change);

/// Returns the new name of an unknown attribute whose number keeps the file's unit, such as "quillmark:foot.width" for
/// "width". Other attributes keep their names.
QByteArray attributeNameWithUnit(QByteArrayView name, QByteArrayView value, const UnitChange &change);

/// Returns `text` with the special characters of XML escaped, as the content of an element.
QByteArray escapedXml(QByteArrayView text);
