#include "editor/database/chosen_file.h"

#include <stdlib.h>

#include "core/database/listnode.h"
#include "core/system/text.h"
#include "editor/database/scenefile.h"

// The browser leaves the path in the work names, which the next read or write uses again.
static vn_ChosenFile chosenFile(const char *fullName)
{
    VN_DbListNode *names = fullName ? VN_dbScnGetListNode(fullName, nullptr, 0) : nullptr;
    const vn_ChosenFile file = {names && names->name ? names->name : "", fullName ? fullName : "",
                                VN_dBWorkFname, VN_dBWorkFnameExt};
    VN_dbListNodeFree(names);
    return file;
}

std::optional<vn_ChosenFile> vn_chooseElementFile(int chapter, const char *suffix, VN_DbLevel level)
{
    std::optional<vn_ChosenFile> file;
    char *fullName = nullptr;
    if (VN_dbGetElement(chapter, &fullName, suffix, level))
        file = chosenFile(fullName);
    free(fullName);
    return file;
}

std::optional<vn_ChosenFile> vn_placeElementFile(int chapter, const char *suffix, const std::string &name,
                                                 bool *stopsAll)
{
    std::optional<vn_ChosenFile> file;
    char *placed = stringCopy(name.c_str());
    std::shared_ptr<LockWhenWriting> lock;
    const int answer = VN_dbSaveElement(chapter, &placed, suffix, stopsAll != nullptr, &lock);
    if (answer == 1)
        file = {placed ? placed : "", "", VN_dBWorkFname, VN_dBWorkFnameExt, std::move(lock)};
    if (stopsAll)
        *stopsAll = answer == 2;
    free(placed);
    return file;
}

std::optional<vn_ChosenFile> vn_chooseFile(int chapter, std::span<const char *const> suffixes,
                                           VN_DbLevel level, VN_DbMode mode)
{
    std::optional<vn_ChosenFile> file;
    char *fullName = nullptr;
    if (VN_dbGetFiles(chapter, int(suffixes.size()), suffixes.data(), 0, 0, level, mode, &fullName, nullptr,
                      nullptr))
        file = chosenFile(fullName);
    free(fullName);
    return file;
}

std::optional<vn_ChosenFile> vn_placeFile(int chapter, std::span<const char *const> suffixes,
                                          VN_DbLevel level, bool staysThere)
{
    std::optional<vn_ChosenFile> file;
    char *fullName = nullptr;
    int last = level;
    if (VN_dbSaveFile(chapter, int(suffixes.size()), suffixes.data(), &last, staysThere, -1, &fullName, nullptr,
                      nullptr))
        file = chosenFile(fullName);
    free(fullName);
    return file;
}
