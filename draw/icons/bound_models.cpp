// Models that limit which points of an envelope a joint moves, and the limits of the bone's rigid part.

#include <algorithm>
#include <cmath>

#include "core/deform/envelope.h"
#include "core/deform/envelope/skeleton.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/transform.h"
#include "draw/geometry.h"
#include "draw/icons.h"
#include "platform/gl/gl.h"

static bool isMeshBox(VN_AlgoType kind)
{
    return kind >= VN_ALGO_MESHBOX_EXCLUDING && kind <= VN_ALGO_MESHBOX_FORCING;
}

static bool isEllipsoid(VN_AlgoType kind)
{
    return kind == VN_ALGO_ELLIPSOID_EXCLUDING || kind == VN_ALGO_ELLIPSOID_LIMITING ||
           kind == VN_ALGO_ELLIPSOID_FORCING;
}

// Adds a model as long as the bone, at the bone's middle
static void addBound(__VN_Model *bone, VN_AlgoType kind)
{
    const __VN_Model *end = vn_boneEnd(bone);
    const bool isJoint = end != bone;
    const float size = isJoint ? end->trans.x : 2.0f, half = size / 2;
    __VN_Model *bound = VN_modelAllocate("bound");
    if (!bound)
        return;

    bound->role = kind;
    bound->trans.x = isJoint ? half : 0;
    if (isMeshBox(kind))
        VN_modelAddDefinition(bound, VN_MODELTYPE_MESH,
                              VN_meshCube({half, half, half}, {-half, -half, -half}));
    else
        bound->scal = isEllipsoid(kind) ? VN_Vector{size, size, size} : VN_Vector{size, size / 4, size / 4};

    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *father = VN_findGlData(list, bone, VN_GRAF_MODEL);
    __VN_GrafNode *node =
        father ? VN_graflistAddData(list, bound, VN_GRAF_MODEL, VN_ADD_UNSELECTED) : nullptr;
    VN_modelCreateParentship(bone, bound);
    vn_modelUpdateBranch(bone, bound);
    if (node) {
        node->colour = father->colour;
        VN_graflistLinkModel(list, father, node, /*select=*/0);
    }
}

void VN_envJntAssBoundCreate(__VN_Model *joint, VN_AlgoType kind, int recursive)
{
    if (!joint || !joint->envInfo || !vn_isEnvelopeSkeleton(joint))
        return;

    // Joints below come first, since addBound adds to the model's sons.
    for (__VN_Model *son = recursive ? joint->son : nullptr; son; son = son->brother)
        VN_envJntAssBoundCreate(son, kind, /*recursive=*/1);
    if (!vn_modelIsChainRoot(joint))
        addBound(joint, kind);
}

// Views draw the lines of a mesh later, so these meshes are never freed.
static VN_Mesh *shapeOf(const __VN_Model *bound)
{
    static VN_Mesh *const box = VN_meshCube({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}),
                          *const ball = VN_meshSphere(0.5f, /*latitude=*/12, /*longitude=*/12),
                          *const cylinder = VN_meshCylinder(/*height=*/1, /*radius=*/0.5f, /*longitude=*/12,
                                                            /*base=*/1, /*latitude=*/1);
    switch (bound->role) {
    case VN_ALGO_OLD_BOX:
        return box;
    case VN_ALGO_OLD_SPHERE:
    case VN_ALGO_ELLIPSOID_EXCLUDING:
    case VN_ALGO_ELLIPSOID_LIMITING:
    case VN_ALGO_ELLIPSOID_FORCING:
        return ball;
    case VN_ALGO_OLD_CYLINDER:
    case VN_ALGO_CYLINDER_EXCLUDING:
    case VN_ALGO_CYLINDER_LIMITING:
    case VN_ALGO_CYLINDER_FORCING:
        return cylinder;
    default:
        return nullptr; // a mesh box is drawn like any model
    }
}

void VN_envJntAssBoundDraw(__VN_Model *bound)
{
    const __VN_Model *bone = bound ? bound->father : nullptr;
    VN_Mesh *shape = bone && bone->envInfo && vn_isEnvelopeSkeleton(bone) ? shapeOf(bound) : nullptr;
    if (!shape)
        return;

    gl::pushmatrix();
    const bool isBox = shape->nbVertices == 8;
    if (!isBox)
        gl::rot(90, 'z'); // from Y, the axis of the cylinder, to X, along which the bone lies
    VN_meshDraw(shape);
    gl::popmatrix();
}

// Draws a ring across the bone at both ends of its rigid part
void VN_envJntAreaLimDraw(__VN_Model *joint)
{
    const __VN_Model *end = joint ? vn_boneEnd(joint) : nullptr;
    if (end == joint || !joint->envInfo)
        return;

    const float length = end->trans.x * joint->gscl.x,
                radius = 0.4f * joint->gscl.y * std::min(std::abs(end->trans.x), 1.0f);
    const auto ring = [=](float position) {
        gl::pushmatrix();
        gl::translate(length * position, 0, 0);
        gl::rot(90, 'y');
        gl::circ(0, 0, radius);
        gl::popmatrix();
    };

    gl::pushmatrix();
    gl::translate(joint->gtrs.x, joint->gtrs.y, joint->gtrs.z);
    gl::multmatrix(joint->grot);
    ring(joint->envInfo->areaLimit);
    if (const __VN_EnvSkelJnt *next = end->envInfo)
        ring(1 - next->areaLimit);
    gl::popmatrix();
}
