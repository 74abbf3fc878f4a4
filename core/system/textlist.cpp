/*
 * Reads directories into sorted lists, filters these and works out the path that a chosen entry
 * leads to. VN_directoryGet marks folders in the field kind; VN_suffixMatch keeps them beside the
 * matching files, and VN_removeDirItem drops them. The names "." and ".." come from the directory
 * like the others, and VN_pathNameNew resolves them. The lists are built by vn_textListOfEntries,
 * own their texts and are freed by VN_textListDispose.
 */
#include "core/system/textlist.h"

#include <algorithm>
#include <dirent.h>
#include <errno.h>
#include <filesystem>
#include <memory>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/text.h"

const char *VN_suffix[15] = {".hrc", ".mdl", ".scn", ".spl",  ".pic", ".lin", ".txt", ".t3D",
                             ".shp", ".mtr", ".pal", ".path", ".col", "all",  ".rsrc"};

// The list takes over the texts of the entries.
VN_Textlist *vn_textListOfEntries(const std::vector<__VN_Textnode> &entries)
{
    auto *list = static_cast<VN_Textlist *>(VN_calloc(1, sizeof(VN_Textlist)));
    list->count = int32_t(entries.size());
    // The block has one entry more than the count and starts as zeros, so an empty entry remains
    // at the end. The copy takes only the pointers, so the caller must not free the texts any
    // more.
    list->entries =
        static_cast<__VN_Textnode *>(VN_calloc(unsigned(entries.size() + 1), sizeof(__VN_Textnode)));
    std::copy(entries.begin(), entries.end(), list->entries);
    return list;
}

VN_Textlist *vn_textListOf(const std::vector<std::string> &texts)
{
    std::vector<__VN_Textnode> entries(texts.size());
    for (size_t i = 0; i < texts.size(); ++i) {
        entries[i].selected = 1;
        entries[i].text = stringCopy(texts[i].c_str());
    }
    return vn_textListOfEntries(entries);
}

void VN_textListDispose(VN_Textlist **list)
{
    if (!list || !*list)
        return;

    // For a count of -1 the loop doesn't run, but the array with its one empty entry is still
    // freed below. What the other pointers of an entry refer to is left alone.
    for (int i = 0; i < (*list)->count; ++i)
        free((*list)->entries[i].text);
    free((*list)->entries);
    free(*list);
    *list = nullptr;
}

static bool comesBefore(const __VN_Textnode &a, const __VN_Textnode &b)
{
    // strcmp can't take null, so an entry without a text sorts like "", at the front.
    return strcmp(a.text ? a.text : "", b.text ? b.text : "") < 0;
}

void VN_textListSort(VN_Textlist *list)
{
    if (list && list->count > 0)
        std::stable_sort(list->entries, list->entries + list->count, comesBefore);
}

// ---- Directories

const char *vn_directoryObstacle(const char *path)
{
    std::error_code unknown;
    const std::filesystem::file_status status = std::filesystem::status(path, unknown);
    // access would accept a plain file that is readable and executable, so this case comes first.
    // A path that can't be examined falls through to access, which sets errno for the message.
    if (std::filesystem::exists(status) && !std::filesystem::is_directory(status))
        return strerror(ENOTDIR);
    return access(path, R_OK | X_OK) == 0 ? nullptr : strerror(errno);
}

// The type in the folder's entry saves one request for each file, of which there may be many thousands. A link to
// nothing counts as a file.
static bool isDirectory(DIR *directory, const dirent *entry)
{
    if (entry->d_type != DT_UNKNOWN && entry->d_type != DT_LNK)
        return entry->d_type == DT_DIR;
    struct stat status;
    // Without flags, fstatat follows links, so a link to a folder counts as a folder. The name is
    // looked up in the open directory, whatever the current one is.
    return fstatat(dirfd(directory), entry->d_name, &status, 0) == 0 && S_ISDIR(status.st_mode);
}

VN_Textlist *VN_directoryGet(const char *path)
{
    const std::unique_ptr<DIR, int (*)(DIR *)> directory(path ? opendir(path) : nullptr, closedir);
    if (!directory) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot read the directory %s: %s", path ? path : "",
                        strerror(errno));
        VN_Textlist *none = vn_textListOfEntries({});
        // Tells a failed read from an empty folder. The list is a real one and is disposed of as
        // usual.
        none->count = -1;
        return none;
    }

    VN_showActivity();
    std::vector<__VN_Textnode> entries;
    while (const dirent *entry = readdir(directory.get())) {
        __VN_Textnode node = {};
        // The next readdir may overwrite this entry, so its name is copied at once.
        node.text = stringCopy(entry->d_name);
        node.kind = isDirectory(directory.get(), entry);
        entries.push_back(node);
    }
    VN_Textlist *list = vn_textListOfEntries(entries);
    VN_textListSort(list);
    return list;
}

// The result has its own copies, so both lists must be disposed of. Only text, mark and kind are
// carried over, and a list with count -1 gives an empty one with count 0.
VN_Textlist *VN_suffixMatch(VN_Textlist *list, const char *suffix)
{
    std::vector<__VN_Textnode> matching;
    const std::string_view end = suffix;
    for (int i = 0; i < list->count; ++i) {
        const __VN_Textnode &entry = list->entries[i];
        const std::string_view name = entry.text;
        // A name that is nothing but the suffix doesn't match, since cutting would leave "". With
        // ".pic", "a.pic" becomes "a".
        const bool matches = name.size() > end.size() && name.ends_with(end);
        if (!matches && !entry.kind)
            continue;
        __VN_Textnode node = {};
        node.selected = entry.selected;
        node.kind = entry.kind;
        node.text = stringCopy(std::string(name.substr(0, name.size() - (matches ? end.size() : 0))).c_str());
        matching.push_back(node);
    }
    return vn_textListOfEntries(matching);
}

void VN_removeDirItem(VN_Textlist *list)
{
    int kept = 0;
    for (int i = 0; i < list->count; ++i) {
        if (list->entries[i].kind)
            free(list->entries[i].text);
        else
            list->entries[kept++] = list->entries[i];
    }
    if (list->count < 0)
        return;
    // The places behind the kept entries still hold pointers that were moved or freed. Zeros leave
    // each text one owner: a folder, "a", a folder and "b" become "a", "b" and two empty entries,
    // with count 2.
    std::fill(list->entries + kept, list->entries + list->count, __VN_Textnode{});
    list->count = kept;
}

// The parent of "/" is "/".
static std::string parentOf(std::string directory)
{
    if (directory == ".") {
        const std::unique_ptr<char, void (*)(void *)> here(getcwd(nullptr, 0), free);
        if (here)
            directory = here.get();
    }
    while (directory.size() > 1 && directory.back() == '/')
        directory.pop_back();
    const size_t slash = directory.rfind('/');
    // At least the first character stays, so "/usr" gives "/". "/usr/people/" has lost its last
    // "/" above and gives "/usr".
    return slash == std::string::npos ? directory : directory.substr(0, std::max(slash, size_t(1)));
}

char *VN_pathNameNew(char *directory, char *entry)
{
    // The result is made after both arguments are freed, so it needs these copies.
    const std::string folder = directory ? directory : "", name = entry ? entry : "";
    free(directory);
    free(entry);
    return name == "."    ? stringCopy(folder.c_str())
           : name == ".." ? stringCopy(parentOf(folder).c_str())
                          : stringCopy((folder + (folder.ends_with('/') ? "" : "/") + name).c_str());
}
