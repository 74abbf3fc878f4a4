#pragma once

#include <stdint.h>

enum VN_AlgoType : int32_t;

// The role of a model: whether its animation, a chain or the simulation moves it, or what it stands for as an icon.

// the role of a model
enum VN_AlgoType : int32_t {
    VN_ALGO_NONE, // moved by its animation
    VN_ALGO_CHAIN,
    VN_ALGO_DYN_CHAIN, // chain element; with model type 0 the root, with type 5 a joint
    VN_ALGO_EFFECTOR,
    VN_ALGO_DYN_EFFECTOR, // with model type 0
    // icons of dynamic constraints; one default gravity a scene
    VN_ALGO_GRAVITY,
    VN_ALGO_FORCE,
    VN_ALGO_WIND,
    VN_ALGO_DEF_GRAVITY,
    VN_ALGO_FAN,
    VN_ALGO_NAIL,
    VN_ALGO_DYN_MODEL = 12, // a rigid body of its own (patch, mesh, metaball, NURBS surface)
    VN_ALGO_CUS_ICON,
    VN_ALGO_INSTANCE = 15,
    VN_ALGO_LIN_CONTROL,
    VN_ALGO_ANG_CONTROL, // quick-stretch controls
                         // envelope bounds: forcing, limiting, excluding
    VN_ALGO_OLD_BOX,
    VN_ALGO_OLD_CYLINDER,
    VN_ALGO_OLD_SPHERE, // older limiting ones
    VN_ALGO_CYLINDER_EXCLUDING,
    VN_ALGO_ELLIPSOID_EXCLUDING,
    VN_ALGO_CYLINDER_LIMITING,
    VN_ALGO_ELLIPSOID_LIMITING,
    VN_ALGO_CYLINDER_FORCING,
    VN_ALGO_ELLIPSOID_FORCING,
    VN_ALGO_MESHBOX_EXCLUDING,
    VN_ALGO_MESHBOX_LIMITING,
    VN_ALGO_MESHBOX_FORCING,
    VN_ALGO_RESTORING = 30 // for a moment while an instance's master is restored; 11 and 14 unused
};
