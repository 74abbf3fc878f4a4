#pragma once

#include <stdint.h>

enum VN_AlgoType : int32_t;

// The role of a model: what moves it (its animation, a chain or the simulation), or what it represents as an icon.

// Stored in a model's `role`
enum VN_AlgoType : int32_t {
    VN_ALGO_NONE, // moved by its animation
    VN_ALGO_CHAIN,
    VN_ALGO_DYN_CHAIN, // part of a simulated chain: the root or a joint
    VN_ALGO_EFFECTOR,
    VN_ALGO_DYN_EFFECTOR, // its model type is 0
    // Icons of dynamic constraints. A scene has only one DEF_GRAVITY
    VN_ALGO_GRAVITY,
    VN_ALGO_FORCE,
    VN_ALGO_WIND,
    VN_ALGO_DEF_GRAVITY,
    VN_ALGO_FAN,
    VN_ALGO_NAIL,
    VN_ALGO_DYN_MODEL = 12, // a single rigid body (patch, mesh, metaball, NURBS surface)
    VN_ALGO_CUS_ICON,
    VN_ALGO_INSTANCE = 15,
    // Controls of quick stretch
    VN_ALGO_LIN_CONTROL,
    VN_ALGO_ANG_CONTROL,
    // Models that limit which points a joint gets (VN_EnvBndMdlType). The OLD ones are limiting
    VN_ALGO_OLD_BOX,
    VN_ALGO_OLD_CYLINDER,
    VN_ALGO_OLD_SPHERE,
    VN_ALGO_CYLINDER_EXCLUDING,
    VN_ALGO_ELLIPSOID_EXCLUDING,
    VN_ALGO_CYLINDER_LIMITING,
    VN_ALGO_ELLIPSOID_LIMITING,
    VN_ALGO_CYLINDER_FORCING,
    VN_ALGO_ELLIPSOID_FORCING,
    VN_ALGO_MESHBOX_EXCLUDING,
    VN_ALGO_MESHBOX_LIMITING,
    VN_ALGO_MESHBOX_FORCING,
    VN_ALGO_RESTORING = 30 // temporary, while the master of an instance is restored; 11 and 14 aren't used
};
