// The table of f-curve types selects the types on which operations on whole elements work. It is set for a chapter or
// for an entry of the animation menus.

#include <map>
#include <set>
#include <vector>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/menu_curves.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"

void VN_fcvTableSet(int flag)
{
    for (int i = 0; i < VN_ATD.nbFcvs; ++i)
        VN_ATD.fcvIndex[i].flag = flag;
}

static constexpr VN_ChapKind appearanceKinds[] = {VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D};

std::vector<int> vn_curvesOfEntry(int menu, int entry)
{
    std::vector<int> types;
    for (const VN_MenuCurves &row : vn_menuCurves)
        for (int type = row.first; row.menu == menu && row.entry == entry && type <= row.last; ++type)
            types.push_back(type);
    for (const VN_ChapKind appearance : appearanceKinds)
        if (entry == 0 && !types.empty() && VN_fcvGetChapidFromType(types[0]) == VN_cid.id[appearance])
            return vn_curveTypesOf(appearance);
    return types;
}

void vn_setFcvTableFromMenu(int command, int choice)
{
    for (const int type : vn_curvesOfEntry(command, choice))
        VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);
}

// For each chapter the types that menus contain and, for materials and textures, all that can be animated
static std::map<int, std::set<int>> curvesByChapter()
{
    std::map<int, std::set<int>> result;
    for (const VN_MenuCurves &row : vn_menuCurves)
        for (int type = row.first; type <= row.last; ++type)
            result[VN_fcvGetChapidFromType(type)].insert(type);
    for (const VN_ChapKind appearance : appearanceKinds)
        for (const int type : vn_curveTypesOf(appearance))
            result[VN_cid.id[appearance]].insert(type);

    std::set<int> &ofModels = result[chapters::models]; // includes all parts of a model
    for (const VN_ChapKind kind : {VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES, VN_CHAP_MATERIALS,
                                   VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D})
        ofModels.merge(std::set(result[VN_cid.id[kind]]));
    return result;
}

void VN_setFcvTableEntriesFromChap(int chapter)
{
    if (!VN_ATD.nbFcvs)
        return;
    static const std::map<int, std::set<int>> curves = curvesByChapter(); // computed once, for many calls
    VN_fcvTableSet(VN_NO_TYPES);
    if (const auto entry = curves.find(chapter); entry != curves.end())
        for (const int type : entry->second)
            VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);
}
