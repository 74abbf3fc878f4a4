#pragma once

#include <stdint.h>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/relation.h"

enum VN_ElmPart : int32_t;
struct VN_DbIcon;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct VN_ElemIdentity;
struct VN_ElemList;
struct VN_ElemSearch;
struct VN_HierAnim;
struct VN_HierAnimElem;
struct VN_ListSettings;
struct VN_RelDict;
struct VN_Relations;
struct VN_UpdList;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct vn_SavedState;

// A deleted element is kept for undo; an unwritten one is hidden from the writers during a save.
// VN_ELEM_UNREAD: core/database/scenefile/unread_parts.h
enum VN_ElemState : int32_t {
    VN_ELEM_LIVE,
    VN_ELEM_DELETED,
    VN_ELEM_FREE,
    VN_ELEM_UNWRITTEN,
    VN_ELEM_UNREAD
};

// Loaded and settled; entered by the load under way; made in memory or to be written.
enum VN_ElemOrigin : int32_t { VN_ELEM_SETTLED, VN_ELEM_ENTERED, VN_ELEM_MADE };

// Where the elements of a chapter have their files.
enum VN_ChapStorage : int32_t { VN_STORED_NOWHERE, VN_STORED_IN_DATABASE, VN_STORED_OUTSIDE };

enum VN_ListColumn : int32_t { VN_LIST_DATE = 3, VN_LIST_SIZE };
enum VN_ListLayout : int32_t { VN_LIST_FULL, VN_LIST_WIDE, VN_LIST_NARROW };

struct VN_ListSettings {
    int32_t listSortKey;    // = VN_ELM_TIME; VN_ElmPart
    int32_t listInfoColumn; // = VN_LIST_DATE; VN_ListColumn
    int32_t listAllCollapsed;
    int32_t listLayout; // = VN_LIST_WIDE; VN_ListLayout
    int32_t listSortAscending;
    int32_t listLastChapter; // = -1; chapter of the last browse
    int32_t listShowIcons;
    int32_t listLastVersionsOnly;
    int32_t listGroupSequences; // = 1
};

// one scene, or a listing of a database. In the table: VN_elemdictAdd, VN_elemdictRemove.
// Free-standing ones: VN_elemdictInit, VN_elemdictDispose
struct VN_ElemDict {
    int32_t nbChapters;
    VN_ElemList *chapters;   // records; grows only while a dictionary is set up
    int32_t *chapterOrder;   // indexes by name, or null
    VN_UpdList updList;      // scene update list; its dirty is "the rebuild flag"
    VN_UpdList localUpdList; // of the interactive constraint update; every relation change sets both dirty
    VN_ListSettings list;    // display settings of the database lists
    VN_ListSettings listPictures; // those of the picture chapters
    int32_t isSceneDictionary;    // = 1; 0 for a database on disk
    VN_DbInfo *db; // last loaded from or saved to, not owned; null again when that database leaves the list
    // = 1; set by relation and element changes, by attribute writes and the scene API; cleared by the
    // refresh of views and dope sheet
    int32_t modified;
    int32_t live; // 0 after VN_elemdictRemove (the owner's parallel array)
    int32_t
        changes; // how often elements or relations changed: who keeps an update list of his own compares it
    vn_SavedState *savedState; // owned, vn_savedState(); null: nobody has asked what its files say
};

// a chapter. VN_elemlistInit, VN_elemlistDispose; also free-standing
struct VN_ElemList {
    char *name;            // directory name
    int32_t nbElems;       // all slots, free ones too; indexes never change
    __VN_Elem **elems;     // one block an element: its address never changes
    VN_ElemSearch *search; // private: finds elements by object and by name
    int32_t *order;        // last sort, or null; elements added since stand last
    int32_t *hierOrder;    // members before their root, or null; elements added since stand last
    int32_t *hierCounts;   // parallel: members listed before a root
    int32_t hierStale;     // 1: a sort by hierarchy makes both anew first
    // = VN_STORED_IN_DATABASE; VN_ChapStorage. CHANNEL_DRIVERS has that too during a channel run
    int32_t kind;
    int32_t nbSelected;
    VN_DbIcon *icon;  // owned
    char *outsideDir; // directory or folder listed, null at the chapter's top
    int32_t nbSubDirs;
    char **subDirs;          // relative, each ending in "/"
    VN_DbIcon **subDirIcons; // parallel
    char *suffix;            // null or "all" = any
};

// Tells the searches that the element in this place of its chapter has another object or name.
void VN_elemlistNoteChange(int slot);

// The object that an element stands for. It is read and assigned like a void *; the assignment also
// leaves word for the search by object, which would else have to look at every element.
struct VN_ElemObject {
    void *object;
    int32_t slot; // the element's place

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

// A load leaves its elements marked so: a save writes them once, for nobody can be sure that each change is told, and
// drops what says nothing new
constexpr int32_t vn_dirtySinceLoad = 1 << 30;

// an element. VN_elemlistAddElem, freed with its chapter; a free slot is used again
struct __VN_Elem {
    int32_t index;           // own place in the chapter
    VN_DbListNode *listNode; // owned; null on a free slot
    // the object: model, camera, light, material, texture, shader instance, kluster, wave, fcurve or
    // VN_HierAnim (ANIMATION), model (SHAPES), lattice, VN_Expression, VN_SprdSetup, glb_map
    // (PICTURES); not owned
    VN_ElemObject data;
    __VN_GrafNode *grafNode; // null when none; not owned
    float schemX;
    float schemY;
    float schemWidth;    // of the subtree
    int32_t schemHidden; // collapsed nodes from here up; saved in "SCHEM"
    int32_t colour;      // = VN_grafnodeDefColor(); copy of the node's wire colour
    // = VN_SHOW_VISIBLE; copy of the node's display: VN_ShowState, with matte bits 0x80 hidden, 0x100 shown
    int32_t dispState;
    // copy of the node's selected, a VN_SelectState; previews write it
    int32_t selState;
    int32_t dopeState;  // 0, or expand state 2 to 4
    int32_t schemFlags; // 1 placed by the user ("USR"), 2 collapsed
    float schemBox[4];  // xmin, ymin, xmax, ymax
    int32_t hasSrt;
    float srt[9];     // root model's scaling, rotation, translation for the description ("SRT")
    int32_t dirty;    // = 1; takes the object's change flags, so more than 0/1; vn_dirtySinceLoad
    int32_t selected; // node's selection state or the browser's choice
    int32_t shared;   // file lies under "SHARE", or the hierarchy shares its prefix
    int32_t isNew;    // = VN_ELEM_MADE; VN_ElemOrigin
    // 0, or its file couldn't be read here, and the object is a default one: scenefile/stand_ins.h
    int32_t standIn;
    int32_t deleteState;   // VN_ElemState
    int32_t sceneId;       // the SCENES element whose description listed it
    int32_t dscId;         // its number in that description's chapter block, -1 none
    int32_t hierRoot;      // = own index; for an f-curve the animation-file element that holds it
    int32_t hierLevel;     // 0 root; 1 for f-curves and expressions; kept by VN_elemdictUpdateHierInfo
    int32_t workFlag;      // scratch of bulk passes
    int32_t visitMark;     // scratch of the schematic's walks
    int32_t mtrlSource;    // = -1; render dictionaries: MODELS index whose materials the model uses
    int32_t substitution;  // minor version, "precision"; kept equal to the number in listNode->prec
    VN_Relations forward;  // as source
    VN_Relations backward; // as target
    VN_DbIcon *icon;       // owned, VN_dbIconFree; without pixels = looked for and not found

    // working values of a listing
    int32_t firstFrame;
    int32_t lastFrame;
    int32_t inSequence;
    int32_t seqGap;
    char *extension; // of a file in a foreign format, or null
};

// for (__VN_Elem *elem : vn_liveElements(chapter)): in the order of their places, without deleted and unwritten ones. None are in
// a null chapter
class vn_LiveElementRange
{
  public:
    struct End {
    };
    explicit vn_LiveElementRange(const VN_ElemList *chapter) : chapter(chapter) { settle(); }

    vn_LiveElementRange begin() const { return *this; }
    End end() const { return {}; }
    bool operator!=(End) const { return chapter && place < chapter->nbElems; }
    __VN_Elem *operator*() const { return chapter->elems[place]; }
    void operator++()
    {
        ++place;
        settle();
    }

  private:
    void settle()
    {
        while (*this != End() && chapter->elems[place]->deleteState != VN_ELEM_LIVE)
            ++place;
    }

    const VN_ElemList *chapter;
    int32_t place = 0;
};

inline vn_LiveElementRange vn_liveElements(const VN_ElemList *chapter)
{
    return vn_LiveElementRange(chapter);
}
inline vn_LiveElementRange vn_liveElements(const VN_ElemList &chapter)
{
    return vn_LiveElementRange(&chapter);
}

// copied and compared as a whole; no dictionary inside
struct VN_ElemIdentity {
    int32_t chapter;
    int32_t elem;
    int32_t sub;    // = -1; vertex or key number
    __VN_Elem *ptr; // filled by the spreadsheet; not compared
};

// Sort keys: any other value: equal
enum VN_ElmPart : int32_t {
    VN_ELM_SUBDIR = 1,
    VN_ELM_EXTRA,
    VN_ELM_NAME = 4,
    VN_ELM_MAJOR_VERSION,
    VN_ELM_TIME,
    VN_ELM_FULL_NAME = 9,
    VN_ELM_PREFIX_NAME,
    VN_ELM_DIRS_LAST,
    VN_ELM_SEQUENCE, // by suffix, name without number, number: keeps picture sequences together
    VN_ELM_SIZE,
    VN_ELM_BOX_HEIGHT,
    VN_ELM_BOX_WIDTH, // box height then width; width then height
    VN_ELM_SCHEM_X,
    VN_ELM_SCHEM_Y
};

extern VN_ElemDict **VN_elemDicts;

extern int32_t VN_nbElemDicts;     // written by VN_elemdictAdd
extern VN_ElemDict VN_dbed;        // the database browser's
extern int32_t VN_addInDictionary; // = 1; put the former value back on every way out

// 0 no Relations.rsrc: must not end the host's process
int VN_initDictionaries(const char *resourceDir, int readAll, int loadDatabaseList);

int VN_elemdictAdd();             // index of a new empty dictionary in VN_elemDicts; indexes are never reused
int VN_elemdictRemove(int index); // 0 for the current dictionary or a bad index
int VN_elemdictGetNb();           // live dictionaries
int VN_elemdictExists(int index); // 1 live
void VN_elemdictInit(VN_ElemDict *dict); // start values; for free-standing dictionaries too

// empties it; keep 1 = list nodes of selected elements live on
void VN_elemdictDispose(VN_ElemDict *dict, int keepSelectedNodes);

// makes the 33 chapters, fills ids; isScene 0 is a database
void VN_elemdictLoadChapters(VN_ElemDict *dict, VN_ChapIds *ids, int isScene);

// the scene's element, made as "no_name" when SCENES is empty
__VN_Elem *VN_elemdictCreateDefaultDsc(VN_ElemDict *dict);
void VN_elemdictCheckEmptyDescription(VN_ElemDict *dict); // drops an untouched "no_name" before a load
void VN_elemlistInit(VN_ElemList *list);                  // empty chapter, VN_STORED_IN_DATABASE

// the calling thread's dictionary, on which all VN_ed... work; null before the first one is added
VN_ElemDict *vn_currentDict();
// After each change of elements or relations: update lists are sorted again, the scene counts as modified
void vn_elemdictSetChanged(VN_ElemDict *dict);

// frees the elements, not their objects; keeps name and kind, suffix becomes null
void VN_elemlistDispose(VN_ElemList *list, int keepSelectedNodes);
void VN_elemlistDisposeElements(VN_ElemList *list, int keepSelectedNodes); // the elements alone

VN_ElemList *vn_elemdictChapter(VN_ElemDict *dict, int chapter); // null for a bad chapter or no dictionary

inline VN_ElemList &vn_chapterOfKind(VN_ElemDict *dict, VN_ChapKind kind)
{
    return dict->chapters[VN_cid.id[kind]];
}

// chapter of that name, made when missing; copies the name
int VN_elemdictAddList(VN_ElemDict *dict, const char *name);
int VN_elemdictFindListByName(VN_ElemDict *dict, const char *name); // chapter index or -1
const char *VN_elemdictGetChapName(VN_ElemDict *dict, int chapter); // null for a bad chapter
int VN_elemlistCountValidElems(VN_ElemList *list);                  // live elements
void VN_elemlistClearWorkFlag(VN_ElemDict *dict, int chapter);      // despite its name on a dictionary

// index; takes node over
int VN_elemlistAddElem(VN_ElemList *list, VN_DbListNode *node, void *data, __VN_GrafNode *grafNode,
                       int sceneId, int dscId, int makeGroups, int reuseSlot);

// index; takes node over
int VN_elemdictAddElem(VN_ElemDict *dict, int chapter, VN_DbListNode *node, void *data,
                       __VN_GrafNode *grafNode, int sceneId, int dscId);
void VN_elemdictInitElem(__VN_Elem *elem); // a free-standing record, without relation groups

// deleted ones too; null for a free slot, a bad index or chapter
__VN_Elem *VN_elemlistGetElem(VN_ElemList *list, int index);

__VN_Elem *VN_elemdictGetElem(VN_ElemDict *dict, int chapter, int index);

__VN_Elem *vn_elemdictLiveElem(VN_ElemDict *dict, int chapter, int index); // null for a deleted one too

// its index; -1 when of another chapter
int VN_elemdictGetElemId(VN_ElemDict *dict, int chapter, __VN_Elem *elem);

// 1 same chapter, element and, as spreadsheets need it, `sub`
int VN_elemdictCompareElemIdent(const VN_ElemIdentity *a, const VN_ElemIdentity *b);
void VN_elemdictSetDirty(__VN_Elem *elem, int dirty); // any change flags, not only 0 and 1
void VN_elemdictSchemSetPosX(__VN_Elem *elem, float x);
void VN_elemdictSchemSetPosY(__VN_Elem *elem, float y);
void vn_elemdictSetFlag(__VN_Elem *elem, int flag); // `workFlag`
void VN_dbIconFree(__VN_Elem *elem);

int VN_elemdictFindElemByData(VN_ElemDict *dict, int chapter, void *data); // first live element's index

// first live element; index -1 when none, untouched for null data
__VN_Elem *VN_elemdictGetElemFromData(VN_ElemDict *dict, int chapter, void *data, int *index);
int VN_elemdictFindElemByAuxData(VN_ElemDict *dict, int chapter, __VN_GrafNode *grafNode); // by graph node

// by object and by graph node, deleted elements included
int VN_elemdictFindElemByDelData(VN_ElemDict *dict, int chapter, void *data);
int VN_elemdictFindElemByDelAuxData(VN_ElemDict *dict, int chapter, __VN_GrafNode *grafNode);
using VN_ElemMatch = int (*)(__VN_Elem *elem, void *arg); // not 0 = found

// first live element that matches
int VN_elemdictFindElemByCB(VN_ElemDict *dict, int chapter, VN_ElemMatch match, void *arg);

// deleted ones too; extra null: any
int VN_elemdictFindElemByName(VN_ElemDict *dict, int chapter, const char *fullName, const char *extra);

// live ones; loadedOnly: VN_ELEM_ENTERED only
int VN_elemdictFindElemByFullName(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *fullName,
                                  int loadedOnly);

// root below 0: any hierarchy
int VN_elemdictFindElemByNameOnly(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *name, int root,
                                  int loadedOnly);

// prefix null = none
int VN_elemdictFindElemByPrjName(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *prefix,
                                 const char *name, const char *unused, int root, int loadedOnly);

// element 0 of SCENES or null; index 0
__VN_Elem *VN_elemdictGetElemFromScene(VN_ElemDict *dict, int *index);

// order as strcmp, "_" before hexadecimal digits; not transitive: no std::sort
int VN_compareElemName(const char *a, const char *b);

// a name that is free; base null = "obj"; static buffer
const char *VN_elemdictGetNewNameId(VN_ElemDict *dict, int chapter, const char *base, int *number,
                                    int usePrefixes);
const char *VN_elemdictGetNewName(VN_ElemDict *dict, int chapter, const char *base); // the same buffer

// a prefix that is free; the same buffer
const char *VN_elemdictGetNewPrefix(VN_ElemDict *dict, int chapter, const char *base);

// 0 name taken; leaves the object's own name
int VN_elemdictChangeName(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *prefix,
                          const char *name);

// prefixes of a renamed scene
void VN_elemdictChangeDscName(VN_ElemDict *dict, int unused, const char *newPrefix, int fillEmpty,
                              int replaceOld, const char *oldPrefix);

// to the whole hierarchy; prefix null = none
void VN_elemdictPropagatePrfxAndShare(VN_ElemDict *dict, int chapter, int root, const char *prefix,
                                      int shared);

// another live element of the same prefix and name, or -1
int VN_elemdictCheckDuplElemName(VN_ElemDict *dict, int chapter, __VN_Elem *elem);
void elemdictSetVersion(VN_ElemDict *dict, int major);           // of every live element
void VN_elemdictSetSubstitution(VN_ElemDict *dict, int minor);   // of every live element
void VN_elemdictSetNewFlag(VN_ElemDict *dict, int from, int to); // from below 0: every element

// database PATH (not name), borrowed: must live as long as its entry
void vn_elemdictSetOriginDB(VN_ElemDict *dict, const char *path);
void vn_elemdictResetOriginDB(VN_ElemDict *dict, const char *path); // before that database's entry goes

// moves the browser's selection into a scene, empties source
void VN_elemdictAddSelElemsFromDb(VN_ElemDict *dict, VN_ElemDict *source, int unused);

// sorts picked outside files into chapters by suffix
void VN_elemdictMoveElemsFromOutsideChapter(VN_ElemDict *dict);
void VN_elemdictRemoveAllSubScenes(VN_ElemDict *dict); // leaves one scene, one setup each

// loaded models, cameras, lights, materials without object
void VN_elemdictRemoveAllInvalidElems(VN_ElemDict *dict);

// roots without member; second argument is a chapter, no flag
void VN_elemdictRemoveAllEmptyAnim(VN_ElemDict *dict, int chapter);

// the fields from schemX to srt: how views show an element and where its hierarchy stands
void VN_elemCopyPlacement(const __VN_Elem *from, __VN_Elem *to);

// same indexes, objects shared, no relations; source first
void VN_elemdictCopyElements(VN_ElemDict *source, VN_ElemDict *dict);

// levels and roots; by VN_REL_PARENT_LINK in MODELS, VN_REL_CAMERA_PAIR in CAMERAS, VN_REL_LIGHT_PAIR in LIGHTS
void VN_elemdictUpdateHierInfo(VN_ElemDict *dict, int chapter, int group, int relId);
void vn_elemdictUpdateHierarchies(VN_ElemDict *dict);      // those of models, cameras and lights
void VN_elemdictUpdateModelHierarchy(VN_ElemDict *dict);   // that of models, and sorts them
void VN_elemdictSortAnimElements(VN_ElemList *list);       // hierarchy order of a chapter
void vn_elemlistHierChanged(VN_ElemList *list);            // sorts it once somebody needs the order
void vn_elemlistSortStale(VN_ElemList *list, int chapter); // somebody does

// Elements that have lost their parent. Only what hangs on them gets a new level and root, and the sort is put off
void vn_elemdictNewRoots(VN_ElemDict *dict, int chapter, int group, int relId,
                         const std::vector<__VN_Elem *> &roots);

// The same for one that has got a parent, whose own level and root are right
void vn_elemdictNewParent(VN_ElemDict *dict, int chapter, int group, int relId, __VN_Elem *elem,
                          const __VN_Elem *parent);

// A model's element and all that hang below it, depth first, each once
struct VN_TreeElem {
    __VN_Elem *elem;
    int parent; // its place in the list, -1 for the first
};
std::vector<VN_TreeElem> vn_elemdictTree(VN_ElemDict *dict, __VN_Elem *root);

// first child model; one walk at a time for each parent
__VN_Elem *VN_elemdictFindSon(VN_ElemDict *dict, __VN_Elem *elem);
__VN_Elem *VN_elemdictFindNextSon(VN_ElemDict *dict, __VN_Elem *elem); // elem is the parent again

// `selected` of every element
void VN_elemdictSetSelection(VN_ElemDict *dict, int selected);

// selects an element and all that it needs, in the given chapters; nbChapters 0: in all. 0 no such
// element. pass 0
int VN_elemdictRecursiveSelect(VN_ElemDict *dict, int chapter, const char *fullName, int pass, int nbChapters,
                               const int *chapters);
void VN_dictUnselectAllChapterElems(VN_ElemDict *dict, int chapter); // `selState` 0
void VN_elemdictSortChapNames(VN_ElemDict *dict);                    // fills chapterOrder

// fills list->order; part: VN_ElmPart
void VN_elemlistSortChapterElements(VN_ElemList *list, int chapter, int part, int ascending,
                                    int hierarchical);
void VN_elemdictDump(VN_ElemDict *dict); // standard error

// What is wrong with it, in words that last until the next call; null when it is sound: places and names of the
// elements, what they and their objects know of each other, both copies of each relation, the hierarchy of models
const char *VN_elemdictFault(VN_ElemDict *dict);

void VN_elemlistDump(VN_ElemList *list);

// ---- A load, once the elements have entered, as VN_ELEM_ENTERED: the first three in this order

// Each gets its object from its file, under a progress box. What has no readable file is replaced or leaves the scene
void VN_elemdictReadElements(VN_ElemDict *dict, VN_DbInfo *db);

void VN_elemdictExpandAnimations(VN_ElemDict *dict); // an element for each curve of the animation files

// ties the curves to what they move. selectedOnly 1: when a load adds to a scene, only to what is selected
void VN_elemdictSetAnimationRelations(VN_ElemDict *dict, VN_RelDict *rels, int selectedOnly);

// The same for one animation file; how many of its items were connected. root: the hierarchy to be moved, or null for
// the one that the file is related to. asStored 0: that may have curves already, so the new ones start `offset` frames
// later and are merged with the old, and items with sel 0 go. firstOnly: root takes the items of the first entry
int VN_elemdictSetAnimRelation(VN_ElemDict *dict, VN_RelDict *rels, __VN_Elem *file, int index,
                               __VN_Elem *root, int selectedOnly, int asStored, int firstOnly, int offset);

// The index of the element that an entry moves, -1 none. root may be null; rootIndex below 0: any hierarchy
int VN_elemdictGetElemFromHierAnim(VN_ElemDict *dict, VN_HierAnim *anim, VN_HierAnimElem *entry,
                                   __VN_Elem *root, int rootIndex);

// Writes the static values of a structure key to the elements that its entries were matched with; single: to root,
// when the key has one entry. How many
int VN_elemdictMapStructKey(VN_ElemDict *dict, VN_RelDict *rels, __VN_Elem *key, int index, __VN_Elem *root,
                            int selectedOnly, int single);

// The hierarchy from the file of the next precision, down 1: the former one, for the caller to put in place. Null:
// there is none, and the element names its old file
__VN_Model *VN_elemdictReplacePrecision(VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                        int unused, int down);

// ---- What models bring along in themselves becomes elements, only while VN_addInDictionary is set

// Materials, textures and their shaders; hierarchy 1: also of what is below the model and of its later brothers.
// force 1: relates those that have their element already
void VN_dbConvertModelMatTxt2DB(__VN_Model *model, int force, int hierarchy);
void VN_dbConvertModelInternals2DB(__VN_Model *model, int force); // all, and always of the whole hierarchy
void vn_dbCheckConvertModelsMatTxt(VN_ElemDict *dict);            // of the models that a load brought

// Of several elements of one name all but the first get a new one, "car_1". Shared ones stay
void VN_dbCheckDuplicateNames(VN_ElemDict *dict);
void vn_dbCheckChapterDuplicateNames(VN_ElemList *list, int chapter);

using VN_ElemNameTest = int (*)(const char *name, VN_ElemDict *dict, int chapter);

// index of "prefix-name", -1 none
int VN_getElemId(const char *name, VN_ElemDict *dict, int chapter);

// 1 when there is such an element
int VN_verifyDatabaseElementName(const char *name, VN_ElemDict *dict, int chapter);

// new text without the words whose test is dropWhenTrue
void VN_filterElemTokens(char **names, VN_ElemDict *dict, int chapter, int dropWhenTrue,
                         VN_ElemNameTest test);
