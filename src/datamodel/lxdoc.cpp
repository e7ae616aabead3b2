#include "datamodel/lxdoc.h"

#include "datamodel/tables/featurecodes.h"

#include <QIODevice>

LXDoc::LXDoc() : Object(nullptr, kindLandXML, newObject | complete)
{
    setVersion("1.0");
    LXDoc::lowInit();
}

void LXDoc::lowInit()
{
    renew(m_units);
    renew(m_project);
    renew(m_application);
    renew(m_roadways);
}

void LXDoc::DeleteInternals()
{
    m_units.reset();
    m_project.reset();
    m_application.reset();
    m_roadways.reset();
}

QString AutomapObject::getName() const { return m_feature ? m_feature->code : QString(); }

void fldrpt_cogoResults(const QString &text, QIODevice &report)
{
    const QByteArray utf8 = text.toUtf8();
    const qsizetype line = utf8.indexOf('\n');
    const QByteArray dashes(31, '-');
    report.write('\n' + dashes + "\n " + utf8.left(line) + '\n' + dashes + '\n');
    if (line >= 0)
        report.write(utf8.mid(line + 1) + '\n');
}
