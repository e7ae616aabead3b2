#include "gnss/services/terminal.h"

#include "foundation/text.h"
#include "text_gnss_services.h"
#include <QFile>

namespace {

constexpr int linePauseMs = 500;
constexpr qint64 largestScript = 1 << 20;

Failure tooLong() { return {CLoadStr(text::TerminalLineTooLong).arg(Terminal::longestCommand)}; }

} // namespace

Terminal::Terminal(G2 &gnss, TerminalMemory &memory) : m_gnss(gnss), m_memory(memory)
{
    m_pace.setInterval(linePauseMs);
    connect(&m_pace, &QTimer::timeout, this, &Terminal::sendNextLine);
    connect(&gnss, &G2::terminalLine, this, [this](QByteArray line) {
        std::replace_if(
            line.begin(), line.end(), [](char c) { return c < ' ' || c > '~'; }, ' ');
        if (!line.isEmpty())
            emit received(QString::fromLatin1(line));
    });
}

std::optional<Failure> Terminal::SendCommand(QString command)
{
    command.remove(u'\r').remove(u'\n');
    if (command.size() > longestCommand)
        return tooLong();
    if (command.isEmpty())
        return std::nullopt;
    m_gnss.Request([line = command.toLatin1()](G2Base &driver) { return driver.SendTerminalLine(line); });
    m_memory.history.removeAll(command);
    m_memory.history.prepend(command);
    emit historyChanged();
    return std::nullopt;
}

std::optional<Failure> Terminal::playScript(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.size() > largestScript)
        return Failure{CLoadStr(text::TerminalScriptNotRead).arg(path)};
    QByteArray script = file.read(largestScript);
    if (const QByteArrayView byteOrderMark("\xEF\xBB\xBF"); script.startsWith(byteOrderMark))
        script.remove(0, byteOrderMark.size());
    const QStringList lines = QString::fromLatin1(script).replace(u'\r', u'\n').split(u'\n', Qt::SkipEmptyParts);
    if (std::ranges::any_of(lines, [](const QString &line) { return line.size() > longestCommand; }))
        return tooLong();
    m_script = lines;
    m_pace.start();
    sendNextLine();
    return std::nullopt;
}

void Terminal::sendNextLine()
{
    if (m_script.isEmpty() || SendCommand(m_script.takeFirst()))
        m_pace.stop();
}
