#include "core/model/bare_model.h"

#include "core/model/model.h"
#include "core/model/model_types.h"

__VN_Model vn_bareModel(const __VN_Model &model)
{
    __VN_Model bare = model;
    if (bare.type != VN_MODELTYPE_JOINT)
        bare.type = VN_MODELTYPE_NULL;
    bare.elem = -1;
    bare.nbdef = bare.nbMtrl = bare.nbNodeLat = bare.nbBranchLat = bare.nbCus = 0;
    bare.nbRenVrt = bare.nbRenTri = 0;
    bare.son = bare.brother = bare.lastSon = nullptr;
    bare.data = nullptr;
    bare.definition = bare.orgdef = nullptr;
    bare.nodeLat = bare.branchLat = nullptr;
    bare.nodeSplFit = bare.branchSplFit = nullptr;
    bare.nodePtchFit = bare.branchPtchFit = nullptr;
    bare.waves = nullptr;
    bare.klusters = nullptr;
    bare.txt = nullptr;
    bare.renVrt = nullptr;
    bare.renTri = nullptr;
    bare.tcoord = nullptr;
    bare.tmesh = nullptr;
    bare.latdep = nullptr;
    return bare;
}
