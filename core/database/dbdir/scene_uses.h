#pragma once

#include <map>
#include <set>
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

// of a scene from VN_dbListScenes, with its suffix or without
SceneUses readSceneUses(const VN_DbInfo *db, const __VN_Elem *scene);

// What all scenes of a database name. They are read at the first question: a database may have many.
class NamedByScenes
{
  public:
    explicit NamedByScenes(VN_DbInfo *database) : db(database) {}
    bool contains(const char *chapter, const std::string &fullName); // always, when a scene can't be read

  private:
    VN_DbInfo *db;
    bool read = false, whole = true;
    std::map<std::string, std::set<std::string>> chapters;
};
