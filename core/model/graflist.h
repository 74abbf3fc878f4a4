#pragma once

#include <deque>
#include <stdint.h>
#include <unordered_map>
#include <unordered_set>

enum VN_GrafType : int32_t;
enum VN_SelectMode : int32_t;
enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct __VN_Material;
struct __VN_Model;
struct glb_map;
struct VN_ChapIds;
struct VN_ElemDict;
struct VN_Event;
struct VN_RelDict;

// The objects of a scene as its views show them: a chain of nodes, the object added last in front. One
// for each scene, and one for its f-curve editor. VN_grafListAdd makes, VN_grafListRemove empties; a
// removed slot stays dead
struct VN_GrafList {
    int32_t multiSelect = 0; // 0 single selection
    __VN_GrafNode *first = nullptr;
    __VN_GrafNode *lastSelected = nullptr; // the node selected last; null it when that node leaves the list
    int32_t nullDisplay = 1;               // models without geometry show a cross; entry 3 of the Show menu
    __VN_Material *materials = nullptr;    // head of the scene's material chain, linked by their next
    glb_map *mapList = nullptr;            // pictures of the 2D textures
    // every node by its data, so that VN_findGlData needs no walk; kept by the functions of graflist.cpp
    std::unordered_multimap<const void *, __VN_GrafNode *> byData;
    // nodes of deleted objects that nobody holds, freed when the scene is emptied: walks may stand on one, elements
    // name it
    std::unordered_set<__VN_GrafNode *> left;
};

// one object as the views show it. Made by VN_graflistAddData, freed by VN_graflistClear, or after
// unlinking by whoever unlinked it (the undo history keeps deleted ones). data is not owned
struct __VN_GrafNode {
    VN_GrafType type;
    void *data; // by type, below; on a node in a list only VN_grafnodeSetData changes it
    VN_SelectState selected;
    int32_t display; // = 2; VN_ShowState; a hidden light is off
    int32_t nbSub;  // nodes that follow and belong to this one: all descendants of a model; 1 for an interest
    int32_t colour; // colour index; new nodes VN_grafnodeDefColor() = VN_color1 + VN_select7WM
    int32_t keyColour; // 1 draw in the key colour; written by VN_sceneKeySetColor
    __VN_GrafNode *next, *prev;
};

// for (__VN_GrafNode *node : vn_nodes(list)): a null list is empty. The next node is known once the body is done with one
class vn_NodeRange
{
  public:
    struct End {
    };
    explicit vn_NodeRange(__VN_GrafNode *first) : node(first) {}

    vn_NodeRange begin() const { return *this; }
    End end() const { return {}; }
    bool operator!=(End) const { return node; }
    __VN_GrafNode *operator*() const { return node; }
    void operator++() { node = node->next; }

  private:
    __VN_GrafNode *node;
};

inline vn_NodeRange vn_nodes(const VN_GrafList *list)
{
    return vn_NodeRange(list ? list->first : nullptr);
}

// Order in the list: a root, then its sub-models depth first; an interest, then its camera or spot
// light (same data). "The node it belongs to" is found by VN_graflistFindRoot, not stored.

// with the record behind data
enum VN_GrafType : int32_t {
    VN_GRAF_ANY,    // also "none"
    VN_GRAF_SPLINE, // made by nobody
    // __VN_Model: a root, and those below it (searches treat the two as one)
    VN_GRAF_MODEL,
    VN_GRAF_SUBMODEL,
    VN_GRAF_CAMERA,
    VN_GRAF_CAMERA_INTEREST, // VN_Camera
    VN_GRAF_SPOT,
    VN_GRAF_SPOT_INTEREST,
    VN_GRAF_POINT, // light; SPOT also for unknown light kinds
    VN_GRAF_FCURVE,
    VN_GRAF_SCANNER, // fcurve; null: the current-frame line, one a list
    VN_GRAF_WAVE,
    VN_GRAF_SELECTION,
    VN_GRAF_SCENE, // wave_list_struct, VN_NamedSelection, null
    VN_GRAF_MATERIAL,
    VN_GRAF_TEXTURE2D,
    VN_GRAF_TEXTURE3D, // __VN_Material, __VN_LclMap, __VN_Texture3D
    VN_GRAF_PICTURE,
    VN_GRAF_ANIMATION,
    VN_GRAF_INFINITE,
    VN_GRAF_SUN // light
};

inline bool vn_graftypeIsModel(VN_GrafType type)
{
    return type == VN_GRAF_MODEL || type == VN_GRAF_SUBMODEL;
}

// not the interest of a spot, though the same light stands behind it
inline bool vn_graftypeIsLight(VN_GrafType type)
{
    return type == VN_GRAF_SPOT || type == VN_GRAF_POINT || type == VN_GRAF_INFINITE || type == VN_GRAF_SUN;
}

enum VN_ShowState : int32_t { VN_SHOW_HIDDEN, VN_SHOW_GHOSTED, VN_SHOW_VISIBLE };

// not; the node alone; member, head of a selected branch. "Selected" is 1 or 3 for
// VN_grafNodeIsSelected, anything but 0 for drawing and counts by type
enum VN_SelectState : int32_t { VN_SELECTED_NOT, VN_SELECTED_NODE, VN_SELECTED_MEMBER, VN_SELECTED_HEAD };
enum VN_SelectOper : int32_t { VN_SELECT_TOGGLE, VN_SELECT_ON, VN_SELECT_OFF };

// empty until VN_grafListCreate; indexed by VN_ProcData and by views, so indexes are never reused
extern std::deque<VN_GrafList> VN_grafLists;
extern int32_t VN_nbGrafLists;
extern VN_GrafList *VN_scngl;             // f-curve list of the current scene
extern int32_t VN_uniqueNameFlag;         // = 1; a new object whose name exists gets a new name
extern int32_t vn_schematicNoRefreshFlag; // only VN_schematicNoRefresh writes it
extern int32_t VN_schemSlideItem; // = 1; a gap in the schematic closes slowly; 0 while many objects go

void VN_grafListCreate();         // first list, once; also sets grafIndex of VN_procData to 0
int VN_grafListAdd();             // index of a new empty list, -1 no memory
int VN_grafListRemove(int index); // 1 emptied, 0 refused: the current list or a wrong index
int VN_grafListExists(int index); // 1 live

VN_GrafList *VN_grafListAllocate();       // a list outside the table; delete it after VN_graflistClear
void VN_graflistClear(VN_GrafList *list); // frees the nodes, not their data; elements forget them

// first new node (camera, spot light: the interest), or null: nothing was added; at the list's head,
// not its end; a model comes with its subtree; also adds the elements
__VN_GrafNode *VN_graflistAddData(VN_GrafList *list, void *data, VN_GrafType type, int select);

// first node holding data, or null; ANY fits all, MODEL and SUBMODEL are one
__VN_GrafNode *VN_findGlData(VN_GrafList *list, void *data, VN_GrafType type);
int VN_stateGlData(VN_GrafList *list, void *data); // VN_SelectState of its node, 0 without one
int VN_graflistSelectData(VN_GrafList *list, void *data, VN_SelectMode mode); // 1 found and selected

void VN_grafnodeSetData(VN_GrafList *list, __VN_GrafNode *node, void *data);

// steps, from null to the first; 1 while there is one, then node is null
int VN_nextGrafnode(VN_GrafList *list, __VN_GrafNode **node);

// the model that it shows, or null
inline __VN_Model *vn_grafnodeModel(const __VN_GrafNode *node)
{
    return vn_graftypeIsModel(node->type) ? static_cast<__VN_Model *>(node->data) : nullptr;
}

// node of the hierarchy's root; others are their own
__VN_GrafNode *VN_graflistFindRoot(__VN_GrafNode *node);
__VN_GrafNode *
vn_graflistFindParent(__VN_GrafNode *node); // nearest node before it that counts it in nbSub, or null

// what is wrong with the list, null when it is sound: links, counts, order of the hierarchies; for tests
// and debugging
const char *VN_graflistFault(const VN_GrafList *list);

// the object's own text, null for kinds without
const char *VN_grafnodeGetName(__VN_GrafNode *node);

// models, cameras, waves and named selections; FREES name in any case
void VN_grafnodeChangeName(__VN_GrafNode *node, char *name);
int VN_grafnodeDefColor(); // colour index of new nodes

// after the model's geometry was exchanged: makes ready what is drawn of it; node not null
void VN_updateGnFunc(__VN_GrafNode *node);
void VN_adjustGnFunc(__VN_GrafNode *node); // for the node and its nbSub followers

// Objects by name, exactly as written. SUBMODEL asks for all models, any light for all lights, ANY for all

// 0 another object has it; one that owns the very text given doesn't count
int graflistCheckUniqueName(VN_GrafList *list, const char *name, VN_GrafType type);

// the model or light, or null; for a camera always the scene's
void *VN_itemGetByName(VN_GrafList *list, const char *name, VN_GrafType type);
__VN_GrafNode *VN_grafnodeGetByName(VN_GrafList *list, const char *name, VN_GrafType type); // no cameras

// after the models were parented; the child's branch comes right behind the parent. select: the parent with
// its branch
void VN_graflistLinkModel(VN_GrafList *list, __VN_GrafNode *parent, __VN_GrafNode *child, int select);

// after VN_modelCutFather; the direct parent, not the root: its ancestors are recounted
void VN_graflistCutModel(VN_GrafList *list, __VN_GrafNode *node, __VN_Model *formerParent);

// unlinks and flags the element deleted; the node is then the caller's, its next still readable
void VN_graflistRemoveGrafnode(VN_GrafList *list, __VN_GrafNode *node);
void vn_graflistDropGrafnode(VN_GrafList *list, __VN_GrafNode *node); // removes it, and nobody has to free it
void vn_graflistFreeLeft(VN_GrafList *list);         // those that were dropped; no walk may stand on one
void VN_grafnodeDispose(__VN_GrafNode **node);       // frees object AND node, nulls the pointer
void VN_grafnodeCutConnections(__VN_GrafNode *node); // animation, channels, constraints, paths, effects

// With its followers. The undo history keeps the node, or frees it at once: take next before. While
// VN_historyActive is set it is the caller's, as long as its element names it
void VN_graflistDeleteGrafnode(VN_GrafList *list, __VN_GrafNode *node);

// The same by the rules of hierarchies: a sub-model is cut first. 0: a model with children stays as a null
void VN_graflistDeleteNode(VN_GrafList *list, __VN_GrafNode *node, int deleteBranch);

// the branch when node is the HEAD of a selected one
void VN_graflistDeleteSelection(VN_GrafList *list, __VN_GrafNode *node);

// empties the current scene; the default camera's nodes come back hidden
void VN_sceneDeleteAllNotInHistory();
void vn_graflistDeleteAll(VN_GrafList *list); // its part for the list; one step for the undo history
void VN_schematicNoRefresh(int on);           // 1 suspends the schematic's upkeep, 0 resumes

// single selection drops the node selected before
void VN_selectGrafnode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode);
void VN_unselectGrafnode(VN_GrafList *list, __VN_GrafNode *node); // with its branch or chain
void VN_toggleGrafnode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode);
void VN_allSelect(VN_Event *unused);      // all nodes shown, current list
void VN_clearSelection(VN_Event *unused); // current list
void VN_toggleSelect(VN_Event *unused);   // all nodes shown, one by one, no branch rules
void VN_graflistUnselectAll(VN_GrafList *list);

// off keeps a lone selected node, else unselects all
void VN_graflistSetMultiSelection(VN_GrafList *list, int on);
void VN_graflistCheckMulti(); // current list: mode and panel buttons from the number of selected nodes

int VN_grafNodeIsSelected(const __VN_GrafNode *node); // states 1 and 3

// of those; first may be null, gets the first one
int VN_graflistCountSelected(VN_GrafList *list, __VN_GrafNode **first);
int VN_graflistCountSelHierarchies(VN_GrafList *list); // hierarchies with a selected node

// states 1 to 3; both ANY: all kinds; one kind: type2 ANY, not -1; last, not first, may be null
int VN_graflistTypeCount(VN_GrafList *list, VN_GrafType type1, VN_GrafType type2, __VN_GrafNode **last);

// status text, valid until the next call; prefix may be null
const char *VN_selectedString(const char *prefix);

// What is shown. A node counts as selected here in any state but 0
void graflistAllVisible(VN_GrafList *list);
void VN_graflistGhostUnselected(VN_GrafList *list); // visible unselected nodes
void VN_graflistGhostHidden(VN_GrafList *list);     // hidden nodes become ghosts
void VN_graflistUnghostAll(VN_GrafList *list);
void VN_graflistToggleGhostSelection(VN_GrafList *list); // but for hidden ones
void VN_hideGlUnselected(VN_GrafList *list);
void VN_hideGlGhosted(VN_GrafList *list); // then unselects the selected ones
void VN_unhideGlAll(VN_GrafList *list);
void VN_toggleHideGlSelected(VN_GrafList *list, int keepSelection); // 0: what is hidden is unselected
void VN_boundGlAll(VN_GrafList *list);                              // models as boxes
void VN_unboundGlAll(VN_GrafList *list);
void VN_toggleBoundGlSelected(VN_GrafList *list);

// nodes for elements with isNew 1
void VN_graflistBuildFromElemDict(VN_ElemDict *dict, VN_RelDict *rd, const VN_ChapIds *ids, int wholeScene);
const char *VN_grafnodeTypeString(VN_GrafType kind); // 0 to 20, no range check
