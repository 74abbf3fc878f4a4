// Finds the attribute that a type of f-curve animates.

#include "core/database/attdict.h"

#include <algorithm>
#include <stdlib.h>
#include <string.h>

#include "core/anim/fcurve_types.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/reldict.h"

// The sum is also stored in nbFcvs, which the searches below take as the length of fcvIndex, so
// rebuild the index after attributes have changed.
int VN_attdictCountAnimatedParams(VN_AttributeDict *atd)
{
    atd->nbFcvs = 0;
    for (int i = 0; i < atd->nbAttribs; ++i)
        atd->nbFcvs += atd->attribs[i].nbFcvs;

    return atd->nbFcvs;
}

// Rebuilds the index that lookups by curve type need. The entries are new, so their flags are 0
// again and positions found earlier no longer hold. Without groups the old index stays.
void VN_attdictSortAttribFromFcurveIds(VN_AttributeDict *atd)
{
    if (!atd || atd->nbGroups == 0)
        return;

    free(atd->fcvIndex);
    // Counting sets nbFcvs to the new length. Attributes with 3 and 1 curves give 4 entries, with
    // attribute and position 0/0, 0/1, 0/2 and 1/0 before sorting.
    atd->fcvIndex = newArray<VN_FcvIndexEntry>(VN_attdictCountAnimatedParams(atd));
    VN_FcvIndexEntry *entry = atd->fcvIndex;
    for (int i = 0; i < atd->nbAttribs; ++i)
        for (int position = 0; position < atd->attribs[i].nbFcvs; ++position)
            *entry++ = {i, position, /*flag=*/0, atd->attribs[i].fcvIds[position]};

    // If two attributes list the same curve type, the stable sort keeps the lower attribute index
    // first, and the binary search finds that one.
    std::stable_sort(atd->fcvIndex, entry,
                     [](const VN_FcvIndexEntry &a, const VN_FcvIndexEntry &b) { return a.id < b.id; });
    atd->changed = 0;
}

int VN_attdictFindFcurve(VN_AttributeDict *atd, int fcvType)
{
    if (!atd || !atd->fcvIndex)
        return -1;

    const VN_FcvIndexEntry *first = atd->fcvIndex, *end = first + atd->nbFcvs;
    const VN_FcvIndexEntry *match = std::lower_bound(
        first, end, fcvType, [](const VN_FcvIndexEntry &entry, int id) { return entry.id < id; });
    // With types 3, 7 and 9, looking for 8 gives the entry of 9, hence the comparison; looking for
    // 10 gives the end, which must not be read.
    return match != end && match->id == fcvType ? match - first : -1;
}

// null: custom curve or unknown type
static VN_FcvIndexEntry *entryOf(VN_AttributeDict *atd, int fcvType)
{
    const int index = fcvType == VN_FCV_CUSTOM_VALUE ? -1 : VN_attdictFindFcurve(atd, fcvType);
    return index < 0 ? nullptr : &atd->fcvIndex[index];
}

// The flag is kept in the index entry, so the next VN_attdictSortAttribFromFcurveIds clears it.
int VN_attdictSetFcurveFlag(VN_AttributeDict *atd, int fcvType, int flag)
{
    const int index = VN_attdictFindFcurve(atd, fcvType);
    if (index < 0)
        return 0;

    atd->fcvIndex[index].flag = flag;
    return 1;
}

int VN_attdictGetFcurveFlag(VN_AttributeDict *atd, int fcvType)
{
    const int index = VN_attdictFindFcurve(atd, fcvType);
    return index < 0 ? 0 : atd->fcvIndex[index].flag;
}

// The component counts from 0 here, but from 1 in VN_attdictGetInfoFromFcurve. If the result is 0,
// *index is unchanged.
int VN_attdictGetGrpIndexFromFcurve(VN_AttributeDict *atd, int fcvType, VN_AttGrpIndex *index)
{
    const VN_FcvIndexEntry *entry = entryOf(atd, fcvType);
    if (!entry)
        return 0;

    *index = atd->attribs[entry->attrib].index;
    index->component = entry->position;
    return 1;
}

int VN_attdictGetGroupCustomFcurve()
{
    return VN_RELGR_OTHER;
}

int VN_attdictGetGroupFromFcurve(VN_AttributeDict *atd, int fcvType)
{
    const VN_FcvIndexEntry *entry = entryOf(atd, fcvType);
    return entry ? atd->attribs[entry->attrib].relGroup : VN_RELGR_OTHER;
}

const char *VN_attdictGetNameFromFcurve(VN_AttributeDict *atd, int fcvType)
{
    const VN_FcvIndexEntry *entry = entryOf(atd, fcvType);
    return entry ? atd->attribs[entry->attrib].fcvNames[entry->position] : "notfound";
}

// 0 means that there is no index, -1 that the type isn't in it.
int VN_attdictGetChapidFromFcurve(VN_AttributeDict *atd, int fcvType)
{
    if (!atd || !atd->fcvIndex)
        return 0;
    const int index = VN_attdictFindFcurve(atd, fcvType);
    if (index < 0)
        return -1;

    const VN_Attribute &attrib = atd->attribs[atd->fcvIndex[index].attrib];
    // If the attribute doesn't belong to an element, its id is looked up as a relation type, and
    // the chapter is the source chapter of that type.
    return attrib.kind == VN_ATTRIB_OF_ELEMENT ? attrib.owner
                                               : VN_reldictGetRelChapGrp(&VN_RD, attrib.id, nullptr);
}

// The number of the rule that connects a curve of this type with its element, among the rules of the attribute's
// relation type. For paths it is the third rule, for quick stretch the second.
static int ruleOfCurve(int fcvType)
{
    // The comparison relies on the order of the enumeration: a constant inserted between the two
    // ends gets rule 3 as well.
    if ((fcvType >= VN_FCV_NODE_CURVE_FITTING_SCALING_X &&
         fcvType <= VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_Z) ||
        fcvType == VN_FCV_WAVE_PATH)
        return 3;
    for (int path : {VN_FCV_MODEL_PATH, VN_FCV_CAMERA_PATH, VN_FCV_INTEREST_PATH, VN_FCV_LIGHT_PATH,
                     VN_FCV_LIGHT_INTEREST_PATH})
        if (fcvType == path)
            return 3;
    return fcvType >= VN_FCV_QUICK_STRETCH_DEFORM1 && fcvType <= VN_FCV_QUICK_STRETCH_SENSITIVITY12 ? 2 : 1;
}

// The defaults are written first and stay for custom curves and unknown types. The component is 0
// if the attribute has a single curve; with three curves, positions 0 to 2 become 1 to 3.
void VN_attdictGetInfoFromFcurve(VN_AttributeDict *atd, int fcvType, int *relId, int *group, int *rule,
                                 int *component)
{
    *relId = 0;
    *group = VN_RELGR_OTHER;
    *rule = 1;
    *component = 1;

    if (const VN_FcvIndexEntry *entry = entryOf(atd, fcvType)) {
        const VN_Attribute &attrib = atd->attribs[entry->attrib];
        *relId = attrib.id;
        *group = attrib.relGroup;
        *rule = ruleOfCurve(fcvType);
        *component = attrib.nbFcvs == 1 ? 0 : entry->position + 1;
    }
}

int VN_attdictGetFcurveFromName(VN_AttributeDict *atd, const char *name)
{
    if (!name)
        return -1;

    // The index is sorted by type, not by name, so entries are compared in turn, and with equal
    // names the lowest type wins. Without an index the former names are still tried.
    for (int i = 0; atd && atd->fcvIndex && i < atd->nbFcvs; ++i) {
        const VN_FcvIndexEntry &entry = atd->fcvIndex[i];
        const char *known = atd->attribs[entry.attrib].fcvNames[entry.position];
        if (known && strcmp(known, name) == 0)
            return entry.id;
    }

    // Names that older files use.
    static const struct {
        const char *name;
        int type;
    } former[] = {{"hidden", VN_FCV_NODE_VISIBLE},
                  {"camhid", VN_FCV_CAMERA_VISIBLE},
                  {"lighid", VN_FCV_LIGHT_VISIBLE},
                  {"t2norm", VN_FCV_TEXTURE2D_ROUGHNESS}};
    for (const auto &[known, type] : former)
        if (strcmp(known, name) == 0)
            return type;

    return -1;
}

// null: no such attribute, or no f-curve can animate it
static const VN_Attribute *animatedById(const VN_AttributeDict *atd, int attribId)
{
    // The first attribute with the id decides: if it has no curves, the search ends there, and the
    // callers return -1 rather than 0.
    for (int i = 0; atd && i < atd->nbAttribs; ++i)
        if (atd->attribs[i].id == attribId)
            return atd->attribs[i].nbFcvs > 0 ? &atd->attribs[i] : nullptr;

    return nullptr;
}

int VN_attdictGetFcurveFromAttId(VN_AttributeDict *atd, int attribId)
{
    const VN_Attribute *attrib = animatedById(atd, attribId);
    return attrib ? attrib->fcvIds[0] : -1;
}

int VN_attdictGetNbFcurvesForAttId(VN_AttributeDict *atd, int attribId)
{
    const VN_Attribute *attrib = animatedById(atd, attribId);
    return attrib ? attrib->nbFcvs : -1;
}
