#pragma once

#include <stdint.h>

struct VN_Vector;

// 3 is unused; some readers treat it as a mesh
enum VN_ModelType : int32_t {
    VN_MODELTYPE_WRAPPER = -1, // only its children are rendered
    VN_MODELTYPE_NULL = 0,     // group, chain root, effector, icon
    VN_MODELTYPE_PATCH,
    VN_MODELTYPE_FACE,
    VN_MODELTYPE_MESH = 4,
    VN_MODELTYPE_JOINT,
    VN_MODELTYPE_SPLINE,
    VN_MODELTYPE_META_SYSTEM,
    VN_MODELTYPE_METABALL,
    VN_MODELTYPE_NURBS_CURVE,
    VN_MODELTYPE_NURBS_SURFACE
};

// How far a function reaches that takes `recurse` or `recursive`
enum vn_Reach : int32_t { VN_MODEL_ALONE, VN_WITH_SUBTREE };

// Whether a model's points follow it when it is placed anew, or keep their place in the world: for `compensate` and
// `centre`
enum vn_PointsPlace : int { VN_POINTS_FOLLOW, VN_POINTS_STAY };

// Whether a function that frees models also frees their later brothers
enum vn_Brothers : int32_t { VN_WITHOUT_BROTHERS, VN_WITH_BROTHERS };

// What has changed since the model was saved (`changed`) or drawn (`changedHw`)
enum VN_ModelChange : uint32_t {
    VN_CHANGED_NAME = 0x1,
    VN_CHANGED_SCALING = 0x2,
    VN_CHANGED_ROTATION = 0x4,
    VN_CHANGED_TRANSLATION = 0x8,
    VN_CHANGED_GEOMETRY = 0x10, // points and shapes
    VN_CHANGED_HIERARCHY = 0x20,
    VN_CHANGED_MATERIALS = 0x40,
    VN_CHANGED_TEXTURES = 0x80,
    VN_CHANGED_DYNAMICS = 0x200,
    VN_CHANGED_TAGS = 0x400, // tags, edge flags, polygon selection
    VN_CHANGED_AT_START = 0x3e
};

// Marks by which one pass over the models informs the next
enum VN_ModelMark : uint32_t {
    VN_MARK_BOUNDED = 0x1,           // its box and radii were computed
    VN_MARK_SKELETON_CHANGED = 0x2,  // skeleton root: change marks are ready
    VN_MARK_SKELETON_MATRICES = 0x4, // skeleton root: rest matrices are ready
    VN_MARK_INSTANCE_VISITED = 0x20,
    VN_MARK_SHARES_GEOMETRY = 0x40, // expansion of an instance: the geometry belongs to the master
    VN_MARK_EXPANDING = 0x200,
    VN_MARK_COMPENSATED = 0x2000,    // keeps its place while its father is transformed
    VN_MARK_SKELETON_MOVED = 0x4000, // skeleton node moved since the last envelope update
    VN_MARK_UPDATING = 0x8000,       // its global values, or those of models below, are being computed
    VN_MARK_RELEASED = 0x10000,      // deleted: its materials count it as a deleted user
    VN_MARK_INSIDE_MOVED = 0x20000,  // its own space has moved against its sons
    VN_MARK_LOOP_TOLD = 0x40000,     // an instance inside its own master, already reported to the user
    VN_MARK_REBUILT = 0x80000        // made anew from others, not yet inverted (VN_REL_INVERTED_MODEL)
};

// Which rays show a model: bits of __VN_Model::renderFlags
enum vn_ModelSight : int {
    VN_SEEN_BY_EYE = 1,
    VN_SEEN_BY_RAYS = 2, // in reflections and through transparent surfaces
    VN_CASTS_SHADOWS = 4,
    VN_SEEN_BY_ALL = 7
};

// Bits of __VN_Model::renFlags
enum vn_InheritedLook : int {
    VN_INHERITS_MATERIALS = 1,
    VN_INHERITS_TEXTURES2D = 4,
    VN_INHERITS_TEXTURE3D = 8
};

enum VN_GeomType : int32_t {
    QLN_GEOM_ORIGINAL, // undeformed geometry: orgdef, else data
    QLN_GEOM_SHAPE,    // one shape; VN_modelGetData counts shapes from 1, QLN_modelGetData from 0
    QLN_GEOM_CURRENT   // definition
};

// How far a selection or a transformation of a model reaches. 3, a skeleton chain, occurs only inside VN_selectGrafnode
enum VN_SelectMode : int32_t { VN_ONLY_NODE, VN_WHOLE_BRANCH, VN_WHOLE_TREE };

// Which coordinate systems an interactive transformation may use; BOTH: either one
enum VN_TransfoRefMode : int32_t { VN_TRANSFOREF_LOCAL, VN_TRANSFOREF_GLOBAL, VN_TRANSFOREF_BOTH };
enum VN_TransfoHierMode : int32_t { VN_TRANSFOHIER_NODE, VN_TRANSFOHIER_BRANCH, VN_TRANSFOHIER_BOTH };
enum VN_TransfoManipMode : int32_t { VN_TRANSFOMANIP_OBJECT, VN_TRANSFOMANIP_CENTRE, VN_TRANSFOMANIP_BOTH };

// Along which axes something is transformed
enum VN_GroupType : int32_t { VN_ALL_AXES, VN_ONLY_X, VN_ONLY_Y, VN_ONLY_Z };

// Buttons in the rows of the mode box: scaling; rotation; translation; target
enum VN_ManipMode : int32_t {
    VN_MANIP_XYZ = 0,
    VN_MANIP_UNI,
    VN_MANIP_VOL,
    VN_MANIP_LCL = 0,
    VN_MANIP_GBL,
    VN_MANIP_ADD,
    VN_MANIP_REF,
    VN_MANIP_PLN,
    VN_MANIP_PAR = 2,
    VN_MANIP_DRG = 4, // translation has LCL, GBL, PAR, REF, DRG
    VN_MANIP_OBJ = 0,
    VN_MANIP_TAG,
    VN_MANIP_CTR,
    VN_MANIP_TXT,
    VN_MANIP_POL
};

// Any other value counts as local. Not to be confused with VN_Coordsys, the curve frame of spline.h
enum VN_CoordSys : int32_t { QLN_COORDSYS_LOCAL, QLN_COORDSYS_GLOBAL };

// Display state of a node; any other value counts as hidden
enum VN_LineType : int32_t { VN_NODE_HIDDEN, VN_NODE_SHOWN = 2 };

// Owned by the caller, filled by VN_edGetCtrlVertex
struct VN_CtrlVertex {
    double x, y, z; // divided by the weight
    double w;       // = 1
    uint32_t flags; // of the NURBS control point
};

// Called for each point; `world` is valid only during the call
using VN_PointFunc = void (*)(VN_Vector *world, int index, void **userData);
