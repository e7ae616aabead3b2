#include "document/landxmlparser.h"

#include "datamodel/xml/keptxml.h"
#include "datamodel/xml/xmlnumber.h"
#include "document/elements.h"
#include "foundation/text.h"
#include "text_document.h"

#include <iconv.h>

#include <algorithm>

namespace {

// Deeper nesting than any design needs could exhaust the stack.
constexpr int deepestElement = 200;
constexpr std::size_t longestText = 256 * 1024 * 1024;

/// Fills expat's table for an 8-bit encoding that expat does not know.
int XMLCALL findEncoding(void *, const XML_Char *name, XML_Encoding *encoding)
{
    const iconv_t converter = iconv_open("UCS-4LE", name);
    if (converter == iconv_t(-1))
        return XML_STATUS_ERROR;
    for (int byte = 0; byte < 256; ++byte) {
        char from = char(byte);
        quint32 to = 0;
        char *in = &from;
        char *out = reinterpret_cast<char *>(&to);
        std::size_t inLeft = 1;
        std::size_t outLeft = sizeof to;
        iconv(converter, nullptr, nullptr, nullptr, nullptr);
        const bool converted = iconv(converter, &in, &inLeft, &out, &outLeft) != std::size_t(-1) && outLeft == 0;
        // Bytes 0x80 to 0x9F without a letter in this encoding stand for themselves, as in other programs that read old
        // files.
        encoding->map[byte] = converted ? int(to) : byte >= 0x80 && byte < 0xA0 ? byte : -1;
    }
    iconv_close(converter);
    encoding->data = nullptr;
    encoding->convert = nullptr;
    encoding->release = nullptr;
    return XML_STATUS_OK;
}

/// Compares an element name without regard to case, since some programs write other capitals.
bool isNamed(QByteArrayView name, const char *element) { return qstrnicmp(name.data(), name.size(), element, -1) == 0; }

/// Returns whether this name is allowed in XML with UTF-8, in which the design is written. Other encodings allow more
/// letters in names.
bool isNameInUtf8(const char *name)
{
    const QByteArray element = '<' + QByteArray(name) + "/>";
    const XML_Parser parser = XML_ParserCreate("UTF-8");
    const bool isAllowed = XML_Parse(parser, element.data(), int(element.size()), true) != XML_STATUS_ERROR;
    XML_ParserFree(parser);
    return isAllowed;
}

bool isLandXmlNamespace(const char *name) { return QByteArray(name).toLower().contains("landxml.org"); }

void appendEscaped(QByteArray &xml, QByteArrayView text, bool isAttribute)
{
    for (const char c : text) {
        switch (c) {
        case '&':
            xml += "&amp;";
            break;
        case '<':
            xml += "&lt;";
            break;
        case '>':
            xml += "&gt;";
            break;
        case '\r':
            xml += "&#13;";
            break;
        case '"':
            isAttribute ? xml += "&quot;" : xml += c;
            break;
        case '\n':
            isAttribute ? xml += "&#10;" : xml += c;
            break;
        case '\t':
            isAttribute ? xml += "&#9;" : xml += c;
            break;
        default:
            xml += c;
        }
    }
}

} // namespace

LandXMLParser::LandXMLParser(LXDocQM &document, const char *encoding)
    : m_parser(XML_ParserCreate(encoding)),
      m_document(document)
{
    XML_SetUserData(m_parser, this);
    XML_SetElementHandler(
        m_parser,
        [](void *self, const XML_Char *name, const XML_Char **attributes) {
            static_cast<LandXMLParser *>(self)->startElement(name, attributes);
        },
        [](void *self, const XML_Char *name) {
            auto &parser = *static_cast<LandXMLParser *>(self);
            if (parser.m_leftOutDepth)
                --parser.m_leftOutDepth;
            else
                parser.m_keptDepth ? parser.endKept(name) : parser.endElement();
        });
    XML_SetCharacterDataHandler(m_parser, [](void *self, const XML_Char *text, int length) {
        auto &parser = *static_cast<LandXMLParser *>(self);
        if (parser.m_leftOutDepth)
            return;
        if (parser.m_keptDepth) {
            if (std::exchange(parser.m_keptTagIsOpen, false))
                parser.m_kept += '>';
            appendEscaped(parser.m_kept, {text, length}, false);
        } else {
            parser.m_text.append(text, std::size_t(length));
            if (parser.m_text.size() > longestText)
                parser.fail(text::LandXmlTextTooLong);
        }
    });
    XML_SetXmlDeclHandler(m_parser, [](void *self, const XML_Char *, const XML_Char *declared, int) {
        static_cast<LandXMLParser *>(self)->m_isEncodingDeclared = declared != nullptr;
    });
    XML_SetUnknownEncodingHandler(m_parser, findEncoding, nullptr);
}

LandXMLParser::~LandXMLParser() { XML_ParserFree(m_parser); }

bool LandXMLParser::parse(const char *bytes, int size, bool isLast)
{
    if (XML_Parse(m_parser, bytes, size, isLast) == XML_STATUS_ERROR)
        return false;
    if (!isLast)
        return true;
    const Units *units = m_document.units().first();
    if (units ? !units->hasLinearUnit() : m_document.hexPoints().GetCount() == 0) {
        m_problem = text::LandXmlWithoutUnits;
        m_problemLine = m_unitsLine;
    }
    return m_problem == 0;
}

bool LandXMLParser::needsEncoding() const
{
    return !m_problem && !m_isEncodingDeclared && XML_GetErrorCode(m_parser) == XML_ERROR_INVALID_TOKEN;
}

QString LandXMLParser::failure() const
{
    if (m_problem)
        return CLoadStr(m_problem).arg(m_problemLine);
    const QString problem = QString::fromUtf8(XML_ErrorString(XML_GetErrorCode(m_parser)));
    return CLoadStr(text::LandXmlBroken).arg(XML_GetCurrentLineNumber(m_parser)).arg(problem);
}

void LandXMLParser::fail(int text)
{
    if (m_problem)
        return;
    m_problem = text;
    m_problemLine = XML_GetCurrentLineNumber(m_parser);
    XML_StopParser(m_parser, XML_FALSE);
}

void LandXMLParser::check(ReadCheck check)
{
    if (check == ReadCheck::numberTooLarge)
        fail(text::LandXmlNumberTooLarge);
    else if (check == ReadCheck::notANumber)
        fail(text::LandXmlNotANumber);
}

// Elements that the program knows

/// Returns whether the name can be read again after it was written to the design.
bool LandXMLParser::isReadable(const char *name)
{
    const QByteArrayView letters = name;
    if (std::ranges::all_of(letters, [](char c) { return uchar(c) < 0x80; }))
        return true;
    const auto known = m_readable.constFind(letters.toByteArray());
    return known != m_readable.cend() ? *known : *m_readable.insert(letters.toByteArray(), isNameInUtf8(name));
}

void LandXMLParser::startElement(const char *name, const char **attributes)
{
    if (m_problem)
        return;
    if (m_leftOutDepth || !isReadable(name)) {
        ++m_leftOutDepth;
        return;
    }
    std::vector<const char *> readable;
    for (const char **attribute = attributes; *attribute; attribute += 2) {
        if (isReadable(*attribute))
            continue;
        for (const char **each = attributes; *each; each += 2)
            if (isReadable(*each))
                readable.insert(readable.end(), {each[0], each[1]});
        readable.push_back(nullptr);
        attributes = readable.data();
        break;
    }
    if (++m_depth > deepestElement)
        return fail(text::LandXmlTooDeep);
    declarePrefixes(attributes);
    if (m_keptDepth)
        return startKept(name, attributes);
    if (m_open.empty())
        return startRoot(name, attributes);
    if (m_inRecord)
        return fail(text::LandXmlNotANumber); // surface points and faces hold nothing but numbers
    QByteArrayView local = name;
    if (isForeign(local, attributes))
        return startKept(name, attributes);
    ReadCheck found = ReadCheck::fine;
    if (m_open.back().object->startRecord(local, attributes, found)) {
        m_inRecord = true;
        m_text.clear();
        return check(found);
    }
    startObject(local, attributes);
}

void LandXMLParser::declarePrefixes(const char **attributes)
{
    while (!m_prefixes.empty() && m_prefixes.back().depth >= m_depth)
        m_prefixes.pop_back();
    constexpr QByteArrayView declaration("xmlns:");
    for (; *attributes; attributes += 2) {
        if (attributes[0][0] == 'x' && QByteArrayView(attributes[0]).startsWith(declaration))
            m_prefixes.push_back(
                {QByteArray(attributes[0] + declaration.size()) + ':', m_depth, isLandXmlNamespace(attributes[1])});
    }
}

/// Returns the name without its prefix if that stands for LandXML's namespace. Any prefix may, not only that of the
/// root.
QByteArrayView LandXMLParser::withoutOwnPrefix(QByteArrayView name) const
{
    if (!m_prefix.isEmpty() && name.startsWith(m_prefix))
        return name.sliced(m_prefix.size());
    for (auto prefix = m_prefixes.rbegin(); prefix != m_prefixes.rend(); ++prefix) {
        if (prefix->depth <= m_depth && name.startsWith(prefix->name))
            return prefix->isLandXml ? name.sliced(prefix->name.size()) : name;
    }
    return name;
}

/// Returns whether the element belongs to another namespace. Removes a prefix for LandXML's own one from `name`.
bool LandXMLParser::isForeign(QByteArrayView &name, const char **attributes) const
{
    const QByteArrayView whole = std::exchange(name, withoutOwnPrefix(name));
    if (!m_prefix.isEmpty() && name.size() == whole.size())
        return true;
    if (memchr(name.data(), ':', std::size_t(name.size())))
        return true;
    for (; *attributes; attributes += 2)
        if (attributes[0][0] == 'x' && qstrcmp(attributes[0], "xmlns") == 0)
            return !isLandXmlNamespace(attributes[1]);
    return false;
}

void LandXMLParser::startRoot(const char *name, const char **attributes)
{
    QByteArrayView local = name;
    if (const qsizetype colon = local.indexOf(':'); colon >= 0) {
        m_prefix = local.first(colon + 1).toByteArray();
        local = local.sliced(colon + 1);
    }
    const int kind = ElementIndex(local);
    if (kind != kindLandXML && kind != kindHexagonLandXML)
        return fail(text::NoLandXml);
    m_unitsLine = XML_GetCurrentLineNumber(m_parser);
    Open &root = m_open.emplace_back();
    root.object = &m_document;
    if (kind == kindHexagonLandXML)
        return startKept(name, attributes);

    // The program writes its own header, so only the file's other attributes are kept.
    std::vector<const char *> said;
    const QByteArray ownNamespaceName = m_prefix.isEmpty() ? QByteArray("xmlns") : "xmlns:" + m_prefix.chopped(1);
    for (; *attributes; attributes += 2) {
        const QByteArrayView attribute = attributes[0];
        const QByteArrayView value = attributes[1];
        if (attribute == ownNamespaceName) {
            const QByteArray edition = value.toByteArray().mid(value.toByteArray().lastIndexOf('-') + 1);
            if (edition == "1.1" || edition == "1.2" || edition == "2.0")
                m_document.setEdition(QString::fromLatin1(edition));
        } else if (attribute != "xmlns" && attribute != "xmlns:quillmark" && !attribute.endsWith(":schemaLocation")
            && value != schemaInstanceNamespace && value != ownNamespace) {
            said.insert(said.end(), {attributes[0], attributes[1]});
        }
    }
    said.push_back(nullptr);
    check(m_document.OnStartElement(said.data()));
}

void LandXMLParser::startObject(QByteArrayView name, const char **attributes)
{
    Open &parent = m_open.back();
    std::unique_ptr<Object> object;
    if (parent.points && isNamed(name, "CgPoint")) {
        object = parent.points->newPoint();
    } else if (const char *into = parent.object == &m_document ? "LandXML" : parent.object->elementName();
               parent.children || parent.object == &m_document) {
        object = isNamed(name, "CgPoints") ? m_document.newPointSet() : newElement(name);
        if (object && !mayContain(into, object->elementName()))
            object = nullptr;
    }
    if (!object)
        return startKept(name.data(), attributes);

    keepText();
    object->setParent(parent.object);
    const bool isPoint = parent.points && object->kind() == kindCgPoint;
    Open &open = m_open.emplace_back();
    open.object = object.get();
    open.owned = std::move(object);
    if (!isPoint) {
        open.children = dynamic_cast<Element *>(open.object);
        open.points = dynamic_cast<CgPoints *>(open.object);
    }
    if (open.object->kind() == kindUnits)
        m_unitsLine = XML_GetCurrentLineNumber(m_parser);
    // The default namespace is LandXML's own here, and need not be repeated.
    std::vector<const char *> without;
    for (const char **attribute = attributes; *attribute; attribute += 2)
        if (attribute[0][0] == 'x' && qstrcmp(attribute[0], "xmlns") == 0) {
            for (const char **other = attributes; *other; other += 2)
                if (other != attribute)
                    without.insert(without.end(), {other[0], other[1]});
            without.push_back(nullptr);
            attributes = without.data();
            break;
        }
    check(open.object->OnStartElement(attributes));
}

void LandXMLParser::endElement()
{
    if (m_problem)
        return;
    --m_depth;
    if (m_inRecord) {
        m_inRecord = false;
        check(m_open.back().object->endRecord(m_text));
        m_text.clear();
        return;
    }
    endObject();
}

void LandXMLParser::endObject()
{
    Open open = std::move(m_open.back());
    m_open.pop_back();
    if (!open.owned)
        return;
    const ReadCheck read = open.object->OnEndElement(m_text);
    if (read == ReadCheck::elevationNotRead)
        noteUnreadElevation(*open.object);
    check(read);
    m_text.clear();
    if (open.points)
        open.points->setCount(open.points->points().size());
    Open &parent = m_open.back();
    if (parent.points && open.object->kind() == kindCgPoint)
        parent.points->points().append(std::unique_ptr<CgPoint>(static_cast<CgPoint *>(open.owned.release())));
    else if (parent.children)
        parent.children->appendChild(std::move(open.owned));
    else
        m_document.add(std::move(open.owned));
}

void LandXMLParser::noteUnreadElevation(const Object &point)
{
    const Object *named = &point;
    while (named->rawName().isEmpty() && named->parent())
        named = named->parent();
    const QByteArrayView name = named->rawName().isEmpty() ? point.elementName() : named->rawName();
    if (!m_document.unreadElevations.contains(QString::fromUtf8(name)))
        m_document.unreadElevations << QString::fromUtf8(name);
}

/// Preserves text between child elements, where LandXML has none.
void LandXMLParser::keepText()
{
    if (!isBlank(QByteArrayView(m_text)) && m_open.back().children)
        m_open.back().object->keepText(m_text);
    m_text.clear();
}

// Elements that are only preserved

void LandXMLParser::startKept(const char *name, const char **attributes)
{
    const QByteArrayView local = withoutOwnPrefix(name);
    if (m_keptDepth++ == 0) {
        if (m_open.back().children)
            keepText();
        m_kept.resize(0);
        m_isHexagon = m_open.back().object == &m_document
            && ElementIndex(local.sliced(local.lastIndexOf(':') + 1)) == kindHexagonLandXML;
    } else if (m_keptTagIsOpen) {
        m_kept += '>';
    }
    m_kept.append('<').append(local);
    for (const char **attribute = attributes; *attribute; attribute += 2) {
        m_kept.append(' ').append(attribute[0]).append("=\"");
        appendEscaped(m_kept, attribute[1], true);
        m_kept += '"';
    }
    m_keptTagIsOpen = true;
    if (m_isHexagon)
        readHexagon(local.sliced(local.lastIndexOf(':') + 1), attributes);
}

void LandXMLParser::endKept(const char *name)
{
    if (m_problem)
        return;
    const QByteArrayView local = withoutOwnPrefix(name);
    --m_depth;
    if (std::exchange(m_keptTagIsOpen, false))
        m_kept += "/>";
    else
        m_kept.append("</").append(local).append('>');
    if (m_hexPoint && ElementIndex(local.sliced(local.lastIndexOf(':') + 1)) == kindPoint)
        m_document.hexPoints().Add(std::move(m_hexPoint));
    if (--m_keptDepth == 0)
        finishKept();
}

void LandXMLParser::finishKept()
{
    m_hexPoint.reset();
    m_isHexagon = false;
    m_kept.squeeze();
    if (m_open.back().object == &m_document)
        m_document.kept().append(std::make_unique<KeptXml>(&m_document.kept(), m_kept));
    else
        m_open.back().object->keepContent(m_kept);
    m_kept = QByteArray();
}

void LandXMLParser::readHexagon(QByteArrayView name, const char **attributes)
{
    const auto value = [&](const char *attribute) {
        QByteArrayView found;
        Object::xmlGetAttr(found, attribute, attributes);
        return QString::fromUtf8(found);
    };
    switch (ElementIndex(name)) {
    case kindPoint:
        if (!m_hexPoint)
            m_hexPoint = std::make_unique<CHexPoint>();
        m_hexPoint->SetUniqueID(value("uniqueID"));
        break;
    case kindGrid:
        if (m_hexPoint) {
            m_hexPoint->SetHeightO(value("hghthO"));
            m_hexPoint->SetHeightE(value("hghtE"));
            m_hexPoint->SetNorthing(value("n"));
            m_hexPoint->SetEasting(value("e"));
        }
        break;
    case kindPointCode:
        if (m_hexPoint)
            m_hexPoint->SetCode(value("code"));
        break;
    default:
        break;
    }
}
