#pragma once

#include <stddef.h>
#include <stdint.h>

#include <utility>
#include <vector>

struct __VN_Elem;
struct VN_ElemDict;

// Digests of everything that a save would write now, computed without writing it. If two digests differ, the scene has
// changed. Values that animation changes, the selection, the frame and the views don't count

struct vn_SceneDigest {
    std::vector<std::vector<uint64_t>> elements; // by chapter and index; 0: no element
    // Likewise, for each hierarchy: its relations, curves and expressions
    std::vector<std::vector<uint64_t>> causes;
    uint64_t ties = 0; // relations, curves, expressions, and everything else that belongs to the scene itself

    uint64_t of(int chapter, int index) const { return at(elements, chapter, index); }
    uint64_t causesOf(int chapter, const __VN_Elem *elem) const;
    void copyElement(const vn_SceneDigest &other, int chapter,
                     const __VN_Elem *elem); // the digests of one element

  private:
    static uint64_t at(const std::vector<std::vector<uint64_t>> &digests, int chapter, int index)
    {
        const bool exists = chapter < int(digests.size()) && index < int(digests[size_t(chapter)].size());
        return exists ? digests[size_t(chapter)][size_t(index)] : 0;
    }
};

vn_SceneDigest vn_sceneDigest(VN_ElemDict *dict);                         // in its current state
uint64_t vn_curvesDigest(const VN_ElemDict *dict, const __VN_Elem *elem); // of its curves; 0: none
bool vn_sceneDigestsEqual(const vn_SceneDigest &a, const vn_SceneDigest &b);

// Digests of what a save would write for each element now; 0: a model. For setups the editor's views don't count, since
// they change all the time
using vn_ElemOfChapter = std::pair<int, __VN_Elem *>; // chapter and element
std::vector<uint64_t> vn_elementDigests(VN_ElemDict *dict, const std::vector<vn_ElemOfChapter> &elems);

// For a model this includes all its descendants, which are in the same file
bool vn_elementDiffers(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const vn_SceneDigest &a,
                       const vn_SceneDigest &b);
