#pragma once

struct VN_DbInfo;
struct VN_ElemDict;
struct VN_HierAnim;
struct VN_HierAnimElem;
struct VN_RelDict;
struct __VN_Elem;
struct __VN_Model;

// What loads and saves do with the elements of a dictionary

// ---- Choosing the elements to load

// Adds the elements selected in the browser to a scene, and empties `source`
void VN_elemdictAddSelElemsFromDb(VN_ElemDict *dict, VN_ElemDict *source, int unused = 0);

// Moves the selected files from outside of databases into chapters by their suffix
void VN_elemdictMoveElemsFromOutsideChapter(VN_ElemDict *dict);

// Sets `selected` of every element
void VN_elemdictSetSelection(VN_ElemDict *dict, int selected);

// Selects an element and all elements that it needs, in the given chapters; nbChapters 0: in all chapters. 0: no such
// element. pass must be 0; else the named element itself isn't selected
int VN_elemdictRecursiveSelect(VN_ElemDict *dict, int chapter, const char *fullName, int pass, int nbChapters,
                               const int *chapters);
void VN_dictUnselectAllChapterElems(VN_ElemDict *dict, int chapter); // sets `selState` to 0

// ---- Marks of all elements

void elemdictSetVersion(VN_ElemDict *dict, int major);           // of every live element
void VN_elemdictSetSubstitution(VN_ElemDict *dict, int minor);   // of every live element
void VN_elemdictSetNewFlag(VN_ElemDict *dict, int from, int to); // from below 0: every element

// Stores the database's PATH, not its name. The text isn't copied: it must live as long as the database's entry
void vn_elemdictSetOriginDB(VN_ElemDict *dict, const char *path);
void vn_elemdictResetOriginDB(VN_ElemDict *dict, const char *path); // call it before the entry is removed

// ---- Steps of a load, once its elements are in the dictionary as VN_ELEM_LOADING. Call the first three in this order

// Reads the object of each element from its file, with a progress box. An element without a readable file gets a
// default object or is removed
void VN_elemdictReadElements(VN_ElemDict *dict, VN_DbInfo *db);

void VN_elemdictExpandAnimations(VN_ElemDict *dict); // makes an element for each curve of the animation files

// Relates the curves to what they animate. selectedOnly 1: only to selected elements, for loads that add to a scene
void VN_elemdictSetAnimationRelations(VN_ElemDict *dict, VN_RelDict *rels, int selectedOnly);

// Relates the curves of one animation file; returns how many items were connected. root: the hierarchy to be animated;
// null: the one that the file is related to. asStored 0: the hierarchy may have curves, so new curves start `offset`
// frames later and are merged with them, and items whose `sel` is 0 are dropped. firstOnly: root gets the items of the
// first entry
int VN_elemdictSetAnimRelation(VN_ElemDict *dict, VN_RelDict *rels, __VN_Elem *file, int index,
                               __VN_Elem *root, int selectedOnly, int asStored, int firstOnly, int offset);

// The index of the element that an entry animates, or -1. root may be null; rootIndex below 0: any hierarchy
int VN_elemdictGetElemFromHierAnim(VN_ElemDict *dict, VN_HierAnim *anim, VN_HierAnimElem *entry,
                                   __VN_Elem *root, int rootIndex);

// Writes the static values of a structure key to the elements that were matched with its entries, and returns how many
// were written. single: if the key has only one entry, its values go to root
int VN_elemdictMapStructKey(VN_ElemDict *dict, VN_RelDict *rels, __VN_Elem *key, int index, __VN_Elem *root,
                            int selectedOnly, int single);

// Loads the hierarchy from the file of the next precision, or of the previous one with down 1. The caller puts it in
// place. Null: there is no such file, and the element still names its old one
__VN_Model *VN_elemdictReplacePrecision(VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                        int unused, int down);

// ---- Cleaning up

void VN_elemdictCheckEmptyDescription(VN_ElemDict *dict); // removes an unused "no_name" before a load
void VN_elemdictRemoveAllSubScenes(VN_ElemDict *dict);    // leaves one scene and one setup of each kind

// Removes loaded models, cameras, lights and materials that have no object
void VN_elemdictRemoveAllInvalidElems(VN_ElemDict *dict);
