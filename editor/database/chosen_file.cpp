/*
 * Opens the database browser for reading or writing and packs the user's choice into a
 * vn_ChosenFile. The browser returns an allocated name and leaves the path in globals, so each
 * function copies both at once and frees the name. Results for writing also carry a lock, and
 * vn_chooseFilePlace checks again that the file to be replaced is still the one the user agreed to
 * lose.
 */
#include "editor/database/chosen_file.h"

#include <stdlib.h>

#include "core/database/dbdir.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/system/question.h"
#include "core/system/text.h"
#include "editor/database/dialogs/pane.h"
#include "editor/database/scenefile.h"

// The browser leaves the path in VN_dBWorkFname and VN_dBWorkFnameExt, which the next read or write overwrites.
static vn_ChosenFile chosenFile(const char *fullName)
{
    VN_DbListNode *node =
        fullName ? VN_dbScnGetListNode(fullName, /*extra=*/nullptr, /*cutSuffix=*/0) : nullptr;
    // The strings are copied here, before the node that owns the name is freed.
    const vn_ChosenFile file = {node && node->name ? node->name : "", fullName ? fullName : "",
                                VN_dBWorkFname, VN_dBWorkFnameExt};
    VN_dbListNodeFree(node);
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

std::optional<vn_ChosenFile> vn_chooseElementPlace(int chapter, const char *suffix, const std::string &name,
                                                   bool *stopsAll)
{
    std::optional<vn_ChosenFile> file;
    // The browser gets the address and may put another text there, so this has to be a heap copy,
    // and whatever it points to afterwards is freed.
    char *placed = stringCopy(name.c_str());
    std::shared_ptr<LockWhenWriting> lock;
    // 1 means a place was chosen and 2 that the remaining elements are cancelled too.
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
    if (VN_dbGetFiles(chapter, int(suffixes.size()), suffixes.data(), /*multiple=*/0, /*canBeViewed=*/0,
                      level, mode, &fullName, /*directory=*/nullptr, /*suffix=*/nullptr))
        file = chosenFile(fullName);
    free(fullName);
    return file;
}

// Asks again if another user has saved the file since the user agreed to replace it.
static bool mayStillReplace(const std::string &path, uint64_t answeredState)
{
    // A state of 0 passes without a question, and so does the state that the user has already
    // answered for.
    const uint64_t state = vn_fileState(path);
    if (state == 0 || state == answeredState)
        return true;
    const auto question = [&] {
        // Shows the name without folders. If there is no slash, rfind gives npos, and npos + 1 is
        // 0, so the whole path is shown.
        return vn_dialogAskLoss(path.substr(path.rfind('/') + 1).c_str(), vn_whoSaved(path).c_str(),
                                "Overwrite?", "Yes", "No");
    };
    // The state is part of the key, so a kept answer holds for one saved state only, and a further
    // save by someone else asks again. 0 is the first button, "Yes".
    return vn_KeptAnswers::ask(path + " " + std::to_string(state), question) == 0;
}

std::optional<vn_ChosenFile> vn_chooseFilePlace(int chapter, std::span<const char *const> suffixes,
                                                VN_DbLevel level, bool staysThere)
{
    char *fullName = nullptr;
    // Goes in as the level where the browser starts and comes back as the one where the user
    // ended, which decides whether the lock is for the library.
    int lastLevel = level;
    if (!VN_dbSaveFile(chapter, int(suffixes.size()), suffixes.data(), &lastLevel, staysThere, /*mode=*/-1,
                       &fullName, /*directory=*/nullptr, /*suffix=*/nullptr))
        return std::nullopt;

    vn_ChosenFile file = chosenFile(fullName);
    free(fullName);
    VN_DbInfo *const db = lastLevel == VN_DBLEVEL_ELEMENTS ? VN_pDbLib : nullptr;
    const uint64_t answeredState = vn_replacedState();
    file.lock = std::make_shared<LockWhenWriting>(db);
    // After a "No", `file` is destroyed on return and its lock with it, so the place doesn't stay
    // reserved.
    if (!vn_planUnderLock(db, [&] { return mayStillReplace(file.file, answeredState); }))
        return std::nullopt;
    return file;
}
