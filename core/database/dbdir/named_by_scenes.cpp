#include <sys/stat.h>

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/database/autosave.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_scan.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/listnode.h"
#include "core/editor_calls.h"
#include "core/system/latin.h"

namespace
{
// Another one whenever a file was replaced or written to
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
        return device == other.device && number == other.number && size == other.size &&
               isSame(written, other.written) && isSame(changed, other.changed);
    }

    dev_t device;
    ino_t number;
    off_t size;
    timespec written, changed;
};
} // namespace

// The scenes of a database as they were read last
class KnownScenes
{
  public:
    explicit KnownScenes(std::string path) : database(std::move(path)) {}

    const std::string database;
    std::map<std::string, int> named; // "MODELS/car-wheel.3-0": by how many scenes
    bool whole = true;                // all could be read
    int save = 0;                     // for which they were brought up to date: once is enough

    void update()
    {
        const FileScan scan{
            .root = database + "/SCENES/", .match = FileMatch::suffix, .argument = "dsc", .recurse = true};
        std::map<std::string, Scene> before = std::exchange(scenes, {});
        std::vector<std::pair<std::string, FileState>> others;
        scanFiles(scan, [&](const FoundFile &file) {
            if (S_ISDIR(file.status.st_mode))
                return;
            const auto known = before.find(file.path);
            if (known != before.end() && known->second.state == FileState(file.status))
                scenes.insert(before.extract(known));
            else
                others.emplace_back(file.path, file.status);
        });
        for (const auto &[path, scene] : before)
            forget(scene);
        read(others);
    }

  private:
    struct Scene {
        FileState state;
        std::vector<std::map<std::string, int>::iterator> uses;
    };

    void forget(const Scene &scene)
    {
        for (const auto use : scene.uses)
            if (--use->second == 0)
                named.erase(use);
    }

    void read(const std::vector<std::pair<std::string, FileState>> &files)
    {
        const bool isShown = files.size() > 10 && !VN_dialogInProgressIsOpen();
        if (isShown)
            VN_dialogInProgressOpen("Checking Scenes... Please wait");
        whole = true;
        for (size_t i = 0; i < files.size(); ++i) {
            const auto &[path, state] = files[i];
            const SceneUses uses = readSceneUses(path);
            Scene scene{state, {}};
            for (const auto &[chapter, names] : uses.chapters)
                for (const std::string &name : names) {
                    const auto use = named.try_emplace(chapter + "/" + name).first;
                    ++use->second;
                    scene.uses.push_back(use);
                }
            if (uses.whole) {
                scenes.emplace(path, std::move(scene));
            } else { // it is tried again each time
                reportUnreadable(VN_dbfilenameRemovePath(path.c_str()));
                forget(scene);
                whole = false;
            }
            if (isShown)
                VN_dialogInProgressSet("", float(i) * 100 / float(files.size()));
        }
        if (isShown)
            VN_dialogInProgressClose();
    }

    std::map<std::string, Scene> scenes; // by path
};

// The emergency save may come while they are brought up to date: then it finds none.
static std::shared_ptr<KnownScenes> lastKnown;

const KnownScenes &NamedByScenes::scenes()
{
    if (!known) {
        std::shared_ptr<KnownScenes> latest = std::exchange(lastKnown, nullptr);
        if (!latest || latest->database != db->path)
            latest = std::make_shared<KnownScenes>(db->path);
        if (!latest->save || latest->save != vn_saveUnderWay())
            latest->update();
        latest->save = vn_saveUnderWay();
        known = lastKnown = latest;
    }
    return *known;
}

bool NamedByScenes::contains(const char *chapter, const std::string &fullName)
{
    return !scenes().whole ||
           scenes().named.contains(std::string(chapter) + "/" + VN_latinFromUtf8(fullName));
}

bool NamedByScenes::beginningWith(const char *chapter, const std::string &beginning,
                                  std::vector<std::string> *names)
{
    const std::string place = std::string(chapter) + "/", first = place + VN_latinFromUtf8(beginning);
    const std::map<std::string, int> &named = scenes().named;
    for (auto at = named.lower_bound(first); at != named.end() && at->first.starts_with(first); ++at)
        names->push_back(at->first.substr(place.size()));
    return scenes().whole;
}
