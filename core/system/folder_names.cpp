#include "core/system/folder_names.h"

#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <stdlib.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string_view>

bool vn_isOnLocalDisk(const std::string &path)
{
    constexpr unsigned long ext = 0xEF53, xfs = 0x58465342, btrfs = 0x9123683E, f2fs = 0xF2F52010,
                            zfs = 0x2FC12FC1, memory = 0x01021994, layers = 0x794C7630;
    struct statfs status;
    if (statfs(path.c_str(), &status) != 0)
        return false;
    const auto kind = static_cast<unsigned long>(status.f_type) & 0xFFFFFFFF;
    constexpr unsigned long local[] = {ext, xfs, btrfs, f2fs, zfs, memory, layers};
    return std::find(std::begin(local), std::end(local), kind) != std::end(local);
}

namespace
{

struct Names {
    std::set<std::string, std::less<>> files;
    // Folders, links and other special entries, whose type is checked each time.
    std::set<std::string, std::less<>> others;

    void add(std::string_view name, bool isFile) { (isFile ? files : others).emplace(name); }
    void drop(std::string_view name)
    {
        for (auto *names : {&files, &others})
            if (const auto entry = names->find(name); entry != names->end())
                names->erase(entry);
    }
};

// Calls visit(name, whether it is a plain file) for each entry, in the folder's own order
template <class Found>
void forEachEntry(const std::string &folder, Found visit)
{
    DIR *stream = opendir(folder.c_str());
    if (!stream)
        return;
    while (const dirent *entry = readdir(stream)) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != "..")
            visit(name, entry->d_type != DT_DIR && entry->d_type != DT_LNK && entry->d_type != DT_UNKNOWN);
    }
    closedir(stream);
}

bool isFolder(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

// ---- Folders that the system watches

class LargeFolders
{
  public:
    ~LargeFolders() { end(); }

    // Null for folders whose names aren't cached
    const Names *namesIn(const std::string &folder)
    {
        if (changeQueue >= 0 && owner != getpid())
            return nullptr; // a forked process shares the queue, and would take changes away from the first process
        if (changeQueue < 0 && !begin())
            return nullptr;

        // For a folder that is watched already this returns the same number. Another folder under the same path gets
        // another number.
        const int watch = inotify_add_watch(changeQueue, folder.c_str(),
                                            IN_ONLYDIR | IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO);
        if (watch < 0)
            return nullptr;
        applyChanges();
        if (const auto known = cached.find(watch); known != cached.end()) {
            known->second.folder = folder;
            return &known->second;
        }

        CachedNames names{{}, folder};
        if (vn_isOnLocalDisk(folder))
            forEachEntry(folder, [&](std::string_view name, bool isFile) { names.add(name, isFile); });
        if (names.files.size() < worthKeeping) {
            inotify_rm_watch(changeQueue, watch);
            return nullptr;
        }
        return &(cached[watch] = std::move(names));
    }

  private:
    struct CachedNames : Names {
        std::string folder;
    };

    static constexpr size_t worthKeeping = 250; // smaller folders are read quickly enough

    bool begin()
    {
        changeQueue = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        owner = getpid();
        return changeQueue >= 0;
    }

    void end()
    {
        if (changeQueue >= 0)
            close(changeQueue);
        changeQueue = -1;
        cached.clear();
    }

    // The names may have been read after a change that is still in the queue. The last event for a name is right in any
    // case.
    void applyChanges()
    {
        alignas(inotify_event) char buffer[1 << 16];
        for (ssize_t size; (size = ::read(changeQueue, buffer, sizeof buffer)) > 0;)
            for (const char *at = buffer; at < buffer + size;) {
                const auto &event = *reinterpret_cast<const inotify_event *>(at);
                at += sizeof event + event.len;
                applyChange(event);
            }
    }

    void applyChange(const inotify_event &event)
    {
        if (event.mask & IN_Q_OVERFLOW)
            return cached.clear();
        const auto entry = cached.find(event.wd);
        if (entry == cached.end())
            return;
        if (event.mask & IN_IGNORED) {
            cached.erase(entry);
            return;
        }
        if (event.len == 0)
            return;

        CachedNames &names = entry->second;
        names.drop(event.name);
        struct stat status;
        if (event.mask & (IN_CREATE | IN_MOVED_TO))
            names.add(event.name, lstat((names.folder + "/" + event.name).c_str(), &status) == 0 &&
                                      S_ISREG(status.st_mode));
    }

    int changeQueue = -1;
    pid_t owner = 0;
    std::map<int, CachedNames> cached; // by the numbers that inotify gives
};

} // namespace

// ---- Changes by other machines on a network disk

// Creates and removes an empty folder. Its name is that of a Temporary, so if it should be left behind, it is cleaned
// up like one. An actual Temporary would also clean up the leftovers of others, which a load must not do.
static bool refresh(const std::string &folder)
{
    std::string own = folder + "/.lumacast-XXXXXX";
    return mkdtemp(own.data()) && rmdir(own.c_str()) == 0;
}

bool vn_refreshFolder(const std::string &folder)
{
    if (!vn_FreshFolders::current)
        return !vn_isOnLocalDisk(folder) && refresh(folder);
    vn_FreshFolders::current->namesIn(folder);
    return false; // the folder has been refreshed before it was first read
}

thread_local vn_FreshFolders *vn_FreshFolders::current = nullptr;

vn_FreshFolders::vn_FreshFolders()
{
    if (!current)
        current = this;
}

vn_FreshFolders::~vn_FreshFolders()
{
    if (current == this)
        current = nullptr;
}

bool vn_FreshFolders::isOnLocalDisk(const std::string &folder)
{
    struct stat status;
    if (stat(folder.c_str(), &status) != 0)
        return true; // there is no such folder
    const auto [known, isNew] = disks.try_emplace(status.st_dev);
    if (isNew)
        known->second = vn_isOnLocalDisk(folder);
    return known->second;
}

const std::optional<vn_FreshFolders::Names> &vn_FreshFolders::namesIn(const std::string &folder)
{
    const auto [known, isNew] = folders.try_emplace(folder.ends_with('/') ? folder : folder + "/");
    std::optional<Names> &names = known->second;
    if (isNew && !isOnLocalDisk(folder)) {
        refresh(folder);
        names.emplace();
        forEachEntry(folder, [&](std::string_view name, bool) { names->emplace(name); });
    }
    return names;
}

bool vn_FreshFolders::haveLost(const std::string &path)
{
    const size_t nameStart = path.rfind('/') + 1;
    if (!current || nameStart == 0)
        return false;
    const std::optional<Names> &names = current->namesIn(path.substr(0, nameStart));
    if (!names || names->contains(path.substr(nameStart)))
        return false;

    // This machine may have created the file since then. Opening it asks the server, which would take too long for each
    // of thousands.
    const int file = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    if (file >= 0)
        close(file);
    return file < 0 && errno == ENOENT;
}

// ---- Entries

namespace
{
class Beginnings
{
  public:
    // Sorted, and without any that begins with another one. So at most one of them fits a name: the last one that isn't
    // sorted behind it.
    explicit Beginnings(std::vector<std::string> wanted)
    {
        std::sort(wanted.begin(), wanted.end());
        for (std::string &beginning : wanted)
            if (sorted.empty() || !beginning.starts_with(sorted.back()))
                sorted.push_back(std::move(beginning));
    }

    bool fit(std::string_view name) const
    {
        const auto behind = std::upper_bound(sorted.begin(), sorted.end(), name);
        return behind != sorted.begin() && name.starts_with(behind[-1]);
    }

    std::vector<std::string> sorted;
};
} // namespace

// Adds entries whose type has to be looked up: folders, and links to files
static void addOther(const std::string &folder, std::string_view name, const Beginnings &beginnings,
                     std::vector<vn_FolderEntry> &entries)
{
    const bool isDirectory = isFolder(folder + "/" + std::string(name));
    if (isDirectory || beginnings.fit(name))
        entries.push_back({std::string(name), isDirectory});
}

static std::vector<vn_FolderEntry> readEntries(const std::string &folder, const Beginnings &beginnings)
{
    std::vector<vn_FolderEntry> entries;
    forEachEntry(folder, [&](std::string_view name, bool isFile) {
        if (!isFile)
            addOther(folder, name, beginnings, entries);
        else if (beginnings.fit(name))
            entries.push_back({std::string(name), false});
    });
    return entries;
}

static std::vector<vn_FolderEntry> cachedEntries(const std::string &folder, const Names &names,
                                                 const Beginnings &beginnings)
{
    std::vector<vn_FolderEntry> entries;
    for (const std::string &beginning : beginnings.sorted)
        for (auto at = names.files.lower_bound(beginning);
             at != names.files.end() && at->starts_with(beginning); ++at)
            entries.push_back({*at, false});
    for (const std::string &name : names.others)
        addOther(folder, name, beginnings, entries);
    return entries;
}

std::vector<vn_FolderEntry> vn_folderEntries(const std::string &folder,
                                             const std::vector<std::string> &wanted)
{
    static std::mutex oneAtATime;
    static LargeFolders folders;

    const bool isOnNetwork = vn_FreshFolders::current && vn_FreshFolders::current->namesIn(folder);

    // The lock is only tried: a thread that has crashed may hold it, and the emergency save must not wait for it.
    const Beginnings beginnings(wanted);
    const std::unique_lock guard(oneAtATime, std::try_to_lock);
    const bool isEachWanted = beginnings.fit("");
    const Names *names = guard && !isEachWanted && !isOnNetwork ? folders.namesIn(folder) : nullptr;
    std::vector<vn_FolderEntry> entries =
        names ? cachedEntries(folder, *names, beginnings) : readEntries(folder, beginnings);
    std::sort(entries.begin(), entries.end(),
              [](const vn_FolderEntry &a, const vn_FolderEntry &b) { return a.name < b.name; });
    return entries;
}
