#pragma once

#include <deque>
#include <stdint.h>
#include <unordered_map>
#include <unordered_set>

#include "core/database/object_of.h"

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

// The objects of a scene as its views show them: a chain of nodes, with the object added last in front. Each scene has
// one list, and another for its f-curve editor. VN_grafListAdd makes a list and VN_grafListRemove empties it; the index
// of a removed list isn't used again
struct VN_GrafList {
    int32_t multiSelect = 0; // 0: single selection
    __VN_GrafNode *first = nullptr;
    __VN_GrafNode *lastSelected = nullptr; // selected last; set it to null when that node leaves the list
    int32_t nullDisplay = 1;               // models without geometry show a cross; entry 3 of the Show menu
    __VN_Material *materials = nullptr;    // head of the scene's material chain, linked by their next
    glb_map *mapList = nullptr;            // pictures of the 2D textures
    // Every node by its data, so that VN_findGlData needs no search; kept up to date by the functions of graflist.cpp
    std::unordered_multimap<const void *, __VN_GrafNode *> byData;
    // Nodes of deleted objects that have no owner. They are freed when the scene is emptied, since loops may still be
    // at such a node and elements may still point to it
    std::unordered_set<__VN_GrafNode *> left;
};

// One object as the views show it. VN_graflistAddData makes nodes and VN_graflistClear frees them. Code that unlinks a
// node has to free it later (the undo history keeps nodes of deleted objects). `data` isn't owned
struct __VN_GrafNode {
    VN_GrafType type;
    // The object: VN_GrafType lists the record for each type. Read it by vn_modelOf(node), vn_lightOf(node) ...; while
    // the node is in a list, only VN_grafnodeSetData may change it
    void *data;
    VN_SelectState selected;
    int32_t display;   // = 2; VN_ShowState; a hidden light is switched off
    int32_t nbSub;     // number of following nodes that belong to it: all descendants; 1 for an interest
    int32_t colour;    // colour index; new nodes VN_grafnodeDefColor() = VN_color1 + VN_select7WM
    int32_t keyColour; // 1: drawn in the key colour; written by VN_sceneKeySetColor
    __VN_GrafNode *next, *prev;
};

// for (__VN_GrafNode *node : vn_nodes(list)): a null list counts as empty. The next node is read after the loop's body,
// so the body may change what follows, but must not free its node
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

// Order in the list: a root, then its sub-models depth first; an interest, then its camera or spot light, with the same
// data. Nodes don't store their root: VN_graflistFindRoot finds it.

// The comments name the record that `data` points to
enum VN_GrafType : int32_t {
    VN_GRAF_ANY,             // also "none"
    VN_GRAF_SPLINE,          // no function makes such nodes
    VN_GRAF_MODEL,           // __VN_Model, a root; searches treat this type and the next one as one
    VN_GRAF_SUBMODEL,        // __VN_Model below a root
    VN_GRAF_CAMERA,          // VN_Camera
    VN_GRAF_CAMERA_INTEREST, // VN_Camera
    VN_GRAF_SPOT,            // light; also for unknown kinds of lights
    VN_GRAF_SPOT_INTEREST,   // light
    VN_GRAF_POINT,           // light
    VN_GRAF_FCURVE,          // fcurve
    VN_GRAF_SCANNER,         // null: the line of the current frame, one in each list
    VN_GRAF_WAVE,            // wave_list_struct
    VN_GRAF_SELECTION,       // VN_NamedSelection
    VN_GRAF_SCENE,           // null
    VN_GRAF_MATERIAL,        // __VN_Material
    VN_GRAF_TEXTURE2D,       // __VN_LclMap
    VN_GRAF_TEXTURE3D,       // __VN_Texture3D
    VN_GRAF_PICTURE,         // no function makes such nodes
    VN_GRAF_ANIMATION,       // VN_HierAnim
    VN_GRAF_INFINITE,        // light
    VN_GRAF_SUN              // light
};

inline bool vn_graftypeIsModel(VN_GrafType type)
{
    return type == VN_GRAF_MODEL || type == VN_GRAF_SUBMODEL;
}

// False for the interest of a spot light, though its data is the same light
inline bool vn_graftypeIsLight(VN_GrafType type)
{
    return type == VN_GRAF_SPOT || type == VN_GRAF_POINT || type == VN_GRAF_INFINITE || type == VN_GRAF_SUN;
}

enum VN_ShowState : int32_t { VN_SHOW_HIDDEN, VN_SHOW_GHOSTED, VN_SHOW_VISIBLE };

// Not selected; selected alone; member or head of a selected branch. VN_grafNodeIsSelected is true for
// VN_SELECTED_NODE and VN_SELECTED_HEAD; drawing and counts by type also take members
enum VN_SelectState : int32_t { VN_SELECTED_NOT, VN_SELECTED_NODE, VN_SELECTED_MEMBER, VN_SELECTED_HEAD };
enum VN_SelectOper : int32_t { VN_SELECT_TOGGLE, VN_SELECT_ON, VN_SELECT_OFF };

// Empty until VN_grafListCreate. VN_ProcData and views hold indexes into it, so indexes are never reused
extern std::deque<VN_GrafList> VN_grafLists;
extern int32_t VN_nbGrafLists;
extern VN_GrafList *VN_scngl;             // f-curve list of the current scene
extern int32_t VN_uniqueNameFlag;         // = 1: a new object gets a new name if its name is taken
extern int32_t vn_schematicNoRefreshFlag; // only VN_schematicNoRefresh writes it
extern int32_t VN_schemSlideItem;         // = 1: gaps in the schematic close slowly; 0 during large deletions

void VN_grafListCreate();         // makes the first list, once; also sets grafIndex of VN_procData to 0
int VN_grafListAdd();             // returns the index of a new empty list, -1: no memory
int VN_grafListRemove(int index); // 1: emptied, 0: refused, for the current list or a wrong index
int VN_grafListExists(int index); // 1: there is such a list

VN_GrafList *VN_grafListAllocate();       // a list outside the table; delete it after VN_graflistClear
void VN_graflistClear(VN_GrafList *list); // frees the nodes, not their data; unlinks their elements

// The last argument of VN_graflistAddData
enum vn_AddedNode : int { VN_ADD_UNSELECTED, VN_ADD_SELECTED };

// Adds an object at the head of the list, a model with its subtree, and makes the elements too. Returns the first new
// node (of a camera or spot light: the interest), or null if nothing was added
__VN_GrafNode *VN_graflistAddData(VN_GrafList *list, void *data, VN_GrafType type, int select);

// Returns the first node that holds `data`, or null. ANY finds all types, MODEL and SUBMODEL count as one
__VN_GrafNode *VN_findGlData(VN_GrafList *list, void *data, VN_GrafType type);
int VN_stateGlData(VN_GrafList *list, void *data); // VN_SelectState of the node of `data`, 0: no node
int VN_graflistSelectData(VN_GrafList *list, void *data, VN_SelectMode mode); // 1: found and selected

void VN_grafnodeSetData(VN_GrafList *list, __VN_GrafNode *node, void *data);

// Steps to the next node, from null to the first. Returns 1 while there is one; at the end `node` is null
int VN_nextGrafnode(VN_GrafList *list, __VN_GrafNode **node);

// The types of nodes that show an object, as bits
template <class Object>
inline constexpr unsigned vn_nodeTypesOf = 0;
template <>
inline constexpr unsigned vn_nodeTypesOf<__VN_Model> = 1u << VN_GRAF_MODEL | 1u << VN_GRAF_SUBMODEL;
template <>
inline constexpr unsigned vn_nodeTypesOf<VN_Camera> = 1u << VN_GRAF_CAMERA | 1u << VN_GRAF_CAMERA_INTEREST;
template <>
inline constexpr unsigned vn_nodeTypesOf<light> =
    1u << VN_GRAF_SPOT | 1u << VN_GRAF_SPOT_INTEREST | 1u << VN_GRAF_POINT | 1u << VN_GRAF_INFINITE |
    1u << VN_GRAF_SUN;
template <>
inline constexpr unsigned vn_nodeTypesOf<__VN_Material> = 1u << VN_GRAF_MATERIAL;
template <>
inline constexpr unsigned vn_nodeTypesOf<__VN_LclMap> = 1u << VN_GRAF_TEXTURE2D;
template <>
inline constexpr unsigned vn_nodeTypesOf<__VN_Texture3D> = 1u << VN_GRAF_TEXTURE3D;
template <>
inline constexpr unsigned vn_nodeTypesOf<fcurve> = 1u << VN_GRAF_FCURVE;
template <>
inline constexpr unsigned vn_nodeTypesOf<VN_HierAnim> = 1u << VN_GRAF_ANIMATION;
template <>
inline constexpr unsigned vn_nodeTypesOf<wave_list_struct> = 1u << VN_GRAF_WAVE;
template <>
inline constexpr unsigned vn_nodeTypesOf<VN_NamedSelection> = 1u << VN_GRAF_SELECTION;

template <class Object, VN_ChapKind...>
Object *vn_objectOf(void *object, VN_GrafType type) // for vn_modelOf(object, type) and the like
{
    return vn_nodeTypesOf<Object> >> type & 1 ? static_cast<Object *>(object) : nullptr;
}
template <class Object, VN_ChapKind... kinds>
Object *vn_objectOf(const __VN_GrafNode *node) // for vn_modelOf(node) and the like
{
    return node ? vn_objectOf<Object, kinds...>(node->data, node->type) : nullptr;
}

// The node of the hierarchy's root. A node that isn't in a hierarchy is returned itself
__VN_GrafNode *VN_graflistFindRoot(__VN_GrafNode *node);
// The nearest node before it that counts it in nbSub, or null
__VN_GrafNode *vn_graflistFindParent(__VN_GrafNode *node);

// Describes the first fault of the list (links, counts, order of the hierarchies), null if it is sound. For tests and
// debugging
const char *VN_graflistFault(const VN_GrafList *list);

// The object's own text, not a copy; null for kinds without a name
const char *VN_grafnodeGetName(__VN_GrafNode *node);

// For models, cameras, waves and named selections. FREES `name` in any case
void VN_grafnodeChangeName(__VN_GrafNode *node, char *name);
int VN_grafnodeDefColor(); // colour index of new nodes

// Prepares the display of a model after its geometry was exchanged; `node` isn't null
void VN_updateGnFunc(__VN_GrafNode *node);
void VN_adjustGnFunc(__VN_GrafNode *node); // the same for the node and its nbSub followers

// Objects by name, exactly as written. SUBMODEL finds all models, any type of light all lights, ANY every object

// Returns 0 if another object has the name. An object that owns the very text given doesn't count
int graflistCheckUniqueName(VN_GrafList *list, const char *name, VN_GrafType type);

// Returns the model or light, or null; for a camera always the scene's camera
void *VN_itemGetByName(VN_GrafList *list, const char *name, VN_GrafType type);
__VN_GrafNode *VN_grafnodeGetByName(VN_GrafList *list, const char *name, VN_GrafType type); // no cameras

// To be called after the models were parented: moves the child's branch right behind the parent. select: selects the
// parent with its branch
void VN_graflistLinkModel(VN_GrafList *list, __VN_GrafNode *parent, __VN_GrafNode *child, int select);

// Moves a branch to the head of the list, after VN_modelCutFather. `formerParent` is the direct parent, not
// the root: its ancestors are recounted
void VN_graflistCutModel(VN_GrafList *list, __VN_GrafNode *node, __VN_Model *formerParent);

// Unlinks the node and marks its element as deleted. The node then belongs to the caller, and its `next` is still valid
void VN_graflistRemoveGrafnode(VN_GrafList *list, __VN_GrafNode *node);
void vn_graflistDropGrafnode(VN_GrafList *list, __VN_GrafNode *node); // vn_graflistFreeDropped frees it later
void vn_graflistFreeDropped(VN_GrafList *list);      // frees dropped nodes; no loop may be at one
void VN_grafnodeDispose(__VN_GrafNode **node);       // frees object AND node, and sets the pointer to null
void VN_grafnodeCutConnections(__VN_GrafNode *node); // animation, channels, constraints, paths, effects

// Deletes the node with its followers. The undo history keeps the node or frees it at once, so read `next` before.
// While VN_historyActive is set, the node belongs to the caller as long as its element points to it
void VN_graflistDeleteGrafnode(VN_GrafList *list, __VN_GrafNode *node);

// Like VN_graflistDeleteGrafnode, but by the rules of hierarchies: a sub-model is cut first. deleteBranch 0: a model
// with children stays as a null
void VN_graflistDeleteNode(VN_GrafList *list, __VN_GrafNode *node, int deleteBranch);

// Deletes the whole branch if `node` is the HEAD of a selected one
void VN_graflistDeleteSelection(VN_GrafList *list, __VN_GrafNode *node);

// Empties the current scene; the nodes of the default camera are made anew, hidden
void VN_sceneDeleteAllNotInHistory();
void vn_graflistDeleteAll(VN_GrafList *list); // the list's part of emptying a scene; one undo step
void VN_schematicNoRefresh(int on);           // 1: suspends the schematic's upkeep, 0: resumes it

// In single selection the node selected before is unselected
void VN_selectGrafnode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode);
void VN_unselectGrafnode(VN_GrafList *list, __VN_GrafNode *node); // with its branch or chain
void VN_toggleGrafnode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode);
void VN_allSelect(VN_Event *unused = nullptr);      // selects all nodes that are shown, in the current list
void VN_clearSelection(VN_Event *unused = nullptr); // in the current list

// Toggles the selection of each node that is shown, without the rules of branches
void VN_toggleSelect(VN_Event *unused = nullptr);

void VN_graflistUnselectAll(VN_GrafList *list);
void vn_unselectAll(); // the same for the current scene

// off: a single selected node stays selected, several are unselected
void VN_graflistSetMultiSelection(VN_GrafList *list, int on);
void VN_graflistCheckMulti(); // sets mode and panel buttons by the number of selected nodes

int VN_grafNodeIsSelected(const __VN_GrafNode *node); // selected alone, or the head of a branch

// Counts the nodes for which VN_grafNodeIsSelected is true. `first` may be null, else it gets the first of them
int VN_graflistCountSelected(VN_GrafList *list, __VN_GrafNode **first);
int VN_graflistCountSelHierarchies(VN_GrafList *list); // hierarchies with a selected node

// Counts selected nodes, including members of branches. Both types ANY: all kinds. For a single kind type2 is ANY,
// not -1. `last` gets the last such node, not the first, and may be null
int VN_graflistTypeCount(VN_GrafList *list, VN_GrafType type1, VN_GrafType type2, __VN_GrafNode **last);

// Text for the status line, valid until the next call; `prefix` may be null
const char *VN_selectedString(const char *prefix);

// What the views show. In these functions a node counts as selected in any state but VN_SELECTED_NOT
void graflistAllVisible(VN_GrafList *list);
void VN_graflistGhostUnselected(VN_GrafList *list); // for visible unselected nodes
void VN_graflistGhostHidden(VN_GrafList *list);     // hidden nodes become ghosts
void VN_graflistUnghostAll(VN_GrafList *list);
void VN_graflistToggleGhostSelection(VN_GrafList *list); // except hidden nodes
void VN_hideGlUnselected(VN_GrafList *list);
void VN_hideGlGhosted(VN_GrafList *list); // and unselects those that were selected
void VN_unhideGlAll(VN_GrafList *list);
void VN_toggleHideGlSelected(VN_GrafList *list, int keepSelection); // 0: unselects the nodes that it hides
void VN_boundGlAll(VN_GrafList *list);                              // shows models as boxes
void VN_unboundGlAll(VN_GrafList *list);
void VN_toggleBoundGlSelected(VN_GrafList *list);

// Makes nodes for elements whose isNew is VN_ELEM_LOADING
void VN_graflistBuildFromElemDict(VN_ElemDict *dict, VN_RelDict *rd, const VN_ChapIds *ids, int wholeScene);
const char *VN_grafnodeTypeString(VN_GrafType kind); // 0 to 20, no range check
