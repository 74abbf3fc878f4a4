// F-curves have no number of their own in scene files. For a named selection that contains a curve, the file stores a
// relation to the curve's animation file, with a block that tells what the curve animates. After a load the curve is
// found by this block.

#include <string.h>

#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/model/named_selection.h"
#include "core/system/tokens.h"

// Finds the place of `curve` among the element's curves of the same type or, if `curve` is null, the curve at that
// place
static fcurve *findCurve(__VN_Elem *animated, int type, const fcurve *curve, int *rank)
{
    // `number` counts only curves of the wanted type. If an element has curves A, X, B and X is of
    // another type, B has place 1, and asking for place 1 gives B again.
    int relid = -1, rule, serial, number = 0;
    VN_fcvGetRelInfo(type, &relid, &rule, &serial);
    const int group = VN_fcvGetRelGrpFromType(type);
    // VN_edFindNextFcv is given no position, so it continues the search begun by VN_edFindFcv.
    // Don't start another search inside this loop.
    for (fcurve *each = animated ? VN_edFindFcv(animated, group, relid) : nullptr; each;
         each = VN_edFindNextFcv(animated, group, relid)) {
        // The search goes by group and relation, which may also yield curves of other types.
        if (each->type != type)
            continue;
        // One test serves both directions: writing looks for a known curve and learns its place,
        // loading knows the place and looks for the curve.
        if (curve ? each == curve : number == *rank) {
            *rank = number;
            return each;
        }
        ++number;
    }
    *rank = 0;
    return nullptr;
}

// ---- Scene files

void VN_nselWriteSpecialRelationData(FILE *file, VN_ElemDict *dict, VN_ARelation *rel)
{
    const __VN_Elem *holder = vn_elementAt(dict, *rel);
    // Such a block is written out again as it was read, so the reference survives loading and
    // saving as long as the animated element lives.
    const auto *unread = static_cast<const VN_NSelFcvData *>(rel->data); // the curve couldn't be read
    if (const __VN_Elem *animated =
            unread ? vn_elemdictLiveElem(dict, unread->chapter, unread->element) : nullptr)
        fprintf(file, "RELDATA %s %d %d %d EndOfRELDATA ", VN_elemdictGetChapName(dict, unread->chapter),
                animated->dscId, unread->fcvType, unread->occurrence);
    const fcurve *curve = holder && holder->hierLevel > 0 ? vn_curveOf(holder) : nullptr;
    if (!curve)
        return;

    // The users of the curve are the sources of its backward relations. Membership in a named
    // selection must be skipped, or the selection itself would pass for the animated element. The
    // first suitable user is written, and the others are ignored.
    for (const VN_ARelation &use : vn_relations(holder->backward)) {
        __VN_Elem *animated = vn_elementAt(dict, use);
        if (!animated || use.id < 0 || use.id >= VN_REL_MOD_ANIMATION || use.id == VN_REL_SELECTION_MEMBER)
            continue;
        int rank;
        findCurve(animated, curve->type, curve, &rank);
        // Stores the element's `dscId` rather than its index in the dictionary; the reader turns
        // it back into an index.
        fprintf(file, "RELDATA %s %d %d %d EndOfRELDATA ", VN_elemdictGetChapName(dict, use.chapter),
                animated->dscId, curve->type, rank);
        return;
    }
}

// Expects that the word RELDATA has been read already, and takes the values in the order in which
// they are written.
void VN_nselReadSpecialRelationData(FILE *file, VN_ElemDict *dict, int, VN_NSelFcvData *data)
{
    constexpr const char *end = "EndOfRELDATA";
    int32_t ignored;
    int32_t *const values[] = {data ? &data->chapter : &ignored, data ? &data->element : &ignored,
                               data ? &data->fcvType : &ignored, data ? &data->occurrence : &ignored};
    // A block that ends early leaves the remaining values at -1.
    for (int32_t *value : values)
        *value = -1;
    // The order matters beyond the file format: the element can only be looked up once its chapter
    // is known.
    for (int32_t *value : values) {
        // Here the end mark has already been consumed, so the search for it below must not run.
        if (!VN_fileTokenRead(file) || strcmp(VN_dbInToken, end) == 0)
            return;
        if (value == &ignored)
            continue;
        if (value == &data->chapter)
            *value = VN_elemdictFindListByName(dict, VN_dbInToken);
        else if (value == &data->element)
            VN_dbGetElemFromDscTokenId(dict, data->chapter, /*scene=*/0, VN_dbInToken, value);
        else
            *value = atoi(VN_dbInToken);
    }
    VN_fileTokenReach(file, end, ';');
}

// ---- After a load

static void findCurves(VN_ElemDict *dict, const __VN_Elem *elem)
{
    // Works in two steps, because relations can't be removed while the list is being walked. The
    // blocks are copied, as they belong to the relations that are about to go.
    std::vector<VN_NSelFcvData> wanted;
    std::vector<int> files;
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        const __VN_Elem *file = rel.id == VN_REL_SELECTION_MEMBER && rel.chapter == chapters::animation
                                    ? VN_elemdictGetElem(dict, chapters::animation, rel.elem)
                                    : nullptr;
        // Relations that lead to a curve are already complete. One whose animation element is
        // absent keeps its block, which VN_nselWriteSpecialRelationData can write out again.
        if (!file || file->hierLevel > 0)
            continue;
        files.push_back(rel.elem);
        if (rel.data)
            wanted.push_back(*static_cast<const VN_NSelFcvData *>(rel.data));
    }

    // The same file occurs several times here if several of its curves belong to the selection.
    for (const int file : files)
        VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, chapters::selections, chapters::animation,
                                           elem->index, file, VN_REL_SELECTION_MEMBER, /*rule=*/1,
                                           /*unused=*/0, /*serial=*/-1);
    // Replaces each reference to a file by a relation to the curve itself. An occurrence of 1
    // picks the element's second curve of that type; if there is none, the reference is dropped.
    for (VN_NSelFcvData &each : wanted) {
        __VN_Elem *animated = vn_elemdictLiveElem(dict, each.chapter, each.element);
        fcurve *curve = findCurve(animated, each.fcvType, /*curve=*/nullptr, &each.occurrence);
        if (const __VN_Elem *held = curve ? vn_elementOf(curve) : nullptr)
            VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapters::selections, chapters::animation,
                                             elem->index, held->index, VN_REL_SELECTION_MEMBER);
    }
}

int VN_nselectionUpdate(VN_ElemDict *dict)
{
    if (!dict)
        return 0;

    const VN_ElemList &list = dict->chapters[chapters::selections];
    for (__VN_Elem *elem : vn_liveElements(list)) {
        VN_NamedSelection *selection = vn_selectionOf(elem);
        // Selections that were in the scene before this load already refer to their curves.
        if (elem->isNew != VN_ELEM_LOADING || !selection)
            continue;
        // A user tag is recognized by the relations of its members; without such a relation the
        // type stays as it is.
        if (VN_elemdictRelationCheck(dict, elem, VN_FORWARD, VN_REL_USER_TAG_MEMBER, /*chapter=*/-1))
            selection->type = VN_NSEL_USERTAG;
        findCurves(dict, elem);
    }
    return 1;
}
