// The list of targets as the file Settings.xml.
#include "totalstation/targets/targetcollection.h"

#include "foundation/files/filetext.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_totalstation.h"
#include "units/surveyutility.h"
#include <QFile>
#include <QMap>
#include <QXmlStreamReader>
#include <algorithm>

namespace {

constexpr double currentVersion = 1.1;

struct TargetElement {
    QXmlStreamAttributes attributes;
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

QString firstValue(const QXmlStreamAttributes &attributes)
{
    return attributes.isEmpty() ? QString() : attributes.first().value().toString();
}

/// Moves to the next child of this name.
bool findChild(QXmlStreamReader &xml, QStringView name)
{
    for (; xml.readNextStartElement(); xml.skipCurrentElement())
        if (xml.name() == name)
            return true;
    return false;
}

TargetElement readElement(QXmlStreamReader &xml)
{
    TargetElement element{xml.attributes(), {}};
    while (xml.readNextStartElement()) {
        const QString name = xml.name().toString();
        element.children.insert(name, xml.readElementText(QXmlStreamReader::SkipChildElements));
    }
    return element;
}

std::optional<TargetFile> parse(const QByteArray &bytes)
{
    // Older devices wrote their own code page under a declaration of UTF-8.
    QXmlStreamReader xml(textFromFile(bytes).remove(QChar::ByteOrderMark));
    TargetFile file;
    if (!xml.readNextStartElement())
        return std::nullopt;
    file.isOldLayout = xml.name() == u"TargetCollection";
    file.version = file.isOldLayout ? 0 : number(firstValue(xml.attributes()));
    if (!file.isOldLayout && (xml.name() != u"TVSettings" || !findChild(xml, u"TargetCollection")))
        return std::nullopt;
    while (findChild(xml, u"Target"))
        file.targets.push_back(readElement(xml));
    while (!xml.atEnd())
        xml.readNext();
    return xml.hasError() ? std::nullopt : std::optional(file);
}

int oldReflectorKind(const QString &type)
{
    return type.toUpper() == u"RL"  ? CTarget::Reflectorless
        : type.toUpper() == u"TAPE" ? CTarget::Tape
                                    : CTarget::Prism;
}

/// What an element does not say is as in a new target, never as in the one before.
std::optional<CTarget> toTarget(const TargetElement &element, const TargetFile &file, DefaultTargetHeights heights)
{
    CTarget target;
    const int manufacturer = whole(element.attributes.value(file.isOldLayout ? "IsLeica" : "Manufacturer"));
    const bool isReplacedByDefaults = file.version < currentVersion && manufacturer > 0;
    if (isReplacedByDefaults || target.SetName(firstValue(element.attributes)) || !target.SetKind(manufacturer))
        return std::nullopt;
    const auto &child = element.children;
    target.SetPrismConstant(number(child["PrismConstant"]));
    if (child.contains("PrismDefine"))
        target.SetPrismType(whole(child["PrismDefine"]));
    target.SetReflectorKind(file.isOldLayout ? oldReflectorKind(child["Type"]) : whole(child["Type"]));
    target.SetHeight(target.IsPrism() ? heights.prism : heights.reflectorless);
    if (file.isOldLayout)
        return target;
    target.SetCloneName(child["CloneName"]);
    if (child.contains("Height"))
        target.SetHeight(number(child["Height"]));
    target.SetEDMMode(child.contains("EdmMode") ? whole(child["EdmMode"]) : CTarget::noEDMMode);
    return target;
}

void write(QXmlStreamWriter &xml, const CTarget &target)
{
    xml.writeStartElement("Target");
    xml.writeAttribute("Name", target.GetName());
    xml.writeAttribute("Manufacturer", QString::number(target.GetKind()));
    if (!target.GetCloneName().isEmpty())
        xml.writeTextElement("CloneName", target.GetCloneName());
    xml.writeTextElement("Type", QString::number(target.GetReflectorKind()));
    xml.writeTextElement("Height", QString::number(target.GetHeight(), 'f'));
    xml.writeTextElement("PrismConstant", QString::number(target.GetPrismConstant(), 'f'));
    xml.writeTextElement("PrismDefine", QString::number(target.GetPrismType()));
    xml.writeTextElement("EdmMode", QString::number(target.GetEDMMode()));
    xml.writeEndElement();
}

QString freeNameBeside(const QString &path)
{
    QString name = path + ".unreadable";
    for (int number = 2; QFile::exists(name); ++number)
        name = path + ".unreadable" + QString::number(number);
    return name;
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
    const QString aside = freeNameBeside(path);
    return Failure{CLoadStr(text::T2TargetFileUnreadable).arg(QFile::rename(path, aside) ? aside : path)};
}

std::optional<Failure> CTargetCollection::Save(const QString &path) const
{
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.setAutoFormatting(true);
    xml.setAutoFormattingIndent(-1); // one tab
    xml.writeStartDocument();
    xml.writeStartElement("TVSettings");
    xml.writeAttribute("Version", QString::number(currentVersion, 'f', 1));
    xml.writeStartElement("TargetCollection");
    for (const CTarget &target : m_targets)
        write(xml, target);
    xml.writeEndDocument();
    return writeWholeFile(path, bytes);
}
