#pragma once

#include "document/lxdocqm.h"

#include <expat.h>

#include <string>

/// The handlers of the XML parser for a LandXML file. They create an object for each element that the program knows,
/// give it its attributes and text, and preserve everything else as it is.
class LandXMLParser {
public:
    /// `encoding` is that of a file that does not name its own; nullptr stands for UTF-8.
    LandXMLParser(LXDocQM &document, const char *encoding);
    ~LandXMLParser();
    LandXMLParser(const LandXMLParser &) = delete;
    LandXMLParser &operator=(const LandXMLParser &) = delete;

    /// Parses the next part of the file. Returns false if the file is broken; failure() then gives the reason.
    bool parse(const char *bytes, int size, bool isLast);
    QString failure() const;
    /// Returns whether parsing failed because the file is not UTF-8 and does not name its encoding.
    bool needsEncoding() const;

private:
    struct Open {
        Object *object = nullptr;
        std::unique_ptr<Object> owned; // until its element ends
        Element *children = nullptr; // the object, when it takes children
        CgPoints *points = nullptr; // the object, when it is a point set
    };

    bool isReadable(const char *name);
    void startElement(const char *name, const char **attributes);
    void endElement();
    void startRoot(const char *name, const char **attributes);
    void startObject(QByteArrayView name, const char **attributes);
    void endObject();
    void noteUnreadElevation(const Object &point);
    bool isForeign(QByteArrayView &name, const char **attributes) const;
    void keepText();

    void declarePrefixes(const char **attributes);
    QByteArrayView withoutOwnPrefix(QByteArrayView name) const;
    void startKept(const char *name, const char **attributes);
    void endKept(const char *name);
    void finishKept();
    void readHexagon(QByteArrayView name, const char **attributes);

    void check(ReadCheck check);
    void fail(int text);

    XML_Parser m_parser;
    LXDocQM &m_document;
    std::vector<Open> m_open;
    QByteArray m_prefix; // prefix of the root element, with the colon; usually empty
    struct Prefix {
        QByteArray name; // with the colon
        int depth = 0; // of the element that declares it
        bool isLandXml = false;
    };
    std::vector<Prefix> m_prefixes; // those in force, the innermost last
    std::string m_text;
    int m_depth = 0;
    bool m_inRecord = false;
    int m_leftOutDepth = 0; // depth within an element that is left out, since its name could not be read again
    QHash<QByteArray, bool> m_readable; // results of isReadable() for names that are not plain ASCII

    QByteArray m_kept; // the XML of an element that the program doesn't know
    int m_keptDepth = 0;
    bool m_keptTagIsOpen = false;
    bool m_isHexagon = false;
    std::unique_ptr<CHexPoint> m_hexPoint;

    bool m_isEncodingDeclared = false;
    int m_problem = 0; // number of the text for the failure; 0 for none
    quint64 m_problemLine = 0;
    quint64 m_unitsLine = 1;
};
