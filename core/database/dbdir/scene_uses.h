#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

struct VN_DbInfo;
struct __VN_Elem;

// The elements that a scene uses, read from its description without loading the scene.
struct SceneUses {
    // False: the file couldn't be opened, or ends within the list. Before deleting, treat every element as used then
    bool isWhole = false;
    std::map<std::string, std::vector<std::string>> chapters; // full names of elements by chapter
};

SceneUses readSceneUses(const std::string &path);
void reportUnreadable(const std::string &scene);

// For a scene from VN_dbListScenes, with or without its suffix
SceneUses readSceneUses(const VN_DbInfo *db, const __VN_Elem *scene);

class KnownScenes;

// The elements that all scenes of a database use. The scenes are read for the first question, and only if they have
// changed since they were read last, since a database may have many
class NamedByScenes
{
  public:
    // ignoredScene: the path of a scene that doesn't count, such as one that was just written
    explicit NamedByScenes(VN_DbInfo *database, std::string ignoredScene = "")
        : db(database), ignoredScene(std::move(ignoredScene))
    {
    }
    bool contains(const char *chapter, const std::string &fullName); // also true if a scene can't be read

    // Full names of elements in a chapter. False: a scene can't be read
    bool beginningWith(const char *chapter, const std::string &beginning, std::vector<std::string> *names);

    SceneUses usesOf(const std::string &path); // of one scene

  private:
    const KnownScenes &scenes();
    bool areAllReadable();

    VN_DbInfo *db;
    std::string ignoredScene;
    std::shared_ptr<const KnownScenes> known;
    bool hasTold = false; // the user was told which scenes can't be read
};

// Returns a function that tells whether a scene of the database uses the file with this path. The scenes are read by
// its first call
std::function<bool(const std::string &path)> vn_isNamedIn(VN_DbInfo *db,
                                                          const std::string &ignoredScene = "");
