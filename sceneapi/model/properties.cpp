// Every property of models, by name. The core knows which values a property takes and what else they change. Here each
// has a number and a type.

#include "sceneapi/model_properties.h"

#include "core/anim/fcurve_types.h"
#include "core/opensyst/custom_element.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/model.h"
#include "sceneapi/scene.h"

// --- properties: name, number, parameter in messages

#define READ(name, track, parameter, Type)                                                                   \
    int QLN_modelGet##name(const QLN_Scene *scene, const QLN_Elem *element, Type *value)                     \
    {                                                                                                        \
        return qln_attributesGet<Type>({"QLN_modelGet" #name "(): ", qln_modelCheck, scene, element},        \
                                       {{track, value, parameter ":"}});                                     \
    }

// The last argument is an expression pasted into the setter's body, so it has to name the
// parameter as `given`. Stored picks the type that qln_attributesSet works with and may differ
// from the parameter's own Type. WRITE(NodeMatte, VN_FCV_NODE_MATTE, float, float, given) becomes
// QLN_modelSetNodeMatte with a float parameter and "QLN_modelSetNodeMatte(): " as its message
// prefix.
#define WRITE(name, track, Type, Stored, stored)                                                             \
    int QLN_modelSet##name(const QLN_Scene *scene, const QLN_Elem *element, Type given)                      \
    {                                                                                                        \
        return qln_attributesSet<Stored>({"QLN_modelSet" #name "(): ", qln_modelCheck, scene, element},      \
                                         {{track, stored}});                                                 \
    }

// Getter and setter share one number, so both reach the same value. The parameter name goes to the
// getter alone, whose output pointer a message may have to name. The setter hands the value on as
// it came, without a range check here.
#define REAL(name, track, parameter)                                                                         \
    READ(name, track, parameter, float)                                                                      \
    WRITE(name, track, float, float, given)

// A flag is read as int but stored as int16_t. The setter compares with 0 before it narrows, so
// any nonzero value becomes 1. A bare cast would keep just the low 16 bits: 65536 would turn into
// 0 and switch the property off, whereas 65536 != 0 gives 1.
#define SWITCH(name, track, parameter)                                                                       \
    READ(name, track, parameter, int)                                                                        \
    WRITE(name, track, int, int16_t, int16_t(given != 0))

// The two functions differ in the callback, QLN_fcurveCreate or QLN_fcurveGet, that
// qln_attributesFcurves receives along with the property's number. That number must be the one in
// the property's READ, REAL or SWITCH line, or the curve would belong to another property than the
// value. `fcurve` is an output and takes the handle.
#define CURVE(name, track, parameter)                                                                        \
    int QLN_modelFcurveCreate##name(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve)       \
    {                                                                                                        \
        return qln_attributesFcurves({"QLN_modelFcurveCreate" #name "(): ", qln_modelCheck, scene, element}, \
                                     QLN_fcurveCreate, {{track, fcurve, parameter ":"}});                    \
    }                                                                                                        \
    int QLN_modelFcurveGet##name(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve)          \
    {                                                                                                        \
        return qln_attributesFcurves({"QLN_modelFcurveGet" #name "(): ", qln_modelCheck, scene, element},    \
                                     QLN_fcurveGet, {{track, fcurve, parameter ":"}});                       \
    }

// For x, y and z, whose numbers follow each other
#define CURVES(name, track, parameter)                                                                       \
    int QLN_modelFcurveCreate##name(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,            \
                                    QLN_Elem *y, QLN_Elem *z)                                                \
    {                                                                                                        \
        return qln_attributesFcurves(                                                                        \
            {"QLN_modelFcurveCreate" #name "(): ", qln_modelCheck, scene, element}, QLN_fcurveCreate,        \
            {{track, x, parameter "x:"}, {track + 1, y, parameter "y:"}, {track + 2, z, parameter "z:"}});   \
    }                                                                                                        \
    int QLN_modelFcurveGet##name(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,  \
                                 QLN_Elem *z)                                                                \
    {                                                                                                        \
        return qln_attributesFcurves(                                                                        \
            {"QLN_modelFcurveGet" #name "(): ", qln_modelCheck, scene, element}, QLN_fcurveGet,              \
            {{track, x, parameter "x:"}, {track + 1, y, parameter "y:"}, {track + 2, z, parameter "z:"}});   \
    }

// Each line expands to whole function definitions, so none ends in a semicolon. Names and
// parameters have to match the declarations in model_properties.h: C++ takes a different signature
// for another function, so a mismatch shows up only when a caller is linked. READ alone leaves a
// property without a setter, as for mass and volume. Values and curves are listed apart: density
// can be set but has no curve here, the algorithm has curve functions but no setter. The macros
// add colon and axis, so "scal" becomes "scalx:", "scaly:" and "scalz:".
READ(Type, VN_FCV_MODEL_TYPE, "mdltyp", int)
READ(Algorithm, VN_FCV_MODEL_ALGORITHM, "algo", int)
READ(NbVertices, VN_FCV_VERTEX_COUNT, "nbcvs", int)
SWITCH(NodeVisibility, VN_FCV_NODE_VISIBLE, "nvisib")
SWITCH(BranchVisibility, VN_FCV_BRANCH_VISIBLE, "bvisib")
REAL(NodeMatte, VN_FCV_NODE_MATTE, "matte")
REAL(BranchMatte, VN_FCV_BRANCH_MATTE, "bmatte")
REAL(Elasticity, VN_FCV_MODEL_ELASTICITY, "elast")
REAL(StaticFriction, VN_FCV_STATIC_FRICTION, "srough")
REAL(KineticFriction, VN_FCV_KINETIC_FRICTION, "krough")
SWITCH(RootAttachmentFlag, VN_FCV_ROOT_ATTACHED, "rtcns")
REAL(Density, VN_FCV_MODEL_DENSITY, "dens")
READ(Mass, VN_FCV_MODEL_MASS, "mass", float)
READ(Volume, VN_FCV_MODEL_VOLUME, "vol", float)

CURVES(Scaling, VN_FCV_MODEL_SCALING_X, "scal")
CURVES(Rotation, VN_FCV_MODEL_ROTATION_X, "rot")
CURVES(Translation, VN_FCV_MODEL_TRANSLATION_X, "etrn")
CURVE(NodeVisibility, VN_FCV_NODE_VISIBLE, "nvisib")
CURVE(BranchVisibility, VN_FCV_BRANCH_VISIBLE, "bvisib")
CURVE(Algorithm, VN_FCV_MODEL_ALGORITHM, "algo")
CURVE(NodeMatte, VN_FCV_NODE_MATTE, "matte")
CURVE(BranchMatte, VN_FCV_BRANCH_MATTE, "bmatte")
CURVE(Elasticity, VN_FCV_MODEL_ELASTICITY, "elast")
CURVE(StaticFriction, VN_FCV_STATIC_FRICTION, "srough")
CURVE(KineticFriction, VN_FCV_KINETIC_FRICTION, "krough")
CURVE(RootAttachmentFlag, VN_FCV_ROOT_ATTACHED, "rtcns")

int QLN_modelGetCenterOfMass(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z)
{
    // All three coordinates go through one qln_attributesGet call with one prefix, scene and
    // element. READ covers a single output, so this is written out, colons included. Each axis has
    // its own constant here, so unlike in CURVES nothing depends on x, y and z having consecutive
    // numbers.
    return qln_attributesGet<float>({"QLN_modelGetCenterOfMass(): ", qln_modelCheck, scene, element},
                                    {{VN_FCV_MASS_CENTRE_X, x, "cogx:"},
                                     {VN_FCV_MASS_CENTRE_Y, y, "cogy:"},
                                     {VN_FCV_MASS_CENTRE_Z, z, "cogz:"}});
}

// Fills two opposite corners of the box, first the minimum on x, y and z, then the maximum. The
// six outputs share the type float *, so the compiler won't notice a caller that swaps two of
// them.
int QLN_modelGetBoundingBox(const QLN_Scene *scene, const QLN_Elem *element, float *minX, float *minY,
                            float *minZ, float *maxX, float *maxY, float *maxZ)
{
    // Every row ties a number to its output and to the name for messages, and the three must
    // change together. With minX and maxX exchanged the code would still compile, and a box from
    // -5 to 5 would come back with 5 as its minimum.
    return qln_attributesGet<float>({"QLN_modelGetBoundingBox(): ", qln_modelCheck, scene, element},
                                    {{VN_FCV_BOX_MINIMUM_X, minX, "bbmnx:"},
                                     {VN_FCV_BOX_MINIMUM_Y, minY, "bbmny:"},
                                     {VN_FCV_BOX_MINIMUM_Z, minZ, "bbmnz:"},
                                     {VN_FCV_BOX_MAXIMUM_X, maxX, "bbmxx:"},
                                     {VN_FCV_BOX_MAXIMUM_Y, maxY, "bbmxy:"},
                                     {VN_FCV_BOX_MAXIMUM_Z, maxZ, "bbmxz:"}});
}
