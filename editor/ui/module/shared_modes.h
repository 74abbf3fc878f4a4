#pragma once

// Modes that all modules with a scene share. The numbers are those of the Actor module; the modes of other modules must
// not use them.
enum VN_SharedMode : int {
    VN_SHARED_RECT_ZOOM = 1,
    VN_SHARED_ZOOM,
    VN_SHARED_TOGGLE,
    VN_SHARED_SELECT,
    VN_SHARED_UNSELECT,
    VN_SHARED_PARENT,
    VN_SHARED_CONSTRAIN = 18, // only in Motion and Actor
    VN_SHARED_DISTANCE = 22,
    VN_SHARED_ORBIT,
    VN_SHARED_TRACK,
    VN_SHARED_DOLLY,
    VN_SHARED_ROLL,
    VN_SHARED_LIGHT_ADD = 33,
    VN_SHARED_LIGHT_REMOVE,
    VN_SHARED_RELAX, // relaxes a constraint
    VN_SHARED_TWO_POINTS = 40,
    VN_SHARED_THREE_POINTS,

    VN_SHARED_COPY_KEYS = 1000, // from here on: modes of f-curve views
    VN_SHARED_EDIT_KEYS,
    VN_SHARED_SLOPES,
    VN_SHARED_INTERPOLATION,
    VN_SHARED_SET_KEY,
    VN_SHARED_EDIT_CURVES,
    VN_SHARED_EDIT_TAGGED
};
