#pragma once

#include <initializer_list>
#include <stdint.h>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/list_settings.h"
#include "core/database/object_of.h"
#include "core/database/relation.h"
#include "core/system/check.h"

struct VN_DbIcon;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct VN_ElemIdentity;
struct VN_ElemList;
struct VN_ElemSearch;
struct VN_Relations;
struct VN_UpdList;
struct __VN_Elem;
struct __VN_GrafNode;
struct vn_SavedState;

// Undo keeps deleted elements; writers skip unwritten ones during a save.
// VN_ELEM_UNREAD: see core/database/scenefile/unread_parts.h
enum VN_ElemState : int32_t {
    VN_ELEM_LIVE,
    VN_ELEM_DELETED,
    VN_ELEM_FREE,
    VN_ELEM_UNWRITTEN,
    VN_ELEM_UNREAD
};

enum VN_ElemOrigin : int32_t {
    VN_ELEM_SETTLED, // loaded and complete
    VN_ELEM_LOADING,
    VN_ELEM_MADE // created here, or to be written
};

// Where the elements of a chapter have their files
enum VN_ChapStorage : int32_t { VN_STORED_NOWHERE, VN_STORED_IN_DATABASE, VN_STORED_OUTSIDE };

// The elements of one scene, or a listing of a database. VN_elemdictAdd and VN_elemdictRemove handle those in the
// table, VN_elemdictInit and VN_elemdictDispose those outside of it.
// Names, hierarchies and the order of lists have headers of their own: elemdict/elemname.h, elemdict/elemhierarchy.h,
// list_settings.h
struct VN_ElemDict {
    int32_t nbChapters;
    VN_ElemList *chapters;   // records; grows only while a dictionary is set up
    int32_t *chapterOrder;   // indexes in order of the names, or null
    VN_UpdList updList;      // scene update list; its `dirty` is "the rebuild flag"
    VN_UpdList localUpdList; // for interactive updates of constraints; changed relations set both lists dirty
    VN_ListSettings list;    // display settings of the database lists
    VN_ListSettings pictureLists; // the same for the picture chapters
    int32_t isSceneDictionary;    // = 1; 0 for a database on disk
    VN_DbInfo *db; // last loaded from or saved to; not owned; null if that database has left the list
    // = 1; set when relations, elements or attributes change, also by the scene API; cleared when views and
    // dope sheet are refreshed
    int32_t modified;
    int32_t live;    // 0 after VN_elemdictRemove
    int32_t changes; // counts changes of elements and relations; owners of other update lists compare it
    vn_SavedState *savedState; // owned; null until vn_savedState() is called
};

// A chapter. VN_elemlistInit and VN_elemlistDispose also work outside of a dictionary
struct VN_ElemList {
    char *name;            // directory name
    int32_t nbElems;       // number of slots, including free ones; indexes never change
    __VN_Elem **elems;     // each is a block of its own, so its address never changes
    VN_ElemSearch *search; // private: finds elements by object and by name
    int32_t *order;        // result of the last sort, or null; elements added since stand last
    int32_t *hierOrder;    // members before their root, or null; elements added since stand last
    int32_t *hierCounts;   // parallel: members listed before a root
    int32_t hierStale;     // 1: the next sort by hierarchy rebuilds hierOrder and hierCounts
    // = VN_STORED_IN_DATABASE; VN_ChapStorage. CHANNEL_DRIVERS also has this value during a channel run
    int32_t kind;
    int32_t nbSelected;
    VN_DbIcon *icon;  // owned
    char *outsideDir; // the listed directory or folder; null at the chapter's top
    int32_t nbSubDirs;
    char **subDirs;          // relative to the chapter, each ending in "/"
    VN_DbIcon **subDirIcons; // parallel
    char *suffix;            // null or "all": any suffix
};

// Tells the searches of the chapter that the element in this slot has a new object or name
void VN_elemlistNoteChange(int slot);

// The object that an element stands for. It is used like a void *. An assignment also notifies the search by object,
// which would otherwise have to look at every element.
struct VN_ElemObject {
    void *object;
    int32_t slot; // the element's place in the chapter

    VN_ElemObject() = default;
    VN_ElemObject(const VN_ElemObject &) = default;
    VN_ElemObject &operator=(void *given)
    {
        object = given;
        VN_elemlistNoteChange(slot);
        return *this;
    }
    VN_ElemObject &operator=(const VN_ElemObject &other) { return *this = other.object; }
    operator void *() const { return object; }
    template <class T>
    explicit operator T *() const
    {
        return static_cast<T *>(object);
    }
};

// A load marks its elements with this bit. The next save then writes each element once, since a change may have been
// missed, and drops files whose content is the same as before
constexpr int32_t vn_dirtySinceLoad = 1 << 30;

constexpr int32_t vn_srtIsGoal = 2; // value of hasSrt

// An element. Created by VN_elemlistAddElem and freed with its chapter; free slots are used again
struct __VN_Elem {
    int32_t index;           // place in the chapter
    VN_DbListNode *listNode; // owned; null on a free slot
    // The object, which vn_modelOf(elem) and the like return (object_of.h): model, camera, light, material, texture,
    // shader instance, kluster, wave, fcurve or VN_HierAnim (ANIMATION), model (SHAPES), lattice, VN_Expression,
    // VN_SprdSetup, glb_map (PICTURES); not owned
    VN_ElemObject data;
    __VN_GrafNode *grafNode; // null: no node; not owned
    float schemX;
    float schemY;
    float schemWidth;    // width of the subtree in the schematic view
    int32_t schemHidden; // how many nodes from here up are collapsed; saved in "SCHEM"
    int32_t colour;      // = VN_grafnodeDefColor(); copy of the node's wire colour
    // = VN_SHOW_VISIBLE; copy of the node's display: VN_ShowState, with the matte bits 0x80 (hidden) and 0x100 (shown)
    int32_t dispState;
    // Copy of the node's selection, a VN_SelectState; previews write it
    int32_t selState;
    int32_t dopeState;  // vn_DopeExpansion (core/anim/dopesheet_rows.h)
    int32_t schemFlags; // 1: placed by the user ("USR"), 2: collapsed
    float schemBox[4];  // xmin, ymin, xmax, ymax
    int32_t hasSrt;
    // For the scene description: scaling, rotation, translation of a root model ("SRT"), or, with vn_srtIsGoal, the
    // goal of the end of a chain in the first three ("GOAL")
    float srt[9];
    // For a root model under "SHARE": digest of the file that it was read from. For the end of a chain below it: digest
    // of that file when the scene description was written ("SHARED"), or 0
    uint64_t sharedFileDigest;
    int32_t dirty;    // = 1; holds the object's change flags, so not only 0 or 1; also vn_dirtySinceLoad
    int32_t selected; // node's selection state or the browser's choice
    int32_t shared;   // the file lies under "SHARE", or the hierarchy shares its prefix
    int32_t isNew;    // = VN_ELEM_MADE; VN_ElemOrigin
    // Not 0: the element's file couldn't be read here, and the object is a default one: see scenefile/stand_ins.h
    int32_t standIn;
    int32_t deleteState;   // VN_ElemState
    int32_t sceneId;       // the SCENES element whose description listed it
    int32_t dscId;         // its number in that description's chapter block; -1: none
    int32_t hierRoot;      // = own index; for an f-curve the animation-file element that holds it
    int32_t hierLevel;     // 0 root; 1 for f-curves and expressions; kept by VN_elemdictUpdateHierInfo
    int32_t workFlag;      // scratch value of loops over many elements
    int32_t visitMark;     // scratch value of the schematic view's traversals
    int32_t mtrlSource;    // = -1; in render dictionaries: index of the model whose materials this one uses
    int32_t minorVersion;  // "precision"; always equal to the number in listNode->prec
    VN_Relations forward;  // relations that start here
    VN_Relations backward; // relations that end here
    VN_DbIcon *icon;       // owned, freed by VN_dbIconFree; without pixels: searched for, but not found

    // Working values while files are listed
    int32_t firstFrame;
    int32_t lastFrame;
    int32_t nextInSequence; // the next picture of the same sequence: its index + 1; 0: none
    int32_t seqGap;
    char *extension; // suffix of a file in a foreign format, or null
};

// False: the element stands in a chapter of another kind. It searches the current scene, so it is only for checks
bool vn_isOfKind(const __VN_Elem *elem, std::initializer_list<VN_ChapKind> kinds);

template <class Object, VN_ChapKind... kinds>
Object *vn_objectOf(const __VN_Elem *elem) // for vn_modelOf(elem) and the like
{
    VN_CHECK(!elem || vn_isOfKind(elem, {kinds...}));
    return elem ? static_cast<Object *>(elem->data) : nullptr;
}

// for (__VN_Elem *elem : vn_liveElements(chapter)): the live elements in the order of their slots. Deleted and
// unwritten elements are left out, and a null chapter has none
class vn_LiveElementRange
{
  public:
    struct End {
    };
    explicit vn_LiveElementRange(const VN_ElemList *chapter) : chapter(chapter) { skipMissing(); }

    vn_LiveElementRange begin() const { return *this; }
    End end() const { return {}; }
    bool operator!=(End) const { return chapter && index < chapter->nbElems; }
    __VN_Elem *operator*() const { return chapter->elems[index]; }
    void operator++()
    {
        ++index;
        skipMissing();
    }

  private:
    void skipMissing()
    {
        while (*this != End() && chapter->elems[index]->deleteState != VN_ELEM_LIVE)
            ++index;
    }

    const VN_ElemList *chapter;
    int32_t index = 0;
};

inline vn_LiveElementRange vn_liveElements(const VN_ElemList *chapter)
{
    return vn_LiveElementRange(chapter);
}
inline vn_LiveElementRange vn_liveElements(const VN_ElemList &chapter)
{
    return vn_LiveElementRange(&chapter);
}

// Names an element without its dictionary; copied and compared as a whole
struct VN_ElemIdentity {
    int32_t chapter;
    int32_t elem;
    int32_t sub;    // = -1; number of a vertex or key
    __VN_Elem *ptr; // set by the spreadsheet; not compared
};

// ---- Dictionaries

extern VN_ElemDict **VN_elemDicts;
extern int32_t VN_nbElemDicts;     // written by VN_elemdictAdd
extern VN_ElemDict VN_dbed;        // the database browser's
extern int32_t
    VN_addInDictionary; // = 1: elements are added and removed with their objects; change it temporarily

// 0: Relations.rsrc is missing. The host's process must go on then
int VN_initDictionaries(const char *resourceDir, int readAll, int loadDatabaseList);

int VN_elemdictAdd();             // index of a new empty dictionary in VN_elemDicts; indexes are never reused
int VN_elemdictRemove(int index); // 0: the current dictionary, or a bad index
int VN_elemdictGetNb();           // number of live dictionaries
int VN_elemdictExists(int index); // 1: live
void VN_elemdictInit(VN_ElemDict *dict); // start values; also for dictionaries outside of the table

// Empties the dictionary. keepSelectedNodes 1: the list nodes of selected elements aren't freed
void VN_elemdictDispose(VN_ElemDict *dict, int keepSelectedNodes);

// The dictionary of the calling thread, on which all VN_ed... functions work; null before the first one is added
VN_ElemDict *vn_currentDict();
// Call it after each change of elements or relations: update lists are sorted again, and the scene counts as modified
void vn_elemdictSetChanged(VN_ElemDict *dict);

// Copies the elements of the first dictionary to the second, with the same indexes. They share their objects, and
// relations aren't copied
void VN_elemdictCopyElements(VN_ElemDict *source, VN_ElemDict *dict);

// Checks a dictionary: places and names of elements, whether they and their objects agree, both copies of each
// relation, and the hierarchy of models. Returns a text about the first fault, valid until the next call; null: no
// fault
const char *VN_elemdictFault(VN_ElemDict *dict);
void VN_elemdictDump(VN_ElemDict *dict); // on standard error

// ---- Chapters

// Creates the 33 chapters and fills `ids`. isScene 0: the dictionary lists a database
void VN_elemdictLoadChapters(VN_ElemDict *dict, VN_ChapIds *ids, int isScene);
void VN_elemlistInit(VN_ElemList *list); // an empty chapter, VN_STORED_IN_DATABASE

// Frees the elements, but not their objects. Name and kind of the chapter stay, the suffix becomes null
void VN_elemlistDispose(VN_ElemList *list, int keepSelectedNodes);
void VN_elemlistDisposeElements(VN_ElemList *list, int keepSelectedNodes); // only frees the elements

VN_ElemList *vn_elemdictChapter(VN_ElemDict *dict, int chapter); // null: bad chapter, or no dictionary

inline VN_ElemList &vn_chapterOfKind(VN_ElemDict *dict, VN_ChapKind kind)
{
    return dict->chapters[VN_cid.id[kind]];
}

// The index of the chapter with this name, which is created if it is missing; copies the name
int VN_elemdictAddList(VN_ElemDict *dict, const char *name);
int VN_elemdictFindListByName(VN_ElemDict *dict, const char *name); // index of the chapter, or -1
const char *VN_elemdictGetChapName(VN_ElemDict *dict, int chapter); // null: bad chapter
int VN_elemlistCountValidElems(VN_ElemList *list);                  // number of live elements
void VN_elemlistClearWorkFlag(VN_ElemDict *dict, int chapter);      // in a chapter of a dictionary
void VN_elemlistDump(VN_ElemList *list);                            // on standard error

// ---- Adding and removing elements

// Returns the new element's index. Takes over `node`. makeGroups 0: the element can't have relations. reuseSlot: takes
// a free slot if there is one
int VN_elemlistAddElem(VN_ElemList *list, VN_DbListNode *node, void *data, __VN_GrafNode *grafNode,
                       int sceneId, int dscId, int makeGroups, int reuseSlot);

// Returns the new element's index. Takes over `node`
int VN_elemdictAddElem(VN_ElemDict *dict, int chapter, VN_DbListNode *node, void *data = nullptr,
                       __VN_GrafNode *grafNode = nullptr, int sceneId = 0, int dscId = -1);
void VN_elemdictInitElem(__VN_Elem *elem); // for a record outside of any chapter; without groups of relations

// The scene's own element. If SCENES is empty, it is created with the name "no_name"
__VN_Elem *VN_elemdictCreateDefaultDsc(VN_ElemDict *dict);

// Removes the roots without members from a chapter of animations
void VN_elemdictRemoveAllEmptyAnim(VN_ElemDict *dict, int chapter);

// ---- Getting elements by their index

// Also gives deleted elements; null: free slot, bad index or chapter
__VN_Elem *VN_elemlistGetElem(VN_ElemList *list, int index);

__VN_Elem *VN_elemdictGetElem(VN_ElemDict *dict, int chapter, int index);

__VN_Elem *vn_elemdictLiveElem(VN_ElemDict *dict, int chapter, int index); // null for deleted elements, too

// The element that a relation leads to, or that an update node, its input or an identity names. Also gives deleted ones
template <class Place>
__VN_Elem *vn_elementAt(VN_ElemDict *dict, const Place &place)
{
    if constexpr (requires { place.elem; })
        return VN_elemdictGetElem(dict, place.chapter, place.elem);
    else
        return VN_elemdictGetElem(dict, place.chapter, place.element);
}

inline int vn_indexOf(const __VN_Elem *elem) // -1: there is no element
{
    return elem ? elem->index : -1;
}

// The element's index; -1: it is in another chapter
int VN_elemdictGetElemId(VN_ElemDict *dict, int chapter, __VN_Elem *elem);

// 1: same chapter, element and `sub`, which spreadsheets need
int VN_elemdictCompareElemIdent(const VN_ElemIdentity *a, const VN_ElemIdentity *b);

// The first element of SCENES, or null; *index becomes 0
__VN_Elem *VN_elemdictGetElemFromScene(VN_ElemDict *dict, int *index);

// ---- Finding the elements of objects. For names see elemdict/elemname.h

int VN_elemdictFindElemByData(VN_ElemDict *dict, int chapter, void *data); // index of the first live element

// The first live element with this object. *index is -1 if there is none, and stays as it is if `data` is null
__VN_Elem *VN_elemdictGetElemFromData(VN_ElemDict *dict, int chapter, void *data, int *index);
int VN_elemdictFindElemByAuxData(VN_ElemDict *dict, int chapter, __VN_GrafNode *grafNode); // by graph node

// These two search by object and by graph node, and find deleted elements, too
int VN_elemdictFindElemByDelData(VN_ElemDict *dict, int chapter, void *data);
int VN_elemdictFindElemByDelAuxData(VN_ElemDict *dict, int chapter, __VN_GrafNode *grafNode);
using VN_ElemMatch = int (*)(__VN_Elem *elem, void *arg); // any result but 0: found

// The first live element that matches
int VN_elemdictFindElemByCB(VN_ElemDict *dict, int chapter, VN_ElemMatch match, void *arg);

// ---- Changing elements

void VN_elemdictSetDirty(__VN_Elem *elem, int dirty); // `dirty` may be any change flags
void VN_elemdictSchemSetPosX(__VN_Elem *elem, float x);
void VN_elemdictSchemSetPosY(__VN_Elem *elem, float y);
void vn_elemdictSetFlag(__VN_Elem *elem, int flag); // sets `workFlag`
void VN_dbIconFree(__VN_Elem *elem);

// Copies the fields from schemX to srt: how views show an element, and where its hierarchy stands
void VN_elemCopyPlacement(const __VN_Elem *from, __VN_Elem *to);
