#include "document/landxml.h"

#include "document/landxmlparser.h"
#include "document/points/ownnames.h"
#include "foundation/text.h"
#include "text_document.h"

#include <QFile>
#include <QFileInfo>

namespace {

struct Outcome {
    std::unique_ptr<LXDocQM> document; // nullptr if reading failed
    QString failure;
    bool needsEncoding = false;
};

Outcome read(QIODevice &file, const char *encoding, const PercentCallback &progress)
{
    Outcome outcome;
    auto document = std::make_unique<LXDocQM>();
    LandXMLParser parser(*document, encoding);
    QByteArray bytes(64 * 1024, Qt::Uninitialized);
    const qint64 size = file.size();
    qint64 done = 0;
    int percent = -1;
    for (bool isLast = false; !isLast;) {
        const qint64 length = file.read(bytes.data(), bytes.size());
        if (length < 0) {
            outcome.failure = CLoadStr(text::LandXmlNotRead).arg(file.errorString());
            return outcome;
        }
        isLast = length == 0;
        if (!parser.parse(bytes.constData(), int(length), isLast)) {
            outcome.failure = parser.failure();
            outcome.needsEncoding = parser.needsEncoding();
            return outcome;
        }
        done += length;
        if (const int now = int(size > 0 ? done * 100 / size : 0); progress && now != percent) {
            percent = now;
            if (!progress(std::min(percent, 100))) {
                outcome.failure = CLoadStr(text::LandXmlStopped);
                return outcome;
            }
        }
    }
    outcome.document = std::move(document);
    return outcome;
}

} // namespace

std::optional<Failure> LandXML::Parse(QIODevice &file, const QString &name)
{
    m_document.reset();
    Outcome outcome = read(file, nullptr, m_progress);
    // Old files use the code page of their computer without naming it.
    if (outcome.needsEncoding && file.seek(0))
        outcome = read(file, "windows-1252", m_progress);
    if (!outcome.document)
        return Failure{CLoadStr(text::LandXmlNotTaken).arg(name, outcome.failure)};
    if (const Units *units = outcome.document->units().first())
        outcome.document->convertTo(*units); // angles are decimal degrees everywhere in the program
    restorePointNames(*outcome.document);
    m_document = std::move(outcome.document);
    return std::nullopt;
}

std::optional<Failure> LandXML::ParseFile(const QString &path)
{
    m_document.reset();
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return Failure{CLoadStr(text::LandXmlNotOpened).arg(path)};
    return Parse(file, QFileInfo(path).fileName());
}

std::optional<Failure> LandXML::Load(const QString &path, LXDocQM &document, Units *units)
{
    if (auto failure = ParseFile(path))
        return failure;
    if (const Units *said = m_document->units().first(); said && units)
        units->Copy(*said);
    document.take(takeDocument());
    return std::nullopt;
}
