#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

struct VN_DbInfo;
struct __VN_Elem;

// What the description of a scene names, read from its file without loading the scene.
struct SceneUses {
    // 0: the file couldn't be opened, or ends within the list. Whoever deletes then takes every element as used
    bool whole = false;
    std::map<std::string, std::vector<std::string>> chapters; // full names of elements by name of the chapter
};

SceneUses readSceneUses(const std::string &path);
void reportUnreadable(const std::string &scene);

// of a scene from VN_dbListScenes, with its suffix or without
SceneUses readSceneUses(const VN_DbInfo *db, const __VN_Elem *scene);

class KnownScenes;

// What all scenes of a database name. They are looked at with the first question, and only those are read that are others
// than at the last time: a database may have many
class NamedByScenes
{
  public:
    // besides: path of a scene that names nothing that is asked for, as one that was just written
    explicit NamedByScenes(VN_DbInfo *database, std::string besides = "")
        : db(database), besides(std::move(besides))
    {
    }
    bool contains(const char *chapter, const std::string &fullName); // always, when a scene can't be read

    // Full names of a chapter's elements. False when a scene can't be read
    bool beginningWith(const char *chapter, const std::string &beginning, std::vector<std::string> *names);

    SceneUses usesOf(const std::string &path); // of one scene

  private:
    const KnownScenes &scenes();
    bool areWhole();

    VN_DbInfo *db;
    std::string besides;
    std::shared_ptr<const KnownScenes> known;
    bool hasTold = false; // which of them can't be read
};

// Whether some scene of the database names the file of that path, as they are when that is asked first
std::function<bool(const std::string &path)> vn_isNamedIn(VN_DbInfo *db, const std::string &besides = "");
