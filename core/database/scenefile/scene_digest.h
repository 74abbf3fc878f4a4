#pragma once

#include <stddef.h>
#include <stdint.h>

#include <utility>
#include <vector>

struct __VN_Elem;
struct VN_ElemDict;

// What a save would write of a scene now, in numbers, without writing it: where they differ, something has changed. What its
// animation gives doesn't count, nor do selection, frame and views

struct vn_SceneDigest {
    std::vector<std::vector<uint64_t>> elements; // by chapter and index; 0: there is none
    std::vector<std::vector<uint64_t>>
        causes;        // likewise, of hierarchies: their own relations, curves and formulas
    uint64_t ties = 0; // relations, curves, expressions, and all that is the scene's

    uint64_t of(int chapter, int index) const { return at(elements, chapter, index); }
    uint64_t causesOf(int chapter, const __VN_Elem *elem) const;
    void take(const vn_SceneDigest &other, int chapter, const __VN_Elem *elem); // what it says of this one

  private:
    static uint64_t at(const std::vector<std::vector<uint64_t>> &all, int chapter, int index)
    {
        const bool has = chapter < int(all.size()) && index < int(all[size_t(chapter)].size());
        return has ? all[size_t(chapter)][size_t(index)] : 0;
    }
};

vn_SceneDigest vn_sceneDigest(VN_ElemDict *dict); // the current one
uint64_t vn_curvesDigest(const VN_ElemDict *dict, const __VN_Elem *elem); // by which it is animated; 0: by none
bool vn_sceneDigestsEqual(const vn_SceneDigest &a, const vn_SceneDigest &b);

// What a save would write of each now. 0: a model. Of setups only what isn't about the editor's views, which change all the time
using vn_ElemPlace = std::pair<int, __VN_Elem *>; // chapter and element
std::vector<uint64_t> vn_elementDigests(VN_ElemDict *dict, const std::vector<vn_ElemPlace> &elems);

// A model with all that hangs below it: they have one file
bool vn_elementDiffers(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const vn_SceneDigest &a,
                       const vn_SceneDigest &b);
