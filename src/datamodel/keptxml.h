#pragma once

#include <QByteArray>
#include <QByteArrayView>

// What a file says beyond what the program understands is kept as text. Its numbers cannot be brought to other units, so
// in a project with another unit it is written back inside this program's own namespace, with the unit named.

/// The namespace of what this program adds to LandXML, bound to the prefix "quillmark" in every file it writes.
inline constexpr const char *ownNamespace = "urn:quillmark:design";

/// The content wrapped in an element that names its unit; unchanged when it holds no digits or is wrapped already.
QByteArray xmlWithUnit(QByteArrayView xml, QByteArrayView unit);

/// The attribute's name with the unit, when its value is a number.
QByteArray nameWithUnit(QByteArrayView name, QByteArrayView value, QByteArrayView unit);

/// Text as the content of an element.
QByteArray escapedXml(QByteArrayView text);
