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

// The plan of a save gives elements their next versions. One that is made anew begins with those that they had
class FormerVersions
{
  public:
    void note(VN_DbListNode *node);
    void giveBack();

  private:
    std::vector<std::pair<VN_DbListNode *, std::optional<std::string>>> versions;
};

// What the save of a whole scene and that of its elements tell each other
struct SceneSteps {
    // What the plan of the save settles before the elements: the name and version of the scene. False: the user cancels
    std::function<bool(FormerVersions &)> plan;

    std::vector<std::pair<int, const __VN_Elem *>>
        skipped; // chapters and elements whose shared files stay as they are
};

// The latest description of the scene by its name in its folder, from SCENES on. Empty: none
std::string vn_latestFile(const VN_DbInfo *db, const __VN_Elem *scene);

// VN_elemdictSaveElements with all chapters
int vn_saveElementsOfScene(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly, int backup, int *ask,
                           SceneSteps *scene);
