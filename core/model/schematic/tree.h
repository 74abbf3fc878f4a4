#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct __VN_Elem;
struct VN_ElemDict;

// The schematic consists of trees: under each element hang its children, then its instances, materials, textures,
// deformations and animation. Positions are the lower left corners of the boxes, in units of the view's camera.

struct vn_SchematicNode {
    __VN_Elem *elem;
    int chapter;
    int parent;     // index of the parent in the tree, -1 for the root
    int firstChild; // index of the first child; the others follow it in the order in which they are shown
    int nbChildren;
};

// Breadth first: the root, then each node after its parent
using vn_SchematicTree = std::vector<vn_SchematicNode>;

// Bits of `schemFlags`
enum vn_SchematicFlag : int32_t { VN_SCHEM_USER_PLACED = 1, VN_SCHEM_COLLAPSED = 2 };
// Bits of VN_glbSchem.dispFlags and of the camera of a schematic view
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

// Whether the schematic shows an element: nothing is shown below a collapsed one. Each element stores the number of
// collapsed elements from itself up to the root. Files store only this number, and each change of a tree counts it
// anew.
bool vn_schematicShows(const __VN_Elem *elem);
bool vn_schematicShowsChapter(int chapter); // as VN_glbSchem.dispFlags says
bool vn_schematicIsAttachment(int id);      // the relation leads to a material, animation or the like

// Makes trees that have no element in common
class vn_SchematicWalk
{
  public:
    explicit vn_SchematicWalk(VN_ElemDict *dict);

    // Empty if an earlier tree contains the root, or if the root is deleted
    vn_SchematicTree tree(__VN_Elem *root, int chapter);

    // One tree for each root of a chapter, in the chapter's order
    std::vector<vn_SchematicTree> chapterTrees(int chapter);

    // All trees that are shown: cameras, models, then the other chapters
    std::vector<vn_SchematicTree> allTrees();

  private:
    void addChildren(vn_SchematicTree &tree, int parent);

    VN_ElemDict *dict;
    int32_t mark;
};

void vn_schematicHideFolded(const vn_SchematicTree &tree); // counts collapsed elements, from the flags
// Sets the flags of loaded elements, from the counts in their file
void vn_schematicFindFolded(const vn_SchematicTree &tree);

// Places children below or to the right of their parents; the root stays. Boxes that the user has moved keep their
// distance from the parent. onlySelected: boxes that aren't selected stay where they are
void vn_schematicLayTree(const vn_SchematicTree &tree, bool onlySelected);
void vn_schematicMoveTree(const vn_SchematicTree &tree, float x, float y); // also moves the bounding boxes
void vn_schematicBoxTree(const vn_SchematicTree &tree);           // computes `schemBox` of each element
void vn_schematicAddBox(__VN_Elem *scene, const __VN_Elem *root); // the scene's box contains all trees
void vn_schematicBoxScene(VN_ElemDict *dict, const std::vector<vn_SchematicTree> &trees);

// Places a tree to the right of all others, or below them
void vn_schematicPlaceBeside(const vn_SchematicTree &tree, __VN_Elem *scene);

void vn_schematicForget(); // drops changes that were put off and are no longer needed

// How far views were moved in all to keep clicked boxes under the pointer, and a function that moves them back to an
// earlier distance
VN_Vector vn_schematicFollowed();
void vn_schematicFollowBack(float x, float y);
