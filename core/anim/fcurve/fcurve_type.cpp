/*
 * Translates between f-curve types, their names, groups, chapters and relation ids, mostly by
 * passing the question to the shared attribute dictionary VN_ATD, so the answers depend on what
 * that holds at the time of the call.
 */
#include "core/anim/fcurve.h"

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/relation_types.h"

int VN_fcvGetTypeFromName(const char *name)
{
    return VN_attdictGetFcurveFromName(&VN_ATD, name);
}

const char *VN_fcvGetNameFromType(int type)
{
    return VN_attdictGetNameFromFcurve(&VN_ATD, type);
}

const char *VN_fcvGetName(const void *fcv)
{
    // Reads the type from the first four bytes, so the pointer must not be null and must point to
    // data that begins with a 32-bit type.
    return VN_fcvGetNameFromType(*static_cast<const int32_t *>(fcv));
}

int VN_fcvGetRelGrpFromType(int type)
{
    return VN_attdictGetGroupFromFcurve(&VN_ATD, type);
}

int VN_fcvGetChapidFromType(int type)
{
    return VN_attdictGetChapidFromFcurve(&VN_ATD, type);
}

void VN_fcvGetRelInfo(int type, int *relid, int *rule, int *component)
{
    // Only fills the dictionary's parameter list; callers get the group from
    // VN_fcvGetRelGrpFromType.
    int group;
    VN_attdictGetInfoFromFcurve(&VN_ATD, type, relid, &group, rule, component);
}

int VN_relGetFcvType(int relid)
{
    return VN_attdictGetFcurveFromAttId(&VN_ATD, relid);
}

int VN_fcvCheckTypeRange(const fcurve *fcv, int first, int last)
{
    // Both ends belong to the range.
    return fcv->type >= first && fcv->type <= last;
}

int VN_relGetAnimFRelFromChapter(int chapter)
{
    // in the order of the relation ids
    static const VN_ChapKind owners[] = {VN_CHAP_MODELS,     VN_CHAP_WAVES,   VN_CHAP_CLUSTERS,
                                         VN_CHAP_MATERIALS,  VN_CHAP_SCENES,  VN_CHAP_TEXTURES2D,
                                         VN_CHAP_TEXTURES3D, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS,
                                         VN_CHAP_LATTICES,   VN_CHAP_SHAPES};

    // Counts up in step with the owners, so the ids must be consecutive: clusters, at index 2,
    // give VN_REL_MOD_ANIMATION + 2. A chapter that isn't listed gives -1.
    int relid = VN_REL_MOD_ANIMATION;
    for (VN_ChapKind owner : owners) {
        if (VN_cid.id[owner] == chapter)
            return relid;
        ++relid;
    }
    return -1;
}
