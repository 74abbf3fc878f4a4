#pragma once

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct __VN_Elem;

// Remembers the versions that elements had before the plan of a save gave them new ones, so that the plan can run again
class FormerVersions
{
  public:
    void note(VN_DbListNode *node);
    void restore();

  private:
    std::vector<std::pair<VN_DbListNode *, std::optional<std::string>>> versions;
};

// Data that is shared by the save of a whole scene and the save of its elements
struct SceneSteps {
    // The part of the plan that comes before the elements: name and version of the scene. False: the user cancels
    std::function<bool(FormerVersions &)> plan;

    // Chapters and elements whose shared files aren't written
    std::vector<std::pair<int, const __VN_Elem *>> skipped;
};

// The latest description with the scene's name in its folder, as a path from SCENES on. Empty: none
std::string vn_latestFile(const VN_DbInfo *db, const __VN_Elem *scene);

// Calls VN_elemdictSaveElements for all chapters
bool vn_saveElementsOfScene(VN_ElemDict *dict, VN_DbInfo *db, bool selectedOnly, bool backup, int *ask,
                            SceneSteps *scene);
