#pragma once

// The values of a curve before its first key and after its last
enum VN_Extrapolation { VN_EXTRAP_CONSTANT, VN_EXTRAP_LINEAR, VN_EXTRAP_CYCLE };

// How a curve goes on from a key to the next. The last three are the same cubic with different slopes
enum VN_Interpolation {
    VN_INTERP_CONSTANT,
    VN_INTERP_LINEAR,
    VN_INTERP_SPLINE, // slopes from the neighbouring keys
    VN_INTERP_FLAT,   // level at every key
    VN_INTERP_PLATEAU // level at extremes and beside equal values, else like VN_INTERP_SPLINE
};

// A key has one type and any number of marks. A locked key ("keyframe") keeps its time when its neighbours are moved or
// scaled. A path key is linked to a point of a path. Raw keys are sampled data; stepping from key to key skips them
enum VN_KeyType {
    VN_KEY_FREE,
    VN_KEY_LOCKED,
    VN_KEY_PATH,
    VN_KEY_RAW,
    VN_KEY_TYPE = 0xf,        // mask of the type
    VN_KEY_STRUCTURE = 0x10,  // mark: part of the structure that the dope sheet edits
    VN_KEY_PROPAGATED = 0x20, // mark: repeats a key of a symmetric motion on another frame
    VN_KEY_HIGHLIGHT = 0x40,  // mark: highlighted in the views
    VN_KEY_MARKS = 0x70       // mask of all marks
};

enum VN_SlopeFlag { VN_SLOPE_SET_BY_USER = 1, VN_SLOPE_SIDES_DIFFER = 2 };
