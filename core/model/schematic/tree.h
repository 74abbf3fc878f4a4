#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct __VN_Elem;
struct VN_ElemDict;

// What the schematic shows are trees: under each element hang its children, then its instances, materials, textures,
// deformations and animation. Positions are the lower left corners of the boxes, in units of the view's camera.

struct vn_SchematicNode {
    __VN_Elem *elem;
    int chapter;
    int parent;     // its place in the tree, -1 for the root
    int firstChild; // the children lie side by side, in the order in which they are shown
    int nbChildren;
};

using vn_SchematicTree =
    std::vector<vn_SchematicNode>; // breadth first: the root, then each behind its parent

enum vn_SchematicFlag : int32_t { VN_SCHEM_USER_PLACED = 1, VN_SCHEM_COLLAPSED = 2 };
enum vn_SchematicDisplay : int32_t {
    VN_SCHEM_SHOW_LIGHT_LINKS = 1,
    VN_SCHEM_SHOW_MODEL_LINKS = 2,
    VN_SCHEM_SHOW_ANIMATION = 4,
    VN_SCHEM_SHOW_MATTER = 8
};

struct vn_SchematicBox {
    float width, height;
};
vn_SchematicBox vn_schematicBoxOf(int chapter);

// Below a collapsed element nothing is shown. Each element counts the collapsed ones from itself up to the root: files
// have this number alone, and after each change of a tree it is counted anew.
bool vn_schematicShows(const __VN_Elem *elem);
bool vn_schematicShowsChapter(int chapter); // by VN_glbSchem.dispFlags
bool vn_schematicIsAttachment(int id); // a relation to what hangs on an element: its material, its animation

// Gives trees that have no element in common
class vn_SchematicWalk
{
  public:
    explicit vn_SchematicWalk(VN_ElemDict *dict);

    // empty when an earlier tree holds the root, or when it is deleted
    vn_SchematicTree tree(__VN_Elem *root, int chapter);

    // of a chapter's roots, in the chapter's order
    std::vector<vn_SchematicTree> chapterTrees(int chapter);

    // of all that is shown: cameras, models, then the other chapters
    std::vector<vn_SchematicTree> allTrees();

  private:
    void addChildren(vn_SchematicTree &tree, int parent);

    VN_ElemDict *dict;
    int32_t mark;
};

void vn_schematicHideFolded(const vn_SchematicTree &tree); // counts, by the flags
void vn_schematicFindFolded(
    const vn_SchematicTree &tree); // flags of loaded elements, by the counts of their file

// Children go below or to the right of their parents; the root stays. What the user has placed keeps its distance from
// its parent. onlySelected: all others stay where they are
void vn_schematicLayTree(const vn_SchematicTree &tree, bool onlySelected);
void vn_schematicMoveTree(const vn_SchematicTree &tree, float x, float y); // with its boxes
void vn_schematicBoxTree(const vn_SchematicTree &tree);                    // `schemBox` of each element
void vn_schematicAddBox(__VN_Elem *scene, const __VN_Elem *root); // the scene's holds those of all trees
void vn_schematicBoxScene(VN_ElemDict *dict, const std::vector<vn_SchematicTree> &trees);

// To the right of all others, or below them
void vn_schematicPlaceBeside(const vn_SchematicTree &tree, __VN_Elem *scene);

void vn_schematicForget(); // what was put off and won't be needed

// How far views have gone in all to keep what was clicked under the pointer, and back to where that was so much
VN_Vector vn_schematicFollowed();
void vn_schematicFollowBack(float x, float y);
