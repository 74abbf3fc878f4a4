#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <stdio.h>
#include <stdlib.h>
#include <vector>

#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/deform/envelope/skeleton.h"
#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/model/bare_model.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/instance.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"
#include "core/system/vector_operators.h"
#include "draw/geometry.h"
#include "draw/icons.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// Draws models as lines, and finds the positions at which models and the parts of instances are drawn.

// ---- Places ----

// Where an instance shows a part of its master: as if the part were a child of the given father. Scalings are inherited
// axis by axis without shearing, so no single matrix takes the whole master to the instance.
static __VN_Model placeBelow(__VN_Model &father, const __VN_Model *son)
{
    __VN_Model placed = vn_bareModel(*son);
    VN_modelUpdateSonState(&father, &placed, VN_MODEL_ALONE);
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL) // this method does shear
        VN_matrixMultiply(son->lmat, father.gmat, placed.gmat);
    return placed;
}

// Deformed geometry is drawn with the matrix of its deformer.
static bool standsWithDeformer(const __VN_Model *model)
{
    return model->latdep && model->type != VN_MODELTYPE_NULL && model->type != VN_MODELTYPE_JOINT;
}

static void drawAt(const float matrix[4][4], __VN_Model *model, const std::function<void(__VN_Model *)> &draw)
{
    gl::pushmatrix();
    gl::multmatrix(matrix);
    draw(model);
    gl::popmatrix();
}

namespace
{
// Gives the master the materials and the texture that its instance shows, as in renders, until the end of the block
class ShowInstanceLook
{
  public:
    ShowInstanceLook(__VN_Model *master, const __VN_Model *instance)
        : master(master), materials(master->mtrl), nbMaterials(master->nbMtrl), current(master->curMtrl),
          texture(master->txt)
    {
        if (instance->nbMtrl > 0 && instance->mtrl) {
            master->mtrl = instance->mtrl;
            master->nbMtrl = instance->nbMtrl;
            master->curMtrl = instance->curMtrl;
        }
        if (instance->txt)
            master->txt = instance->txt;
        if (instance->father)
            inherit(instance->father);
    }
    ~ShowInstanceLook()
    {
        master->mtrl = materials;
        master->nbMtrl = nbMaterials;
        master->curMtrl = current;
        master->txt = texture;
    }
    ShowInstanceLook(const ShowInstanceLook &) = delete;

  private:
    // Only if neither the instance nor its master has a material
    void inherit(__VN_Model *father)
    {
        __VN_Material **ownMaterials;
        __VN_LclMap *own, *inherited;
        int count;
        VN_findMatInfo(master, &ownMaterials, &count, &own);
        if (ownMaterials[0] != &VN_defaultMaterial)
            return;
        VN_findMatInfo(father, &master->mtrl, &count, &inherited);
        master->nbMtrl = count;
        master->txt = own ? own : inherited;
    }

    __VN_Model *const master;
    __VN_Material **const materials;
    const int nbMaterials, current;
    __VN_LclMap *const texture;
};
} // namespace

namespace
{
// The masters that are being drawn, from the innermost instance outwards. A scene may contain an instance inside its own
// master, which would otherwise be drawn without end.
struct DrawnMaster {
    const __VN_Model *master;
    const DrawnMaster *outer;
};
} // namespace

static void drawMaster(const __VN_Model *instance, __VN_Model *master, __VN_Model &placed,
                       const std::function<void(__VN_Model *)> &draw, const DrawnMaster *outer);

// Draws a part and all its descendants. deformer: the position of the model that deforms the part's geometry, or the
// part's own position if it isn't deformed
static void drawPart(__VN_Model *part, __VN_Model &placed, const __VN_Model &deformer, vn_InstanceSight sight,
                     const std::function<void(__VN_Model *)> &draw, const DrawnMaster *outer)
{
    if (sight.shows(part, vn_isDisplayed(part))) {
        __VN_Model *master = part->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(part) : nullptr;
        if (master)
            drawMaster(part, master, placed, draw, outer);
        else
            drawAt((standsWithDeformer(part) ? deformer : placed).gmat, part, draw);
    }
    for (__VN_Model *son = part->son; son; son = son->brother) {
        __VN_Model below = placeBelow(placed, son);
        drawPart(son, below, son->latdep == son ? below : deformer, sight, draw, outer);
    }
}

static void drawMaster(const __VN_Model *instance, __VN_Model *master, __VN_Model &placed,
                       const std::function<void(__VN_Model *)> &draw, const DrawnMaster *outer)
{
    for (const DrawnMaster *each = outer; each; each = each->outer)
        if (each->master == master)
            return;

    const DrawnMaster drawn = {master, outer};
    const ShowInstanceLook look(master, instance);
    drawPart(master, placed, placed, {/*isShown=*/true, vn_isDisplayed(master) ? nullptr : master}, draw,
             &drawn);
}

void vn_drawInPlace(__VN_Model *model, const std::function<void(__VN_Model *)> &draw)
{
    if (model->role == VN_ALGO_INSTANCE)
        if (__VN_Model *master = VN_modelMasterFromInstance(model)) {
            __VN_Model placed = vn_bareModel(*model);
            return drawMaster(model, master, placed, draw, /*outer=*/nullptr);
        }
    drawAt((standsWithDeformer(model) ? model->latdep : model)->gmat, model, draw);
}

// ---- Lines ----

void vn_drawUnitCross()
{
    for (const VN_Vector &tip : {VN_Vector{1, 0, 0}, VN_Vector{0, 1, 0}, VN_Vector{0, 0, 1}}) {
        const VN_Vector other = {-tip.x, -tip.y, -tip.z};
        gl::bgnline();
        gl::v3f(&other.x);
        gl::v3f(&tip.x);
        gl::endline();
    }
}

// The length of the bone that begins at the root of a chain, or ends at its effector
static float boneAt(const __VN_Model &model)
{
    const __VN_Model *joint = vn_modelIsChainRoot(&model)  ? model.son
                              : vn_modelIsEffector(&model) ? model.father
                                                           : nullptr;
    return joint ? vn_boneLength(joint) : INFINITY;
}

// Users scale nulls, so a cross is only made smaller where it would fill a view of something small, or hide a bone.
static void drawNullCross(const __VN_Model &model)
{
    const auto axis = [&model](int i) {
        return VN_Vector{model.gmat[i][0], model.gmat[i][1], model.gmat[i][2]};
    };
    const float room = vn_symbolRoom(axis(3), boneAt(model)),
                reach = std::max({length(axis(0)), length(axis(1)), length(axis(2))});
    gl::pushmatrix();
    if (room < 1 && reach > room)
        gl::scale(room / reach, room / reach, room / reach);
    vn_drawUnitCross();
    gl::popmatrix();
}

static void drawNull(__VN_Model *model)
{
    const __VN_Model *bone = vn_isControlVolume(model) ? model->father : nullptr;
    if (bone && bone->envInfo && vn_isEnvelopeSkeleton(bone))
        VN_envJntAssBoundDraw(model);
    else
        drawNullCross(*model);
}

static bool isInSight(VN_Mesh *mesh)
{
    const std::span<const gl::Reach> parts = vn_meshLineReaches(mesh);
    if (parts.empty())
        return mesh->nbVertices <= 0 ||
               gl::inview(&mesh->vertices->position.x, size_t(mesh->nbVertices), sizeof(VN_Vertex));
    std::vector<std::array<float, 3>> corners;
    for (const auto &[min, max, first, end] : parts)
        for (int i = 0; i < 8 && first < end; ++i)
            corners.push_back({(i & 1 ? max : min)[0], (i & 2 ? max : min)[1], (i & 4 ? max : min)[2]});
    return corners.empty() || gl::inview(corners[0].data(), corners.size(), sizeof corners[0]);
}

// In a large scene most models may lie outside the view, and testing a mesh's vertices costs far less than drawing its
// edges.
static bool isInSight(const __VN_Model *model)
{
    static const char *const wish = getenv("DEBUG_CULLING");
    static const bool isReported = wish && *wish == 'Y';

    const bool isSeen = isInSight(static_cast<VN_Mesh *>(model->definition));
    if (isReported)
        fprintf(stderr, "Frame %d, model %s, visibility = %s\n", VN_frameCurrent, model->name,
                isSeen ? "IN SIGHT" : "NOT IN SIGHT");
    return isSeen;
}

void vn_modelDrawLines(__VN_Model *model, bool surfaces)
{
    if (!vn_modelShowsLines(model))
        return;
    if (model->type == VN_MODELTYPE_NULL)
        return drawNull(model);
    if (model->type == VN_MODELTYPE_JOINT) {
        VN_skeJointDraw(model, /*drawCentre=*/0);
        if (model->bboxDisp && model->role == VN_ALGO_DYN_CHAIN)
            VN_drawBox(&model->bmin, &model->bmax);
        return;
    }
    if (!model->definition || (!surfaces && vn_modelHasSurface(model)))
        return;
    if (model->bboxDisp)
        return VN_drawBox(&model->bmin, &model->bmax);

    void *shape = model->definition;
    switch (model->type) {
    case VN_MODELTYPE_PATCH: {
        auto *patch = static_cast<VN_Patch *>(shape);
        return (VN_shwSrf && !(patch->surfFlags & VN_SURFACE_NOT_COMPUTED) ? VN_patchDraw
                                                                           : VN_patchDrawControlMesh)(patch);
    }
    case VN_MODELTYPE_FACE:
        return VN_faceDraw(static_cast<VN_Face *>(shape));
    case VN_MODELTYPE_MESH:
        return isInSight(model) ? VN_meshDraw(static_cast<VN_Mesh *>(shape)) : void();
    case VN_MODELTYPE_SPLINE:
        return VN_splineDraw(static_cast<VN_Spline *>(shape));
    case VN_MODELTYPE_META_SYSTEM:
        return VN_metaballDrawContour(static_cast<VN_MetaSystem *>(shape));
    case VN_MODELTYPE_METABALL:
        return VN_metaballDraw(static_cast<VN_Metaball *>(shape));
    case VN_MODELTYPE_NURBS_CURVE:
        return VN_nurbsCrvDraw(static_cast<__VN_NurbsCrv *>(shape));
    case VN_MODELTYPE_NURBS_SURFACE: {
        auto *surface = static_cast<VN_NurbsSrf *>(shape);
        if (VN_shwSrf && !(surface->flags & VN_NURBS_SHOWS_NET))
            return VN_nurbsSrfDraw(surface, /*unused=*/0);
        return VN_nurbsSrfDrawControlMesh(surface);
    }
    default:
        return;
    }
}
