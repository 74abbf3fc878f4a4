// Loads shared objects and looks up their functions.

#include <dlfcn.h>
#include <stdlib.h>

#include <utility>

#include "core/opensyst/custom_dso.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/installation.h"
#include "core/system/text.h"

enum { SYMBOL_MISSING = VN_ERR_DYNAMIC_OBJECTS + 1, UNLOAD_FAILED };

int VN_dynalinkLoad(const char *path, void **handle)
{
    if (!handle)
        return VN_error(VN_ERR_BAD_ARGUMENT, "VN_dynalinkLoad(): handle:");
    *handle = nullptr;
    if (!path)
        return VN_error(VN_ERR_BAD_ARGUMENT, "VN_dynalinkLoad(): name:");

    vn_showLibraryToModules();
    *handle = dlopen(path, RTLD_LAZY);
    return *handle ? 0 : VN_error(VN_ERR_DYNAMIC_OBJECTS, "VN_dynalinkLoad():", dlerror());
}

int VN_dynalinkResolveSymbol(void *handle, const char *name, void **address)
{
    if (!address)
        return VN_error(VN_ERR_BAD_ARGUMENT, "VN_dynalinkResolveSymbol(): address:");
    *address = nullptr;
    if (!handle)
        return VN_error(VN_ERR_BAD_ARGUMENT, "VN_dynalinkResolveSymbol(): handle:");
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "VN_dynalinkResolveSymbol(): name:");

    *address = dlsym(handle, name);
    return *address ? 0 : VN_error(SYMBOL_MISSING, "VN_dynalinkResolveSymbol():", dlerror());
}

int VN_dynalinkUnload(void *handle)
{
    if (!handle)
        return VN_error(VN_ERR_BAD_ARGUMENT, "VN_dynalinkUnload(): handle:");
    return dlclose(handle) == 0 ? 0 : VN_error(UNLOAD_FAILED, "VN_dynalinkUnload():", dlerror());
}

int VN_cusRunStandalone(const char *function, int count, char **arguments)
{
    void *handle, *entry;
    int status = VN_dynalinkLoad(count > 0 ? arguments[0] : nullptr, &handle);
    if (status)
        return status;

    status = VN_dynalinkResolveSymbol(handle, function, &entry);
    if (status == 0)
        status = reinterpret_cast<int (*)(int, char **)>(entry)(count, arguments);
    VN_dynalinkUnload(handle);
    return status;
}

// ---- The link of an effect, from its description

dynamic_link *VN_dynamicLinkCreate()
{
    return static_cast<dynamic_link *>(VN_calloc(1, sizeof(dynamic_link)));
}

void VN_dynamicLinkDelete(dynamic_link **link)
{
    if (!link || !*link)
        return;

    for (; (*link)->users > 0; --(*link)->users)
        VN_dynalinkUnload((*link)->handle);
    for (dynamic_symbol *symbol = (*link)->symbols.first; symbol;) {
        free(symbol->name);
        free(std::exchange(symbol, symbol->next));
    }
    free((*link)->path);
    free(std::exchange(*link, nullptr));
}

dynamic_symbol *VN_dynamicLinkAddSymbol(dynamic_link *link, const char *name, int type)
{
    auto *symbol = link ? static_cast<dynamic_symbol *>(VN_calloc(1, sizeof(dynamic_symbol))) : nullptr;
    if (symbol) {
        symbol->name = stringCopy(name);
        symbol->type = type;
        symbol->next = std::exchange(link->symbols.first, symbol);
    }
    return symbol;
}
