/*
 * Macros that turn table rows into the get, set and curve functions of a kind of element. CALL
 * packs the function's name for messages, the verify function of the kind, and the parameters
 * `scene` and `element`; the other macros pass this to qln_attributesGet, qln_attributesSet or
 * qln_attributesFcurves with one entry for each component. The ANIMATED macros join a value macro
 * and a curve macro, so that both use the same numbers. Rows expand to ordinary function
 * definitions that aren't inline, so a row belongs in a single source file, where the verify
 * function of its kind is declared.
 */
#pragma once

#include "core/anim/fcurve_types.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"

// The properties of elements as tables, a row for each. A row defines the functions that the header of the kind
// declares:
//
//     VALUE(camera, Roll, float, VN_FCV_CAMERA_ROLL, "cmroll")      // QLN_cameraGetRoll and QLN_cameraSetRoll
//     CURVE(camera, Roll, VN_FCV_CAMERA_ROLL, "cmroll")             // QLN_cameraFcurveCreateRoll and ..GetRoll
//
// The core knows which values a property takes and what else they change. A row only has its number, its type, and the
// names of its arguments in messages. A property with several components has a number for each.

#define CALL(kind, operation, name)                                                                          \
    {                                                                                                        \
        "QLN_" #kind #operation #name "(): ", qln_##kind##Verify, scene, element                             \
    }

// For properties that can be read but not set, and the first half of VALUE. The label is made by
// joining literals, "cmroll" and ":" to "cmroll:", so `parameter` must be a string literal and not
// a variable. CALL uses the names `scene` and `element` directly, so the parameters of each
// function here must keep them.
#define READ(kind, name, Type, track, parameter)                                                             \
    int QLN_##kind##Get##name(const QLN_Scene *scene, const QLN_Elem *element, Type *value)                  \
    {                                                                                                        \
        return qln_attributesGet<Type>(CALL(kind, Get, name), {{track, value, parameter ":"}});              \
    }

// The label goes to the getter alone, since the setter's entry has just the number and the value.
// Type must be the one that the header of the kind declares, or the definition doesn't match the
// declared function.
#define VALUE(kind, name, Type, track, parameter)                                                            \
    READ(kind, name, Type, track, parameter)                                                                 \
    int QLN_##kind##Set##name(const QLN_Scene *scene, const QLN_Elem *element, Type value)                   \
    {                                                                                                        \
        return qln_attributesSet<Type>(CALL(kind, Set, name), {{track, value}});                             \
    }

// Both numbers are written out, so they needn't follow each other. The two components go to the
// accessor in one call, not one after the other, and they share one Type. `first` belongs to
// track1 and `second` to track2 in both functions.
#define VALUE_PAIR(kind, name, Type, track1, parameter1, track2, parameter2)                                 \
    int QLN_##kind##Get##name(const QLN_Scene *scene, const QLN_Elem *element, Type *first, Type *second)    \
    {                                                                                                        \
        return qln_attributesGet<Type>(CALL(kind, Get, name),                                                \
                                       {{track1, first, parameter1 ":"}, {track2, second, parameter2 ":"}}); \
    }                                                                                                        \
    int QLN_##kind##Set##name(const QLN_Scene *scene, const QLN_Elem *element, Type first, Type second)      \
    {                                                                                                        \
        return qln_attributesSet<Type>(CALL(kind, Set, name), {{track1, first}, {track2, second}});          \
    }

// Three values in a row, whose names in messages are `parameter` with the endings x, y and z
#define VALUE_VECTOR(kind, name, track, parameter, x, y, z)                                                  \
    int QLN_##kind##Get##name(const QLN_Scene *scene, const QLN_Elem *element, float *first, float *second,  \
                              float *third)                                                                  \
    {                                                                                                        \
        return qln_attributesGet<float>(CALL(kind, Get, name), {{track, first, parameter x ":"},             \
                                                                {track + 1, second, parameter y ":"},        \
                                                                {track + 2, third, parameter z ":"}});       \
    }                                                                                                        \
    int QLN_##kind##Set##name(const QLN_Scene *scene, const QLN_Elem *element, float first, float second,    \
                              float third)                                                                   \
    {                                                                                                        \
        return qln_attributesSet<float>(CALL(kind, Set, name),                                               \
                                        {{track, first}, {track + 1, second}, {track + 2, third}});          \
    }

// `operation` becomes part of the function's name, and `work` is the function that is applied to
// the curve. FcurveCreate with the kind camera and the name Roll gives QLN_cameraFcurveCreateRoll,
// and the same name with "(): " begins its messages. The two must fit each other, since nothing
// here checks that a name with Create gets a `work` that creates.
#define CURVE_FUNCTION(kind, operation, work, name, track, parameter)                                        \
    int QLN_##kind##operation##name(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve)       \
    {                                                                                                        \
        return qln_attributesFcurves(CALL(kind, operation, name), work, {{track, fcurve, parameter ":"}});   \
    }
// The two functions differ in name and in `work`, but have the same number, so the one finds the
// curve that the other has made.
#define CURVE(kind, name, track, parameter)                                                                  \
    CURVE_FUNCTION(kind, FcurveCreate, QLN_fcurveCreate, name, track, parameter)                             \
    CURVE_FUNCTION(kind, FcurveGet, QLN_fcurveGet, name, track, parameter)

// The handles are matched to the numbers by their order: `first` is for the curve of track1 and
// `second` for that of track2. Both entries go through the same `work` in one call.
#define CURVE_PAIR_FUNCTION(kind, operation, work, name, track1, parameter1, track2, parameter2)             \
    int QLN_##kind##operation##name(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *first,        \
                                    QLN_Elem *second)                                                        \
    {                                                                                                        \
        return qln_attributesFcurves(CALL(kind, operation, name), work,                                      \
                                     {{track1, first, parameter1 ":"}, {track2, second, parameter2 ":"}});   \
    }
// Takes the arguments of VALUE_PAIR without Type, because curves are passed as handles whatever
// the type of the value is.
#define CURVE_PAIR(kind, name, track1, parameter1, track2, parameter2)                                       \
    CURVE_PAIR_FUNCTION(kind, FcurveCreate, QLN_fcurveCreate, name, track1, parameter1, track2, parameter2)  \
    CURVE_PAIR_FUNCTION(kind, FcurveGet, QLN_fcurveGet, name, track1, parameter1, track2, parameter2)

// Only the first number is given, and the others are counted from it: with 10 as `track`, the
// three curves belong to 10, 11 and 12. The macro therefore suits properties whose numbers follow
// each other in the order of the arguments. `track` isn't put in parentheses before 1 and 2 are
// added, so it should be a plain constant. The labels are joined from literals, so "pos" with "x"
// gives "posx:".
#define CURVE_VECTOR_FUNCTION(kind, operation, work, name, track, parameter, x, y, z)                        \
    int QLN_##kind##operation##name(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *first,        \
                                    QLN_Elem *second, QLN_Elem *third)                                       \
    {                                                                                                        \
        return qln_attributesFcurves(CALL(kind, operation, name), work,                                      \
                                     {{track, first, parameter x ":"},                                       \
                                      {track + 1, second, parameter y ":"},                                  \
                                      {track + 2, third, parameter z ":"}});                                 \
    }
// x, y and z are the endings of labels, not values, and must be string literals. They can differ
// from row to row.
#define CURVE_VECTOR(kind, name, track, parameter, x, y, z)                                                  \
    CURVE_VECTOR_FUNCTION(kind, FcurveCreate, QLN_fcurveCreate, name, track, parameter, x, y, z)             \
    CURVE_VECTOR_FUNCTION(kind, FcurveGet, QLN_fcurveGet, name, track, parameter, x, y, z)

// Both the values and their curves
#define ANIMATED(kind, name, Type, track, parameter)                                                         \
    VALUE(kind, name, Type, track, parameter)                                                                \
    CURVE(kind, name, track, parameter)
// Has no Type, unlike ANIMATED, because the values are always float here. A row gives four
// functions: get, set, create curves and get curves.
#define ANIMATED_PAIR(kind, name, track1, parameter1, track2, parameter2)                                    \
    VALUE_PAIR(kind, name, float, track1, parameter1, track2, parameter2)                                    \
    CURVE_PAIR(kind, name, track1, parameter1, track2, parameter2)
// The value half and the curve half both count from the same `track`, so component and curve stay
// matched. float is fixed in VALUE_VECTOR.
#define ANIMATED_VECTOR(kind, name, track, parameter, x, y, z)                                               \
    VALUE_VECTOR(kind, name, track, parameter, x, y, z)                                                      \
    CURVE_VECTOR(kind, name, track, parameter, x, y, z)
