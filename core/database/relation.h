#pragma once

#include <stddef.h>
#include <stdint.h>
#include <vector>

enum VN_GrafType : int32_t;
struct VN_ARelation;
struct VN_ElemDict;
struct VN_RelDict;
struct VN_RelList;
struct VN_Relations;
struct __VN_Elem;
struct __VN_Model;

// All relations of an element in one direction
struct VN_Relations {
    int32_t nbGroups;   // 6, or 0 for an element without relation groups
    VN_RelList *groups; // indexed by VN_RelGroup
};

// The relations of one group
struct VN_RelList {
    VN_ARelation **rels; // each is a block of its own; sorted by rank
    int32_t nbRels;
    int32_t capacity;
    // 1 + the index of the relation found last, or 0. The update sort stores its progress here, so don't sort while
    // looping over relations
    int32_t cursor;
    int16_t visit;   // 0: not visited, 1: in progress, 2: done
    int16_t enabled; // = 1; 0: left out by the sort
};

// A relation. Both of its elements have a copy
struct VN_ARelation {
    void *data;      // only in the source's copy, by id as listed below; see VN_elemdictDisposeRelationData
    int32_t id;      // VN_RelationType
    int32_t elem;    // index of the other end
    int32_t fcvElem; // = -1; element of ANIMATION with the on/off curve (VN_FCV_ACTIVATION_CURVE)
    int32_t serial;  // = -1; shared by all relations of one constraint, expression or effect
    int16_t chapter; // chapter of the other end
    int16_t group;   // group of the copy at the other end
    int16_t active;  // 1: the relation acts; with fcvElem set, the curve decides for each time
    bool current;    // the relation found last
    bool forSort;    // exists only during a sort, see vn_relAddForSort

    // Scenes can have millions of relations, so they are allocated from an object pool.
    static void *operator new(size_t size);
    static void operator delete(void *rel);
};

// for (VN_ARelation &relation : vn_relations(elem->forward)): all relations in the order of their groups. Don't add or
// remove relations inside the loop
class vn_RelationRange
{
  public:
    struct End {
    };
    vn_RelationRange(const VN_RelList *first, const VN_RelList *last) : group(first), last(last)
    {
        skipMissing();
    }

    vn_RelationRange begin() const { return *this; }
    End end() const { return {}; }
    bool operator!=(End) const { return group != last; }
    VN_ARelation &operator*() const { return *group->rels[index]; }
    void operator++()
    {
        ++index;
        skipMissing();
    }

  private:
    void skipMissing()
    {
        for (; group != last && index >= group->nbRels; ++group)
            index = 0;
    }

    const VN_RelList *group, *const last;
    int32_t index = 0;
};

inline vn_RelationRange vn_relations(const VN_Relations &side)
{
    return {side.groups, side.groups + side.nbGroups};
}
inline vn_RelationRange vn_relations(const VN_RelList &group)
{
    return {&group, &group + 1};
}

// Record behind data, by id:
//     VN_REL_POSITION_LIMIT         VN_RelPosLimData
//     VN_REL_ROTATION_LIMIT         VN_RelRotLimData
//     VN_REL_DIRECTION_CONSTRAINT   VN_RelDirData
//     VN_REL_TANGENT_CONSTRAINT     tangent_data
//     VN_REL_SYMMETRY_CONSTRAINT    VN_RelSymmData
//     VN_REL_EXPLICIT_PATH          int32_t first frame
//     VN_REL_QUICK_STRETCH          VN_RelQSData
//     VN_REL_ANIMATED_BOOLEAN       VN_RelAnimBoolData
//     VN_REL_CLUSTER_CENTRE_MATRIX  VN_ClusCtrData
//     VN_REL_EXTRUDED_SURFACE       __VN_ExtrusionData
//     VN_REL_REVOLVED_SURFACE       __VN_RevolutionData
//     VN_REL_SKINNED_SURFACE        __VN_SkinningData
//     VN_REL_FOUR_SIDED_SURFACE     __VN_FourSidedData
//     VN_REL_SURFACE_ZIP            VN_RelZipData
//     VN_REL_EXTRACTED_CURVE        __VN_ExtractData
//     VN_REL_TRIM_OR_PROJECTION     __VN_TrimmingData
//     VN_REL_SELECTION_MEMBER       VN_NSelFcvData
//     VN_REL_CUSTOM_EFFECT          VN_CustomRelData
//     VN_REL_EXPRESSION_LINK        VN_ExprRelData
// Only while a scene is saved or loaded, as floats: scale, roll, translation of the curve fittings; scale, rotation,
// translation of the surface fittings; the settings of VN_REL_MODEL_DYNAMICS and VN_REL_DYNAMIC_OBSTACLE.

void vn_relAllocate(VN_Relations *side); // creates six empty groups
void vn_relDispose(VN_Relations *side);  // with their relations, but not the copies at the other ends

// Functions that add relations return 1 if both elements are live, even if the relation isn't added because there is an
// equal one or the fan-out is exhausted. In both cases they take over `data`. rule: which of the type's rules, from 1
int VN_elemdictAddRelation(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule = 1,
                           int position = 0);

// The same with data
int VN_elemdictAddCompleteRelation(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule,
                                   int position, void *data, int active = 1);

// For rules that leave the chapter open
int VN_elemdictAddUnCompleteRelation(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap, int source,
                                     int dest, int id, int rule = 1, int position = 0, void *data = nullptr,
                                     int active = 1);
int VN_elemdictAddSerialRelation(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap, int srcGrp,
                                 int dstGrp, int source, int dest, int id, int serial, int rule, int position,
                                 void *data, int active, int checkFanout);
int VN_elemdictGetRelSerialNumber(); // a NEW number for each call

// Frees the data of a relation that wasn't added, for example after a function above returned 0. data may be null
void vn_relFreeData(int id, int dstChapter, int dest, void *data);

// Call VN_elemdictCopyElements before
void VN_elemdictCopyRenderRelations(VN_ElemDict *source, VN_ElemDict *dict, VN_RelDict *rd);

// Values of `fwd`, which selects the relations that start at the element, or those that end there
enum VN_RelDirection : int32_t { VN_BACKWARD, VN_FORWARD };

// Returns the first related element; its relation becomes the current one
__VN_Elem *VN_elemdictFindRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                      int chapter, int *outChapter, int *outIndex);

// Returns null after the last one; the next call then starts again
__VN_Elem *VN_elemdictFindNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                          int chapter, int *outChapter, int *outIndex);

// Searches in two groups
__VN_Elem *VN_elemdictFindRelatedElem2(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int otherGroup,
                                       int id, int chapter, int *outChapter, int *outIndex);

// Searches a range of relation ids; *outId becomes the ID that was found
__VN_Elem *VN_elemdictFindRangeRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int minId,
                                           int maxId, int chapter, int *outId, int *outIndex);
__VN_Elem *VN_elemdictFindRangeNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                               int minId, int maxId, int chapter, int *outId, int *outIndex);

// Searches in two groups
__VN_Elem *VN_elemdictFindRangeNextRelatedElem2(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                                int otherGroup, int minId, int maxId, int chapter, int *outId,
                                                int *outIndex);

// serial below 0: any
__VN_Elem *VN_elemdictFindRelatedElemSerial(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                            int chapter, int *outChapter, int *outIndex, int serial);
__VN_Elem *VN_elemdictFindNextRelatedElemSerial(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                                int id, int chapter, int *outChapter, int *outIndex,
                                                int serial);

// Returns the RECORD of the related element
void *VN_elemdictGetFirstRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                     int chapter, __VN_Elem **related, int *cursor);

// With `cursor`, loops over the same relations can be nested
void *VN_elemdictGetNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                    int chapter, __VN_Elem **related, int *cursor);

// Returns the record of the related element; n counts from 0
void *VN_elemdictGetNthRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int n, int fwd, int group, int id,
                                   int chapter, __VN_Elem **related);

// The relation found last, or the first one if none is current
VN_ARelation *VN_elemdictGetCurRelation(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group);
int VN_elemdictGetCurRelationIndex(__VN_Elem *elem, int fwd, int group); // 0: none is current, -1: no groups

// Restores the value of VN_elemdictGetCurRelationIndex
void VN_elemdictSetCurRelationIndex(__VN_Elem *elem, int fwd, int group, int value);

// Makes the relation of this type whose `current` is set the current one of its group. 1: found; *group becomes its
// group
int VN_elemdictSetCurrRelPointer(VN_ElemDict *dict, __VN_Elem *elem, int id, int *group);
void VN_elemdictResetCurrFlag(__VN_Elem *elem, int id); // for relations that start at the element

// Finds the next series of relations with the same serial number, from *group on, which it updates. forward 0: searches
// backwards; restart 1: from the first group, or backwards from the last one
VN_ARelation *VN_elemdictFindSerialRelation(VN_ElemDict *dict, __VN_Elem *elem, int id, int *group,
                                            int chapter, int forward, int restart);

// Finds the relation with this serial number, and makes it the current one; null: not found
VN_ARelation *VN_elemdictSetRelToSerialid(VN_ElemDict *dict, __VN_Elem *elem, int id, int serial, int fwd);

// The n-th of adjacent relations of a type that start at the element; n counts from 0
VN_ARelation *VN_elemdictGetRelation(VN_ElemDict *dict, __VN_Elem *elem, int id, int chapter, int n);

// serial below 0: any
VN_ARelation *VN_elemdictGetRelationFromIds(VN_ElemDict *dict, __VN_Elem *elem, int id, int chapter,
                                            int index, int serial = -1);

// Finds the first relation that ends at the element, and returns its source's copy; `chapter` is the element's own
VN_ARelation *VN_elemdictFindSourceRelation(VN_ElemDict *dict, __VN_Elem *elem, int chapter);

// The elements to which relations of a type lead from this element, and those from which such relations lead to it, in
// stored order. The current relation stays the same, and the caller may change relations while it uses the result
std::vector<__VN_Elem *> vn_relationTargets(VN_ElemDict *dict, const __VN_Elem *elem, int group, int id,
                                            int chapter);
std::vector<__VN_Elem *> vn_relationSources(VN_ElemDict *dict, const __VN_Elem *elem, int group, int id,
                                            int chapter);
// The targets, or with fwd false the sources
std::vector<__VN_Elem *> vn_relatedElems(VN_ElemDict *dict, const __VN_Elem *elem, bool fwd, int group,
                                         int id, int chapter);

// 1: the element has such a relation in any group
int VN_elemdictRelationCheck(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int id, int chapter);
int VN_elemdictRelationsCount(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int otherGroup, int id,
                              int chapter);
int VN_elemdictRangeRelationsCount(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int minId,
                                   int maxId, int chapter);

// Relations with the same serial number are a series. Returns the number of series; *index is that of rel's series,
// from 1; 0: not found
int VN_elemdictSerialRelCount(VN_ElemDict *dict, __VN_Elem *elem, int id, VN_ARelation *rel, int *index);
int VN_elemdictIsElemUsed(__VN_Elem *elem, int ignoreHierarchy); // 1: another element has a relation to it

// The data of a VN_REL_CUSTOM_EFFECT, which may be given by either of its copies; uses the current dictionary
void *VN_elemdictCusGetRelData(VN_ARelation *rel);
void *vn_relCustomData(VN_ElemDict *dict, VN_ARelation *rel); // the same in a given dictionary
int vn_relCheck(const VN_Relations *side, int group, int id); // index of the first relation, or -1
int vn_relCount(const VN_Relations *side);                    // number of relations in all groups
void vn_relGroupDump(const VN_Relations *side, int group);    // on standard error

// 1: relations in this group start at the element
int VN_edCheckGroupRelations(__VN_Elem *elem, int unused, int group);

// Removes a relation from both elements
int VN_elemdictRemoveRelationPair(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id,
                                  int rule = 1, int unused = 0);

// serial below 0: any
int VN_elemdictRemoveUncompleteRelPair(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap,
                                       int source, int dest, int id, int rule = 1, int unused = 0,
                                       int serial = -1);

// Takes the source's chapter from rule 1, so this works only for types with a fixed source chapter
int VN_elemdictRemoveRelationId(VN_ElemDict *dict, VN_RelDict *rd, int source, int id);

// Removes relations that start at the element; serial below 0: any
int VN_elemdictRemoveSerialRelId(VN_ElemDict *dict, VN_RelDict *rd, int chapter, int index, int id,
                                 int serial);

// Removes relations that end at the element
int VN_elemdictRemoveBackwardRelId(VN_ElemDict *dict, int chapter, int index, int id, int serial);

// Removes all relations of one direction. Mind that the last parameter is 1 for backward, unlike `fwd`
int VN_relRemoveRelations(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int backward);

// Deletes an element with its relations. Always returns 1. keepIfShared: an element that is also used by others than
// the parent only loses its relations with the parent; membership in a named selection doesn't count as use. freeSlot:
// also frees the slot. parentChapter -1: any
int VN_elemdictSetDeleteElem(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index, int parent = -1,
                             int keepIfShared = 0, int freeSlot = 1, int parentChapter = -1);

// Frees all live elements of a hierarchy; root -1: of the whole chapter
void VN_elemdictDeleteChapterElems(VN_ElemDict *dict, int chapter, int root);

// The id of the relation for position constraints; -1: objects of this type, such as sun lights, can't have one
int VN_relGetConsRelFromGrafType(VN_GrafType type);

// The kind of dynamic constraint for VN_REL_DEFAULT_GRAVITY to VN_REL_DYNAMIC_OBSTACLE, else -1
int vn_relGetDynConsType(int id);

// Adds relations for an update sort (add 1), and removes them afterwards (add 0): some objects depend on
// others without a relation, such as a model on the chain that is its ancestor, or an envelope on its
// skeleton. The dictionary must be the current one, and must not change between both calls
void VN_dbCheckExtraUnToldRelation(VN_ElemDict *dict, int add);

// Whether the model itself, apart from its stored relations, can be the reason for such relations in its hierarchy
bool vn_modelOrdersTree(__VN_Model *model);

// Adds a relation for an update sort, unless the elements have one of this type
void vn_relAddForSort(VN_ElemDict *dict, int source, int dest, int id);
void vn_relRemoveForSort(__VN_Elem *elem); // the element's copies; call it for the elements at both ends

// Adds a VN_REL_CUSTOM_EFFECT to each input; icon: the model that stands for the effect; inputs may be null if count is
// 0
void VN_customSetRelations(__VN_Model *icon, const char *unused, int count, __VN_Model **inputs);
