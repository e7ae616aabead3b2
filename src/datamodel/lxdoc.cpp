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
    replaceByEmpty(m_units);
    replaceByEmpty(m_project);
    replaceByEmpty(m_application);
    replaceByEmpty(m_roadways);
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
    const QByteArray title = text.section('\n', 0, 0).remove('\r').toUtf8(), dashes(31, '-');
    report.write('\n' + dashes + "\n " + title + '\n' + dashes + '\n');
    if (text.contains('\n'))
        report.write(text.section('\n', 1).toUtf8() + '\n');
}
