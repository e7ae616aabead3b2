// Reads and writes the list of targets, the file Settings.xml.
#include "totalstation/targets/targetcollection.h"

#include "foundation/files/filetext.h"
#include "foundation/files/freename.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_totalstation.h"
#include "units/surveyutility.h"
#include <QFile>
#include <QMap>
#include <algorithm>
#include <iterator>
#include <rapidxml/rapidxml.hpp>
#include <rapidxml/rapidxml_print.hpp>

namespace {

using Document = rapidxml::xml_document<>;
using Node = rapidxml::xml_node<>;

constexpr double currentVersion = 1.1;

struct TargetElement {
    QString name;
    QString manufacturer;
    QMap<QString, QString> children;
};

struct TargetFile {
    double version = 0;
    bool isOldLayout = false;
    std::vector<TargetElement> targets;
};

double number(QStringView text)
{
    const double value = CSurveyUtility::TextToDouble(text.toString());
    return isDefined(value) ? value : 0;
}

int whole(QStringView text) { return int(std::clamp(number(text), -1e9, 1e9)); }

/// Returns the value of the attribute `name`, or of the first attribute if `name` is nullptr; empty if there is none.
QString attributeOf(const Node &node, const char *name = nullptr)
{
    const auto *attribute = node.first_attribute(name);
    return attribute ? QString::fromUtf8(attribute->value()) : QString();
}

TargetElement readElement(const Node &node, bool isOldLayout)
{
    TargetElement element{attributeOf(node), attributeOf(node, isOldLayout ? "IsLeica" : "Manufacturer"), {}};
    for (const Node *child = node.first_node(); child; child = child->next_sibling())
        element.children.insert(QString::fromUtf8(child->name()), QString::fromUtf8(child->value()));
    return element;
}

/// Returns whether elements are nested 100 levels deep, which could overflow the stack of the recursive parser. A list
/// of targets has four levels.
bool isNestedTooDeeply(const QByteArray &text)
{
    int depth = 0;
    for (qsizetype at = 0; at + 1 < text.size() && depth < 100; ++at) {
        if (text[at] == '<' && text[at + 1] != '!' && text[at + 1] != '?')
            depth += text[at + 1] == '/' ? -1 : 1;
        else if (text[at] == '/' && text[at + 1] == '>')
            --depth;
    }
    return depth >= 100;
}

std::optional<TargetFile> parse(const QByteArray &bytes)
{
    // Older devices declared UTF-8 but wrote the text in their own code page.
    QByteArray text = textFromFile(bytes).remove(QChar::ByteOrderMark).toUtf8();
    if (isNestedTooDeeply(text))
        return std::nullopt;
    Document document;
    try {
        document.parse<rapidxml::parse_validate_closing_tags>(text.data());
    } catch (const rapidxml::parse_error &) {
        return std::nullopt;
    }
    const Node *settings = document.first_node("TVSettings");
    const Node *collection = (settings ? settings : &document)->first_node("TargetCollection");
    if (!collection)
        return std::nullopt;
    TargetFile file{settings ? number(attributeOf(*settings)) : 0, !settings, {}};
    for (const Node *node = collection->first_node("Target"); node; node = node->next_sibling("Target"))
        file.targets.push_back(readElement(*node, file.isOldLayout));
    return file;
}

int oldReflectorKind(const QString &type)
{
    return type.toUpper() == u"RL"  ? CTarget::Reflectorless
        : type.toUpper() == u"TAPE" ? CTarget::Tape
                                    : CTarget::Prism;
}

/// Converts an element to a target. Values that it lacks keep their defaults. Returns nullopt for an invalid name or
/// manufacturer, and for the built-in targets of older files, which are replaced by the current ones.
std::optional<CTarget> toTarget(const TargetElement &element, const TargetFile &file, DefaultTargetHeights heights)
{
    CTarget target;
    const int manufacturer = whole(element.manufacturer);
    const bool isReplacedByDefaults = file.version < currentVersion && manufacturer > 0;
    if (isReplacedByDefaults || target.SetName(element.name) || !target.SetKind(manufacturer))
        return std::nullopt;
    const auto &child = element.children;
    target.SetPrismConstant(number(child["PrismConstant"]));
    if (child.contains("PrismDefine"))
        target.SetPrismType(whole(child["PrismDefine"]));
    target.SetReflectorKind(file.isOldLayout ? oldReflectorKind(child["Type"]) : whole(child["Type"]));
    const bool hasHeight = !file.isOldLayout && child.contains("Height");
    const double defaultHeight = target.IsPrism() ? heights.prism : heights.reflectorless;
    if (const double height = hasHeight ? number(child["Height"]) : defaultHeight; height != 0)
        target.SetHeight(height); // a height of 0 may never have been entered
    if (file.isOldLayout)
        return target;
    target.SetCloneName(child["CloneName"]);
    target.SetEDMMode(child.contains("EdmMode") ? whole(child["EdmMode"]) : CTarget::noEDMMode);
    if (const int zero = whole(child["ConstantZero"]); zero == CTarget::Absolute || zero == CTarget::RoundPrism)
        target.setConstantReference(CTarget::ConstantReference(zero));
    return target;
}

/// Returns a copy of `text` that lives as long as `document`, whose nodes store only pointers.
const char *copyInto(Document &document, const QString &text)
{
    return document.allocate_string(text.toUtf8().constData());
}

Node &addElement(Node &parent, const char *name, const QString &text = {})
{
    Document &document = *parent.document();
    parent.append_node(document.allocate_node(rapidxml::node_element, name, copyInto(document, text)));
    return *parent.last_node();
}

void addAttribute(Node &node, const char *name, const QString &text)
{
    Document &document = *node.document();
    node.append_attribute(document.allocate_attribute(name, copyInto(document, text)));
}

void write(Node &collection, const CTarget &target)
{
    Node &node = addElement(collection, "Target");
    addAttribute(node, "Name", target.GetName());
    addAttribute(node, "Manufacturer", QString::number(target.GetKind()));
    if (!target.GetCloneName().isEmpty())
        addElement(node, "CloneName", target.GetCloneName());
    addElement(node, "Type", QString::number(target.GetReflectorKind()));
    addElement(node, "Height", QString::number(target.GetHeight(), 'f'));
    addElement(node, "PrismConstant", QString::number(target.GetPrismConstant(), 'f'));
    addElement(node, "PrismDefine", QString::number(target.GetPrismType()));
    addElement(node, "EdmMode", QString::number(target.GetEDMMode()));
    if (target.GetKind() == CTarget::UserTarget && target.constantReference() != CTarget::AsInstrument)
        addElement(node, "ConstantZero", QString::number(target.constantReference()));
}

} // namespace

bool CTargetCollection::Load(const QString &path, DefaultTargetHeights heights)
{
    QFile disk(path);
    const auto file = disk.open(QIODevice::ReadOnly) ? parse(disk.readAll()) : std::nullopt;
    if (!file)
        return false;
    for (const TargetElement &element : file->targets)
        if (const auto target = toTarget(element, *file, heights))
            Add(*target);
    if (m_targets.empty() || file->version < currentVersion)
        SetDefaults();
    return true;
}

std::optional<Failure> CTargetCollection::loadOrSetDefaults(const QString &path, DefaultTargetHeights heights)
{
    m_targets.clear();
    if (Load(path, heights))
        return std::nullopt;
    SetDefaults();
    if (!QFile::exists(path))
        return std::nullopt;
    const QString aside = freeNameForDamaged(path);
    return Failure{CLoadStr(text::T2TargetFileUnreadable).arg(QFile::rename(path, aside) ? aside : path)};
}

std::optional<Failure> CTargetCollection::Save(const QString &path) const
{
    Document document;
    Node &settings = addElement(document, "TVSettings");
    addAttribute(settings, "Version", QString::number(currentVersion, 'f', 1));
    Node &collection = addElement(settings, "TargetCollection");
    for (const CTarget &target : m_targets)
        write(collection, target);
    QByteArray bytes = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    rapidxml::print(std::back_inserter(bytes), settings);
    return writeWholeFile(path, bytes);
}
