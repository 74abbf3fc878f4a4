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

// one direction of an element, inside __VN_Elem
struct VN_Relations {
    int32_t nbGroups;   // 6, or 0 without groups
    VN_RelList *groups; // indexed by VN_RelGroup
};

// a relation group
struct VN_RelList {
    VN_ARelation **rels; // one block each, in order of rank
    int32_t nbRels;
    int32_t capacity;
    // 0 or 1 + the relation last found; the sort keeps the first relation without a node in it, so
    // walks and sorts don't mix
    int32_t cursor;
    int16_t visit;   // 0 no, 1 in progress, 2 done
    int16_t enabled; // = 1; 0 = not sorted
};

// a copy lies at each end
struct VN_ARelation {
    void *data;      // source end only, record by id below; owned, freed by VN_elemdictDisposeRelationData
    int32_t id;      // VN_RelationType
    int32_t elem;    // index of the other end
    int32_t fcvElem; // = -1; ANIMATION element with the on/off curve (VN_FCV_ACTIVATION_CURVE)
    int32_t serial;  // = -1; ties the relations of one constraint, expression or effect
    int16_t chapter; // of the other end
    int16_t group;   // group of the copy at the other end
    int16_t active;  // 1 = acts; with fcvElem set the curve decides over time
    int16_t current; // 1 on the one found last

    // Scenes hold them by the million: new and delete take them from a store of their own.
    static void *operator new(size_t size);
    static void operator delete(void *rel);
};

// for (VN_ARelation &relation : vn_relations(elem->forward)): group by group, in their order. Nobody may add or remove any
// meanwhile
class vn_RelationRange
{
  public:
    struct End {
    };
    vn_RelationRange(const VN_RelList *first, const VN_RelList *last) : group(first), last(last) { settle(); }

    vn_RelationRange begin() const { return *this; }
    End end() const { return {}; }
    bool operator!=(End) const { return group != last; }
    VN_ARelation &operator*() const { return *group->rels[place]; }
    void operator++()
    {
        ++place;
        settle();
    }

  private:
    void settle()
    {
        for (; group != last && place >= group->nbRels; ++group)
            place = 0;
    }

    const VN_RelList *group, *const last;
    int32_t place = 0;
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

void vn_relAllocate(VN_Relations *side); // six empty groups
void vn_relDispose(VN_Relations *side);  // frees them with their relations; the copies at the other ends stay

// Adding answers 1 when both elements are live, also when the fan-out or an equal relation refused
// the new one; `data` is taken over then, and freed when it was refused. Rules count from 1.
int VN_elemdictAddRelation(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule,
                           int position);

// chapters from the rule
int VN_elemdictAddCompleteRelation(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule,
                                   int position, void *data, int active);

// for open chapters
int VN_elemdictAddUnCompleteRelation(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap, int source,
                                     int dest, int id, int rule, int position, void *data, int active);
int VN_elemdictAddSerialRelation(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap, int srcGrp,
                                 int dstGrp, int source, int dest, int id, int serial, int rule, int position,
                                 void *data, int active, int checkFanout);
int VN_elemdictGetRelSerialNumber(); // a NEW number at each call

// the data of a relation that could not be made: after an addition that answered 0, for example. null is fine
void vn_relFreeData(int id, int dstChapter, int dest, void *data);

// after VN_elemdictCopyElements
void VN_elemdictCopyRenderRelations(VN_ElemDict *source, VN_ElemDict *dict, VN_RelDict *rd);

// the element, not the relation, which becomes the current one
__VN_Elem *VN_elemdictFindRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                      int chapter, int *outChapter, int *outIndex);

// null at the end, then starts again
__VN_Elem *VN_elemdictFindNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                          int chapter, int *outChapter, int *outIndex);

// two groups
__VN_Elem *VN_elemdictFindRelatedElem2(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int otherGroup,
                                       int id, int chapter, int *outChapter, int *outIndex);

// gives the ID
__VN_Elem *VN_elemdictFindRangeRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int minId,
                                           int maxId, int chapter, int *outId, int *outIndex);
__VN_Elem *VN_elemdictFindRangeNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                               int minId, int maxId, int chapter, int *outId, int *outIndex);

// two groups
__VN_Elem *VN_elemdictFindRangeNextRelatedElem2(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                                int otherGroup, int minId, int maxId, int chapter, int *outId,
                                                int *outIndex);

// serial below 0: any
__VN_Elem *VN_elemdictFindRelatedElemSerial(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                            int chapter, int *outChapter, int *outIndex, int serial);
__VN_Elem *VN_elemdictFindNextRelatedElemSerial(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                                int id, int chapter, int *outChapter, int *outIndex,
                                                int serial);

// the related element's OBJECT
void *VN_elemdictGetFirstRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                     int chapter, __VN_Elem **related, int *cursor);

// with a cursor walks may nest
void *VN_elemdictGetNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                    int chapter, __VN_Elem **related, int *cursor);

// object; n from 0
void *VN_elemdictGetNthRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int n, int fwd, int group, int id,
                                   int chapter, __VN_Elem **related);

// of the last find; the first one when none is current
VN_ARelation *VN_elemdictGetCurRelation(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group);
int VN_elemdictGetCurRelationIndex(__VN_Elem *elem, int fwd, int group); // cursor, 0 none; -1 no groups

// puts a saved cursor back
void VN_elemdictSetCurRelationIndex(__VN_Elem *elem, int fwd, int group, int value);

// 1 marked relation found; gives its GROUP
int VN_elemdictSetCurrRelPointer(VN_ElemDict *dict, __VN_Elem *elem, int id, int *group);
void VN_elemdictResetCurrFlag(__VN_Elem *elem, int id); // source side

// next serial run; group in and out; fifth is a chapter, no serial
VN_ARelation *VN_elemdictFindSerialRelation(VN_ElemDict *dict, __VN_Elem *elem, int id, int *group,
                                            int chapter, int forward, int restart);

// makes it current; null none
VN_ARelation *VN_elemdictSetRelToSerialid(VN_ElemDict *dict, __VN_Elem *elem, int id, int serial, int fwd);

// n-th of a run, from 0, source side
VN_ARelation *VN_elemdictGetRelation(VN_ElemDict *dict, __VN_Elem *elem, int id, int chapter, int n);

// serial below 0: any
VN_ARelation *VN_elemdictGetRelationFromIds(VN_ElemDict *dict, __VN_Elem *elem, int id, int chapter,
                                            int index, int serial);

// the source's copy; chapter of the element itself
VN_ARelation *VN_elemdictFindSourceRelation(VN_ElemDict *dict, __VN_Elem *elem, int chapter);

// All elements that relations of a type join to this one, in stored order, free slots left out. Makes no
// relation current, and what becomes of the relations afterwards doesn't matter to the caller's loop
std::vector<__VN_Elem *> vn_relatedElems(VN_ElemDict *dict, const __VN_Elem *elem, int fwd, int group, int id,
                                         int chapter);

// 1 in any group
int VN_elemdictRelationCheck(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int id, int chapter);
int VN_elemdictRelationsCount(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int otherGroup, int id,
                              int chapter);
int VN_elemdictRangeRelationsCount(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int minId,
                                   int maxId, int chapter);

// serial runs; place of rel from 1, 0 not met
int VN_elemdictSerialRelCount(VN_ElemDict *dict, __VN_Elem *elem, int id, VN_ARelation *rel, int *place);
int VN_elemdictIsElemUsed(__VN_Elem *elem, int ignoreHierarchy); // 1 when another element relates to it

// data of a VN_REL_CUSTOM_EFFECT, also from the copy that holds none; in the current dictionary
void *VN_elemdictCusGetRelData(VN_ARelation *rel);
void *vn_relCustomData(VN_ElemDict *dict, VN_ARelation *rel); // the same in a given dictionary
int vn_relCheck(const VN_Relations *side, int group, int id); // first relation of the id, or -1
int vn_relCount(const VN_Relations *side);                    // in all groups
void vn_relGroupDump(const VN_Relations *side, int group);    // standard error

// 1 when it is the source of one in the group
int VN_edCheckGroupRelations(__VN_Elem *elem, int unused, int group);

// at both ends
int VN_elemdictRemoveRelationPair(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule,
                                  int unused);

// serial below 0: any
int VN_elemdictRemoveUncompleteRelPair(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap,
                                       int source, int dest, int id, int rule, int unused, int serial);

// chapter from rule 1: only types with a fixed source
int VN_elemdictRemoveRelationId(VN_ElemDict *dict, VN_RelDict *rd, int source, int id);

// those it holds as source, with their copies; serial below 0: any
int VN_elemdictRemoveSerialRelId(VN_ElemDict *dict, VN_RelDict *rd, int chapter, int index, int id,
                                 int serial);

// those that end at it, with their copies
int VN_elemdictRemoveBackwardRelId(VN_ElemDict *dict, int chapter, int index, int id, int serial);

// a whole side; mind: backward 1, not `fwd`
int VN_relRemoveRelations(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int backward);

// usually -1, 0, 1; cuts relations; always 1. keepIfShared: what others than the parent use stays, and only leaves the
// parent; membership of a named selection is no use. parentChapter -1: any
int VN_elemdictSetDeleteElem(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index, int parent,
                             int keepIfShared, int freeSlot, int parentChapter = -1);

// frees the live elements of a hierarchy, root -1: of the chapter
void VN_elemdictDeleteChapterElems(VN_ElemDict *dict, int chapter, int root);

// relation id of its position constraint, -1 not constrainable (sun lights too)
int VN_relGetConsRelFromGrafType(VN_GrafType type);

// dynamic constraint kind of VN_REL_DEFAULT_GRAVITY to VN_REL_DYNAMIC_OBSTACLE, else -1
int vn_relGetDynConsType(int id);

// Some objects depend on others though no relation tells it: a model on the chain that it hangs on, an envelope on
// its skeleton. Such relations are in the dictionary for the time of one update sort: 1 adds them, 0 takes them out.
// The dictionary must be the current one, and its relations the same at both calls
void VN_dbCheckExtraUnToldRelation(VN_ElemDict *dict, int add);

// one of them: what hangs on a joint waits for the effector of the joint's chain
void vn_edEffectorRelation(__VN_Model *model, __VN_Model *joint, int add);

// VN_REL_CUSTOM_EFFECT to each input; inputs null with count 0
void VN_customSetRelations(__VN_Model *icon, const char *unused, int count, __VN_Model **inputs);
