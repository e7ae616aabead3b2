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

/// Returns the PROJ context of the calling thread. PROJ objects must not be shared between threads.
PJ_CONTEXT *threadContext();

/// Returns a unique number, by which threads identify something that each prepares for itself.
unsigned long long newPreparationId();

/// Returns a name for the file that can be used inside a PROJ operation, whatever characters the path has.
std::string fileInOperation(const std::string &path);

/// The two operations of a system, prepared for the calling thread.
struct PreparedSystem {
    unsigned long long id = 0;
    Projection datumShift;
    Projection projection;
};

/// Returns the operations of a system. Prepares them when the thread uses the system for the first time. An operation
/// that PROJ rejects is nullptr.
const PreparedSystem &preparedSystem(
    unsigned long long id, const std::string &datumShift, const std::string &projection);

} // namespace geodesy
