#pragma once

#include <proj.h>

#include <memory>
#include <string>

namespace geodesy {

struct ProjDeleter {
    void operator()(PJ *object) const { proj_destroy(object); }
    void operator()(PJ_OBJ_LIST *list) const { proj_list_destroy(list); }
    void operator()(PJ_OPERATION_FACTORY_CONTEXT *factory) const { proj_operation_factory_context_destroy(factory); }
};
using Projection = std::unique_ptr<PJ, ProjDeleter>;

/// PROJ's context of the calling thread, since PROJ's objects must not be shared between threads.
PJ_CONTEXT *threadContext();

/// A number for something that threads prepare for themselves; no two calls give the same.
unsigned long long newPreparationId();

/// How a file is named inside an operation, whatever signs its path has.
std::string fileInOperation(const std::string &path);

/// A system's two operations, ready for the calling thread.
struct PreparedSystem {
    unsigned long long id = 0;
    Projection datumShift;
    Projection projection;
};

/// Prepares the operations when the thread uses the system for the first time. An operation that PROJ refuses is null.
const PreparedSystem &preparedSystem(
    unsigned long long id, const std::string &datumShift, const std::string &projection);

} // namespace geodesy
