#pragma once

#include <map>
#include <memory>
#include <string>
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
// than at the last save: a database may have many
class NamedByScenes
{
  public:
    explicit NamedByScenes(VN_DbInfo *database) : db(database) {}
    bool contains(const char *chapter, const std::string &fullName); // always, when a scene can't be read

    // Full names of a chapter's elements. False when a scene can't be read
    bool beginningWith(const char *chapter, const std::string &beginning, std::vector<std::string> *names);

  private:
    const KnownScenes &scenes();

    VN_DbInfo *db;
    std::shared_ptr<const KnownScenes> known;
};
