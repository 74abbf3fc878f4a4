/*
 * Counts how many scenes of a database name each file, so that questions about a file's use don't
 * require reading each scene again. KnownScenes scans the scene folder, keeps the scenes whose
 * file state is unchanged and reads the others, adjusting the counts as it goes. It is kept by
 * database path between questions, and a NamedByScenes object fetches and updates it at its first
 * question, then answers from it. Scenes that can't be read make the answers cautious: every file
 * then counts as used.
 */
#include <sys/stat.h>

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "core/database/autosave.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_scan.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/listnode.h"
#include "core/database/scene_files.h"
#include "core/system/latin.h"
#include "core/system/progress.h"

namespace
{
// Differs whenever the file was replaced or written to
struct FileState {
    explicit FileState(const struct stat &status)
        : device(status.st_dev), number(status.st_ino), size(status.st_size), written(status.st_mtim),
          changed(status.st_ctim)
    {
    }
    bool operator==(const FileState &other) const
    {
        const auto isSame = [](const timespec &a, const timespec &b) {
            return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
        };
        // Device and number reveal a file replaced by another, even one of equal size. The time of
        // the last status change also reveals a write after which the modification time was set
        // back.
        return device == other.device && number == other.number && size == other.size &&
               isSame(written, other.written) && isSame(changed, other.changed);
    }

    dev_t device;
    ino_t number;
    off_t size;
    timespec written, changed;
};
} // namespace

// The scenes of a database in their state when they were last read
class KnownScenes
{
  public:
    explicit KnownScenes(std::string path) : database(std::move(path)) {}

    const std::string database;
    std::map<std::string, int> named;            // "MODELS/car-wheel.3-0": number of scenes that use it
    std::map<std::string, FileState> unreadable; // by path; these are read again each time

    // ignoredScene: the path of a scene that doesn't count
    void update(const std::string &ignoredScene)
    {
        Files toRead = findScenesToRead(ignoredScene);
        // A scene that was unreadable and hasn't changed since doesn't count here. Otherwise many
        // permanently unreadable scenes would cause the long reading without the lock at each
        // update.
        const auto isChanged = [this](const auto &file) {
            const auto tried = unreadable.find(file.first);
            return tried == unreadable.end() || !(tried->second == file.second);
        };
        if (constexpr int quicklyRead = 10; std::ranges::count_if(toRead, isChanged) > quicklyRead) {
            // takes long, so other users may write meanwhile
            LockWhenWriting::withoutLock([&] { read(toRead); });
            // Searched again under the lock, because files may have changed during the reading.
            // Usually little is left for the final read.
            toRead = findScenesToRead(ignoredScene);
        }
        read(toRead);
    }

    // Nothing: this scene wasn't read
    std::optional<SceneUses> usesOf(const std::string &path) const
    {
        const auto scene = scenes.find(path);
        if (scene == scenes.end())
            return {};
        // Only scenes that were read in full are stored, hence true. Each key is split at its
        // first slash: "MODELS/car-wheel.3-0" gives the chapter "MODELS" and the name
        // "car-wheel.3-0".
        SceneUses uses{true, {}};
        for (const auto use : scene->second.uses) {
            const size_t slash = use->first.find('/');
            uses.chapters[use->first.substr(0, slash)].push_back(use->first.substr(slash + 1));
        }
        return uses;
    }

  private:
    struct Scene {
        FileState state;
        // Iterators of a std::map stay valid while other entries come and go. An entry is erased
        // only when its count reaches 0, so when no scene refers to it any more.
        std::vector<std::map<std::string, int>::iterator> uses;
    };

    using Files = std::vector<std::pair<std::string, FileState>>;

    // Scenes that have changed since they were read, or couldn't be read
    Files findScenesToRead(const std::string &ignoredScene)
    {
        const FileScan scan{
            .root = database + "/SCENES/", .match = FileMatch::suffix, .argument = "dsc", .recurse = true};
        // All scenes are taken out and the unchanged ones put back. What remains has changed or
        // vanished, and its uses must be subtracted before a changed scene is read and counted
        // again.
        std::map<std::string, Scene> formerScenes = std::exchange(scenes, {});
        Files toRead;
        scanFiles(scan, [&](const FoundFile &file) {
            if (S_ISDIR(file.status.st_mode))
                return;
            const auto known = formerScenes.find(file.path);
            if (known != formerScenes.end() && known->second.state == FileState(file.status))
                scenes.insert(formerScenes.extract(known));
            else if (file.path != ignoredScene)
                toRead.emplace_back(file.path, file.status);
        });
        for (const auto &[path, scene] : formerScenes)
            forget(scene);
        return toRead;
    }

    // Undoes exactly what read added. A name listed twice in a scene was counted twice and is
    // stored twice, so the entry is erased only at the second step.
    void forget(const Scene &scene)
    {
        for (const auto use : scene.uses)
            if (--use->second == 0)
                named.erase(use);
    }

    void read(const Files &files)
    {
        // A progress window that is already open belongs to the caller, so it is neither replaced
        // nor closed here.
        const bool isShown = files.size() > 10 && !VN_dialogInProgressIsOpen();
        if (isShown)
            VN_dialogInProgressOpen("Checking Scenes... Please wait");
        unreadable.clear();
        for (size_t i = 0; i < files.size(); ++i) {
            const auto &[path, state] = files[i];
            const SceneUses uses = readSceneUses(path);
            Scene scene{state, {}};
            for (const auto &[chapter, names] : uses.chapters)
                for (const std::string &name : names) {
                    // A new entry starts at 0, so its first use makes it 1.
                    const auto use = named.try_emplace(chapter + "/" + name).first;
                    ++use->second;
                    scene.uses.push_back(use);
                }
            if (uses.isWhole) {
                scenes.emplace(path, std::move(scene));
            } else {
                // The names of an incomplete scene were counted above and are taken back. The
                // scene is remembered with its state and, not being among the known ones, is found
                // again by the next search.
                forget(scene);
                unreadable.emplace(path, state);
            }
            if (isShown)
                VN_dialogInProgressSet("", float(i) * 100 / float(files.size()));
        }
        if (isShown)
            VN_dialogInProgressClose();
    }

    std::map<std::string, Scene> scenes; // by path
};

// By path of the database, since a move examines two in turn. While an entry is being updated it is null, in case an
// emergency save interrupts the update.
static std::map<std::string, std::shared_ptr<KnownScenes>> lastKnown;

// The update happens once for each object, at its first question. Objects for the same database
// share the result, so the update made for a later one can also change what an earlier one sees.
const KnownScenes &NamedByScenes::scenes()
{
    if (!known) {
        std::shared_ptr<KnownScenes> latest = std::exchange(lastKnown[db->path], nullptr);
        if (!latest)
            latest = std::make_shared<KnownScenes>(db->path);
        latest->update(ignoredScene);
        known = lastKnown[db->path] = latest;
    }
    return *known;
}

// Another user's scene may stay unreadable. Saves tell the user once for each scene, not for each of its versions.
bool NamedByScenes::areAllReadable()
{
    static auto &reportedScenes = *new std::set<std::string>;
    const KnownScenes &current = scenes();
    const std::string folder = VN_diskPath(std::string(db->path) + "/SCENES/");
    // Each object tells at most once. During a save, a scene already reported is passed over. The
    // name shown lacks the folder and the four characters of ".dsc": "SCENES/act1/walk.2-0.dsc"
    // becomes "act1/walk.2-0".
    if (!std::exchange(hasTold, true))
        for (const auto &[path, state] : current.unreadable)
            if (reportedScenes.insert(VN_sceneOfFile(path)).second || !vn_saveUnderWay())
                reportUnreadable(
                    VN_latinFromUtf8(path.substr(folder.size(), path.size() - folder.size() - 4)));
    return current.unreadable.empty();
}

// Also true if some scene can't be read, since that one might use the file. The name is converted
// because the keys are in Latin encoding.
bool NamedByScenes::contains(const char *chapter, const std::string &fullName)
{
    return !areAllReadable() ||
           scenes().named.contains(std::string(chapter) + "/" + VN_latinFromUtf8(fullName));
}

// Adds the matching names, without the chapter, to the list. The map is sorted, so all keys with
// this beginning follow each other from lower_bound on. False means that the list may be
// incomplete.
bool NamedByScenes::beginningWith(const char *chapter, const std::string &beginning,
                                  std::vector<std::string> *names)
{
    const std::string folder = std::string(chapter) + "/", first = folder + VN_latinFromUtf8(beginning);
    const std::map<std::string, int> &named = scenes().named;
    for (auto entry = named.lower_bound(first); entry != named.end() && entry->first.starts_with(first);
         ++entry)
        names->push_back(entry->first.substr(folder.size()));
    return areAllReadable();
}

SceneUses NamedByScenes::usesOf(const std::string &path)
{
    std::optional<SceneUses> uses = scenes().usesOf(path);
    // A scene that isn't among the known ones, such as an unreadable one, is read directly, and
    // the result tells whether that succeeded.
    return uses ? std::move(*uses) : readSceneUses(path);
}

std::function<bool(const std::string &)> vn_isNamedIn(VN_DbInfo *db, const std::string &ignoredScene)
{
    const std::string database = VN_diskPath(db->path) + "/";
    // The returned function owns its NamedByScenes, and is mutable because the first question
    // loads the scenes. Files outside the database are never named in it.
    return [database, uses = NamedByScenes(db, ignoredScene)](const std::string &path) mutable {
        if (!path.starts_with(database))
            return false;
        // Subfolders don't matter: "MODELS/cars/wheel.3-0.abc" gives the chapter "MODELS" and the
        // file "wheel.3-0.abc". Only the part after the last dot is cut off below, so the version
        // stays in the name.
        const std::string inside = path.substr(database.size()), chapter = inside.substr(0, inside.find('/')),
                          file = inside.substr(inside.rfind('/') + 1);
        return uses.contains(chapter.c_str(), file.substr(0, file.rfind('.')));
    };
}
