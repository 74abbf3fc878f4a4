#pragma once

#include <functional>
#include <utility>
#include <vector>

struct VN_DbInfo;
struct VN_ElemDict;
struct __VN_Elem;

// What the save of a whole scene and that of its elements tell each other
struct SceneSteps {
    // Nobody has saved the scene since the user was asked. asks: about that as well
    std::function<bool(bool asks)> isStillLatest;

    std::vector<std::pair<int, const __VN_Elem *>>
        skipped; // chapters and elements whose shared files stay as they are
};

// VN_elemdictSaveElements with all chapters
int vn_saveElementsOfScene(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly, int backup, int *ask,
                           SceneSteps *scene);
