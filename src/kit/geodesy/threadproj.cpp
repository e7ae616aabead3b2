#include "kit/geodesy/threadproj.h"

#include <QByteArray>

#include <algorithm>
#include <atomic>
#include <list>

namespace geodesy {

namespace {

// The number of systems that each thread keeps ready. A surveyor works in one or two, but a list of systems uses many
// of them only once.
constexpr std::size_t maxCachedSystems = 32;

// The path of a file is written in hexadecimal digits after this prefix, because a comma or a blank would end the file
// name inside an operation.
constexpr const char *hiddenPath = "quillmark-";

const char *findFile(PJ_CONTEXT *, const char *name, void *memory)
{
    const QByteArray wanted(name);
    if (!wanted.startsWith(hiddenPath))
        return nullptr;
    QByteArray &path = *static_cast<QByteArray *>(memory);
    path = QByteArray::fromHex(wanted.mid(qstrlen(hiddenPath)));
    return path.constData();
}

struct ThreadProj {
    PJ_CONTEXT *context = proj_context_create();
    QByteArray foundFile;
    std::list<PreparedSystem> systems; // the last used one is first

    ThreadProj()
    {
        proj_log_level(context, PJ_LOG_NONE);
        proj_context_set_enable_network(context, 0);
        proj_context_set_file_finder(context, findFile, &foundFile);
    }
    ~ThreadProj()
    {
        systems.clear();
        proj_context_destroy(context);
    }
};

ThreadProj &threadProj()
{
    thread_local ThreadProj own;
    return own;
}

Projection created(PJ_CONTEXT *context, const std::string &operation)
{
    return Projection(operation.empty() ? nullptr : proj_create(context, operation.c_str()));
}

} // namespace

PJ_CONTEXT *threadContext() { return threadProj().context; }

unsigned long long newPreparationId()
{
    static std::atomic<unsigned long long> given = 0;
    return ++given;
}

std::string fileInOperation(const std::string &path)
{
    return hiddenPath + QByteArray::fromStdString(path).toHex().toStdString();
}

const PreparedSystem &preparedSystem(
    unsigned long long id, const std::string &datumShift, const std::string &projection)
{
    ThreadProj &own = threadProj();
    if (!own.systems.empty() && own.systems.front().id == id)
        return own.systems.front();
    const auto found = std::find_if(
        own.systems.begin(), own.systems.end(), [id](const PreparedSystem &system) { return system.id == id; });
    if (found != own.systems.end()) {
        own.systems.splice(own.systems.begin(), own.systems, found);
        return own.systems.front();
    }
    own.systems.push_front({id, created(own.context, datumShift), created(own.context, projection)});
    if (own.systems.size() > maxCachedSystems)
        own.systems.pop_back();
    return own.systems.front();
}

} // namespace geodesy
