#pragma once

#include <stdint.h>

#include "core/model/model_types.h"
#include "core/system/vector.h"

enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct __VN_DynaChnVars;
struct __VN_DynaConstrInfo;
struct __VN_DynaJntInfo;
struct __VN_DynaJntVars;
struct __VN_DynaMatterInfo;
struct __VN_Elem;
struct __VN_EnvSkelJnt;
struct __VN_GrafNode;
struct __VN_KineInfo;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Tcoord;
struct __VN_Texture3D;
struct __VN_UserNode;
struct envsrt;
struct kluster;
struct tn;
struct VN_Cluster;
struct VN_CompInfoList;
struct VN_CtrlVertex;
struct VN_ElemDict;
struct VN_InvKin;
struct VN_Lattice;
struct VN_PtchFitting;
struct VN_RVertex;
struct VN_SplFitting;
struct VN_Tmesh;
struct VN_Vector;
struct VN_WaveLink;

// One object of a scene: a node of a model hierarchy with its placement, its geometry and its looks.
// VN_modelAllocate makes it, VN_modelDispose frees it with its subtree. It owns what it points to
// unless "link" stands there. Matrices are for row vectors, the translation in row 3; each starts as
// the identity.
struct __VN_Model {

    // Identity and marks
    char *name;
    int16_t serial; // number of its allocation, wraps; unnamed models are "obj" and this number
    // = -1; index of its element in MODELS. The expansion of an instance carries the instance's index at
    // its top and the masters' below; __VN_LclMap::boundKey is compared with it
    int32_t elem;
    uint32_t flags;     // VN_ModelMark
    uint32_t changed;   // = 0x3e; VN_ModelChange since the last save
    uint32_t changedHw; // = 0x3e; since the display took notice: always set both, by vn_modelMarkChanged
    int32_t role;       // VN_AlgoType
    int32_t dependMark; // others depend on it, so it is evaluated though hidden
    int32_t tags;
    int32_t *tagData;        // numbers of the user tags that hold it
    __VN_UserNode *userData; // chain
    int32_t nbCus;           // effects that replace its geometry; above 0 it counts as deformed
    int32_t cusRefs;         // effect commands that hold it

    // Hierarchy
    __VN_Model *father, *brother, *son; // links; the sons are the first one's chain of brothers
    // links, a hint for appending: the son linked last, and whose last son this one is. Whoever rebuilds a
    // chain by hand may leave them as they are
    __VN_Model *lastSon, *lastSonOf;
    __VN_Model *path; // link: the curve it follows

    // Geometry
    VN_ModelType type;
    int32_t nbdef;
    int32_t curdef;
    // the definitions, by type 1 VN_Patch, 2 VN_Face, 4 VN_Mesh, 6 VN_Spline, 7 VN_MetaSystem, 8
    // VN_Metaball, 9 __VN_NurbsCrv, 10 VN_NurbsSrf. Entry 0 has the points of the current shape, the
    // shape keys follow
    void **data;
    // the working geometry: data[curdef] itself, or a deformed copy (owned); null only without data;
    // an expansion borrows it
    void *definition;
    void *orgdef;          // undeformed copy for weighted shapes and clusters
    __VN_Model *latdep;    // = itself; link: the model whose deformers and gmat place definition
    VN_Vector bmin, bmax;  // local, unscaled.
    float hradius, radius; // about the Y axis, about the origin.
    int32_t bboxDisp;      // drawn and rendered as its box, which is kept up to date

    // Transformation: what the user and the animation set, in the father's space
    VN_Vector scal;   // = 1
    VN_Vector vrot;   // radians, about X, then Y, then Z
    float mrot[4][4]; // of vrot
    VN_Vector trans;
    float pathParam
        [2]; // radians: own roll under direction and tangent constraints, own turn under the normal one

    // and what VN_modelUpdateSonState makes of it: the father's global values, then its own
    VN_Vector hscl; // = 1, and always so under classic scaling
    float hrot[4][4];
    VN_Vector htrs;
    VN_Vector gscl; // = 1
    float grot[4][4];
    VN_Vector gtrs;
    float gmat[4][4]; // into the world
    float lmat[4][4]; // gmat times the inverse of the father's gmat
    float cRot[4][4];
    VN_Vector cScl; // = 1
    VN_Vector cVec; // classic scaling
    VN_Vector cComp[4];
    VN_CompInfoList *cCompList;

    // Deformers, shapes, clusters
    int32_t nbNodeLat, nbBranchLat;
    VN_Lattice **nodeLat, **branchLat; // entry 0 acts, the others are keys
    int32_t curLat;                    // key last loaded, for both lists
    VN_SplFitting *nodeSplFit, *branchSplFit;
    VN_PtchFitting *nodePtchFit, *branchPtchFit;
    VN_WaveLink *waves;  // list
    int16_t shapeInterp; // VN_ShapeInterpolation
    int16_t shapeWeight; // 0 normalised, 1 as they are
    char *shapeFile;
    VN_Cluster *clusterAnim;
    kluster *klusters; // list
    kluster *vrtUserKl, *polUserKl;
    // user data of points and of polygons, one chain for each index of the cluster
    __VN_UserNode **vrtUserData, **polUserData;

    // Kinematics, dynamics, envelopes
    VN_InvKin *invKin;
    __VN_KineInfo *kineInfo;
    __VN_DynaMatterInfo *phyProps;
    __VN_DynaJntInfo *jntInfo;
    __VN_DynaJntVars *jntVars;
    __VN_DynaChnVars *chnVars; // not null on the root of a chain with dynamics and on a dynamic model
    __VN_Model *nextJnt, *prevJnt, *lastJnt; // links of the joint list
    __VN_DynaConstrInfo *consList;           // list
    int32_t envRole;
    __VN_EnvSkelJnt *envInfo;
    envsrt *envRest, *envWork;
    __VN_Model *tubing; // owned, in no hierarchy: skeTubingUpdate

    // Appearance
    int32_t nbMtrl;
    // the array is owned; a material goes with the last object that uses it. 0 is the global one, the
    // rest serve mesh polygons.
    __VN_Material **mtrl;
    int32_t curMtrl;           // equal to nbMtrl when none is current
    __VN_Material *curMtrlPtr; // link: kept by transfers and by the material preview
    int32_t nbTxt;
    __VN_LclMap *txt;  // chain of global 2D textures
    __VN_LclMap *gTxt; // link: the current one of them
    __VN_Texture3D *txt3D;
    float matte; // = 1; alpha of the shaded display (VN_FCV_NODE_MATTE, BRANCH_MATTE; file code 0x041A).
    // 1 = matte object: black hold-out, without render or display geometry (VN_FCV_RENDER_EXCLUDED; file code
    // 0x021B).
    int32_t matteMode;
    int32_t renderFlags; // = 7; 1 seen by primary rays, 2 by secondary rays, 4 casts shadows
    int32_t renderMode;  // motion blur: 0 none, 1 whole object, 2 per vertex

    // Working data of render and display
    int32_t shown; // set from the graph node by VN_modelSetHiddenParam and before each render.
    int32_t nbRenVrt;
    VN_RVertex *renVrt;
    int32_t nbRenTri;
    tn *renTri;
    __VN_Tcoord *tcoord;
    int32_t nbTcoord;   // pairs used
    uint64_t renSource; // what the render arrays were made from; 0: the next frame doesn't keep them
    // taken over from father or master for one render, undone by VN_renExit: 1 materials, 4 2D
    // texture, 8 3D texture
    int32_t renFlags;
    // what its own textures add to the flags of its triangles: a third word beside renderFlags and
    // renFlags
    int32_t triFlags;
    // link into the frame's arena: the model at shutter opening or in the last frame, a copy with
    // render arrays of its own and its centre in camera space, here in gtrs.
    __VN_Model *motionVec;
    int32_t blurred;
    float blurMove;   // moves enough to be blurred; largest screen movement
    int32_t dispList; // GL object
    VN_Tmesh *tmesh;  // display record
};

// user data on models, materials, textures and lights. File readers and effects make the nodes,
// VN_userDataDispose frees a chain
struct __VN_UserNode {
    char *tag;
    int16_t kind; // kept for the file; 1 from old blocks
    int32_t size;
    void *data; // that many bytes, owned
    __VN_UserNode *next;
};

extern int32_t vn_modelCounter; // VN_modelAllocate alone counts it up

// read from files at start-up, null when missing; the first two are placed before each drawing
extern __VN_Model *VN_lightIcon, *VN_bulbIcon, *VN_cameraIcon;
extern int32_t VN_mdlPnt; // = -1; index of the point that is dragged, running on over a face's contours

// Life

__VN_Model *VN_modelAllocate(const char *name); // copied; null: "obj" and its number; null without memory

// with its subtree, and its later brothers if asked; out of its father; nulls *model
void VN_modelDispose(__VN_Model **model, int withBrothers);
void VN_modelDisposeNode(__VN_Model **model); // this record only: relink its children first

// the walk of VN_modelDispose, for models that end another way
void vn_modelDisposeTree(__VN_Model **model, int withBrothers, void (*disposeNode)(__VN_Model **));
void VN_userDataDispose(__VN_UserNode **chain); // nulls *chain

// user data of points or polygons: cluster, and its chain for each index; nulls both
void VN_subelUserDataDispose(kluster **cluster, __VN_UserNode ***chains);

// copied; with its own name it only marks the change
void VN_modelChangeName(__VN_Model *model, const char *name);
void vn_modelMarkChanged(__VN_Model *model, uint32_t changes); // VN_ModelChange, for file and display
void vn_modelMarkHierarchyChanged(__VN_Model *child);          // all of its hierarchy, where it comes or goes

int vn_modelIsSkeletonPart(const __VN_Model *model); // chain root, joint, effector or leaf of a dynamic chain
int vn_modelIsChainRoot(const __VN_Model *model);    // of a kinematic or dynamic chain
int vn_modelIsEffector(const __VN_Model *model);     // that ends one
int vn_modelHasBodies(__VN_Model *model);            // it or a model below has physical properties
int vn_modelIsSkin(const __VN_Model *model);         // its envelope makes the working geometry

// the material that new local textures go to; null without one or without a model
__VN_Material *vn_modelCurrentMaterial(const __VN_Model *model);
void vn_modelMakeMaterialCurrent(__VN_Model *model, int index); // none when out of range

// Hierarchy

int VN_modelCreateParentship(__VN_Model *father, __VN_Model *son); // as last child; 0 refused
void VN_modelCutFather(__VN_Model *model); // unlinks, with its envelope; its local values stay

// what the cut command does: asks whether it may, keeps the place in the world, can be undone. 0 refused:
// `reason`, 256 bytes, tells why
int VN_modelCut(__VN_GrafNode *node, char *reason);
__VN_Model *VN_modelRoot(__VN_Model *model);
__VN_Model *VN_modelNextNode(__VN_Model *model); // depth first, and on into the trees behind

// the next descendant of root, depth first; current null starts
__VN_Model *VN_modelNextSon(__VN_Model *root, __VN_Model *current);
int VN_modelNbSubModels(__VN_Model *model);                       // all descendants
int VN_modelIsFather(__VN_Model *candidate, __VN_Model *model);   // 1 an ancestor, or the model itself
__VN_Model *VN_modelCommonAncestor(__VN_Model *a, __VN_Model *b); // may be a or b; null: none

// the first of that name from model on, in the order of VN_modelNextNode
__VN_Model *VN_modelNodeFindByName(__VN_Model *model, const char *name);

// 1: nearest ancestor whose node is not selected
int VN_modelUnselectedParent(__VN_GrafNode *node, __VN_GrafNode **ancestor);

// what is wrong with the links of its tree, null when they are sound; for tests and debugging
const char *VN_modelHierarchyFault(__VN_Model *root);

// Geometry

// new model with this geometry
__VN_Model *VN_modelGetNode(void *geometry, VN_ModelType type, const char *name);

// 1; without memory 0, and the geometry stays yours
int VN_modelAddDefinition(__VN_Model *model, VN_ModelType type, void *geometry);
int VN_modelAddIDefinition(__VN_Model *model, int index, VN_ModelType type,
                           void *geometry); // index is clamped

// frees the old one; never copies; 0 bad index: geometry stays yours
int VN_modelSubstituteIDefinition(__VN_Model *model, int index, void *geometry);
int VN_modelDeleteIDefinition(__VN_Model *model, int index); // the last one leaves a null model

// workOnly 1: the separate working copy, 0: all
void VN_modelDeleteDefinition(__VN_Model *model, int workOnly);
int VN_modelDefCount(__VN_Model *model); // shapes and the working and original geometry

// from 0: shapes, separate working copy, orgdef, null
void *VN_modelNextDefGet(__VN_Model *model, int *iterator);

// replaces and frees the one there; 0 when none follows
int VN_modelNextDefSet(__VN_Model *model, int *iterator, void *geometry);

// copies that shape into shape 0; 1 also when it was current; 0 bad index or another number of points
int VN_modelSetCurrentDefinition(__VN_Model *model, int index);

// 1: shape 0 had another number of points than the first key and is now its copy
int VN_modelValidateShape(__VN_Model *model);
void VN_modelCheckCreateDefinition(__VN_Model *model);      // gives it a separate working copy
void VN_modelCopyOrgDef(__VN_Model *model, void *geometry); // copied into orgdef

// EXCHANGES the geometries of the two, as far as the first model's nodes are selected
int VN_modelSubstituteGeometry(__VN_Model *model, __VN_Model *other, int recurse);

// EXCHANGES the geometry with a held one; 0 the model has none
int VN_modelSwapGeometry(__VN_Model *model, VN_ModelType *type, int *count, void ***data, void **orgdef);
void VN_modelMultiplyDefinition(__VN_Model *model, const float matrix[4][4]); // all its definitions

// one record, caches not rebuilt
void VN_modelMultiplyDef(const float matrix[4][4], VN_ModelType type, void *geometry);
void VN_modelTouchGeometry(__VN_Model *model);   // after each edit of points: deformers, display, bounds
void VN_modelTouchDefinition(__VN_Model *model); // the working copy's display data only

// working copy anew from shape 0, through all deformers
void VN_modelReadjustDefinition(__VN_Model *model);

// after an edit of the working copy's settings: 1 surfaces of all shapes; 1 the next deformed copy
void VN_modelUpdateAll(__VN_Model *model, int surfaces, int definitions);

// after deformers or fathers changed: (model, null); the brothers behind it too
void VN_modelUpdateDependency(__VN_Model *model, __VN_Model *dep);

// A copy of the working geometry, of that type by now, from the space of latdep into the model's own
void vn_modelBringHome(const __VN_Model *model, VN_ModelType type, void *copy);

// what the sons of a model depend on: the topmost branch deformer from here to the root; null: none
__VN_Model *vn_modelDependencyBelow(__VN_Model *model);
void VN_modelInverse(__VN_Model *model);                               // turns its orientation round
void *VN_modelGetData(__VN_Model *model, VN_GeomType geom, int shape); // borrowed; shapes from 1

// x, y, z in place; NURBS, also in faces: a NEW block, free it. Numbers run on over a face's contours. null: no
// such point
float *VN_modelGetVertexPtr(void *geometry, VN_ModelType type, int index, int *tagged);

// control points
int VN_modelTraverseCVs(__VN_Model *model, VN_PointFunc function, void **userData, int ownMatrix);

// points as drawn, curves sampled
int VN_modelTraversePnts(__VN_Model *model, VN_PointFunc function, void **userData, int ownMatrix);

// index as in VN_modelTraversePnts; NURBS: control point
void VN_modelGetPnt(__VN_Model *model, int index, VN_Vector *world);

// From the space of one model to that of another; null stands for the world. Directions by the rotations alone.
// out null: a new one, free it
VN_Vector *VN_elemConvertPos(__VN_Model *from, __VN_Model *to, const VN_Vector *position, VN_Vector *out);
VN_Vector *VN_elemConvertOri(__VN_Model *from, __VN_Model *to, const VN_Vector *direction, VN_Vector *out);

// The points of an element: those of a model or of its shape animation, a lattice's, or the ones of its model that
// a cluster holds. Writing one brings nothing else up to date: VN_modelTouchGeometry does
int VN_elemGetNbVertices(__VN_Elem *elem, int chapter, int shape); // -1 unknown type

// out null: a new one, free it; null: error
VN_Vector *VN_elemGetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                            int vertex, VN_Vector *out, int *tagged);

// 0 done, else a code
int VN_elemSetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape, int vertex,
                     const VN_Vector *point);
int VN_edGetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, VN_CtrlVertex *out);
int VN_edSetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, const VN_CtrlVertex *point);
void VN_modelComputeBounding(__VN_Model *model); // its box and radii, from the working geometry

// control points; bmin, bmax stay
void VN_modelComputeBoundingCP(__VN_Model *model, VN_Vector *min, VN_Vector *max);

// through gmat, then matrix; 0 DONE, -1 no such type
int VN_modelComputeBoundingEL(__VN_Model *model, VN_Vector *min, VN_Vector *max, const float matrix[4][4]);

// whole branch, in root's space
void VN_modelHierarchyBounding(__VN_Model *root, VN_Vector *min, VN_Vector *max);
int VN_modelNbTriangles(__VN_Model *model);
int VN_modelNbTrianglesBranch(__VN_Model *model);

// taken over; index is clamped
void VN_modelAddILattice(__VN_Model *model, int branch, int index, VN_Lattice *lattice);

// the active one, the branch's first; null: *branch untouched
VN_SplFitting *VN_modelSplineFitting(__VN_Model *model, int *branch);
VN_SplFitting *VN_modelNodeSplineFitting(__VN_Model *model);    // null when missing or inactive
VN_SplFitting *VN_modelTreeSplineFitting(__VN_Model *model);    // the branch's, or null
void VN_modelSplineFittingReset(__VN_Model *model, int branch); // removes it, active or not

// The same for surfaces
VN_PtchFitting *VN_modelPatchFitting(__VN_Model *model, int *branch);
VN_PtchFitting *VN_modelNodePatchFitting(__VN_Model *model);
VN_PtchFitting *VN_modelBranchPatchFitting(__VN_Model *model);
void VN_modelPatchFittingReset(__VN_Model *model, int branch);
void VN_modelRemoveAllFittings(__VN_Model *model);
int VN_isModelDeformed(__VN_Model *model);
int vn_modelHasDeformer(__VN_Model *model); // an active lattice, fitting or wave of its own, node or branch
int VN_modelHasModellingRel(__VN_Model *model);      // a boolean, or any surface or curve made from others
int VN_modelHasRegenModellingRel(__VN_Model *model); // any of these but VN_REL_SURFACE_ZIP
int VN_modelHasSelfModellingRel(__VN_Model *model);  // VN_REL_INVERTED_MODEL, 261
int VN_objectIsTagged(__VN_Model *model);            // any point, or node of its active lattice

// get 0: sets it in all definitions
int VN_ctrlVertexGetSetTagged(__VN_Model *model, int index, int get, int16_t *tag);
