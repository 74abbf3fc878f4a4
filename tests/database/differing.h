#pragma once

#include <algorithm>
#include <string>

#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile/scene_digest.h"

// The names of the elements that a save would write differently; empty if there are none
inline std::string differing(VN_ElemDict *dict, const vn_SceneDigest &a, const vn_SceneDigest &b)
{
    std::string text;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            if (a.of(chapter, i) != b.of(chapter, i)) {
                const VN_DbListNode *node = dict->chapters[chapter].elems[i]->listNode;
                text += " " + std::to_string(chapter) + ":" + (node && node->name ? node->name : "?");
            }
    return text + (vn_sceneDigestsEqual(a, b) || !text.empty() ? "" : " what ties them");
}
