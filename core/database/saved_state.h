#pragma once

#include <optional>
#include <string>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/anim/expression/users_values.h"
#include "core/database/known_files.h"
#include "core/database/known_values.h"
#include "core/database/scenefile/scene_digest.h"
#include "core/database/scenefile/unread_parts.h"
#include "core/system/vector.h"

struct VN_ElemDict;
struct __VN_Model;

// The state in which a scene was last loaded or saved. Which elements a save writes, and whether "Exit" has to ask, is
// found by comparing the scene with it, so commands needn't report their changes. It has hashes of what the files
// contain (scenefile/scene_digest.h). Values that each frame computes again don't count
// (scenefile/without_animation.h).

// A model that rests on a plane or is held by its limits, with its translations
struct vn_Rest {
    VN_Vector own;       // the user's, with which each evaluation begins
    VN_Vector left;      // the result of the last evaluation
    VN_Vector driven;    // in the last evaluation, after its curves or its path, before it was held
    VN_Vector shown;     // `left` with the axes that formulas have set
    // The model's plane or its limits have held it in the last evaluation; false: both are switched off
    bool isLaid;
    bool settles;        // the user has just moved it: `own` becomes the place where it comes to rest
    bool isMoved;        // the user has moved it since the last evaluation, according to the undo history
};
using vn_Rests = std::unordered_map<const __VN_Model *, vn_Rest>; // some of the models may be deleted

// For a parameter with a curve: its object, the type of the curve, and the value in the unit of the curve. The curve's
// address wouldn't do, since undo makes curves anew
using vn_AnimatedValue = std::tuple<const void *, int, float>;
using vn_AnimatedValues = std::vector<vn_AnimatedValue>;

// The frames to be rendered, which the user chooses; at first those of a new scene
struct vn_RenderedFrames {
    int first = 1, last = 100;
    bool operator==(const vn_RenderedFrames &) const = default;
};

// The state in which a scene was last loaded or saved. From `evaluatedAt` on: what else is remembered of it
struct vn_SavedState {
    // The setup file's sections about the editor, as text. Programs without an editor only copy them
    std::string editorSetup;

    // The setup file as it was last loaded or saved, and what the editor would have written then. The two differ if the
    // file comes from a screen of another size, or from a program without an editor
    std::string setupFile, setupHere;

    // Empty: unknown, as in programs without an editor before their first save
    std::optional<vn_SceneDigest> digest;
    bool hasCutFiles = false; // some of the loaded files were incomplete
    vn_KnownValues values;
    vn_KnownFiles files;
    vn_UnreadParts unread;

    std::optional<float> evaluatedAt;  // in seconds: when the whole scene was last evaluated
    vn_AnimatedValues evaluatedValues; // what that gave, without values that the user has set
    bool hasNewValues = false;         // evaluatedValues is outdated, and the user has set no values since
    vn_Rests rests;
    std::unordered_map<const __VN_Model *, std::pair<float, std::vector<float>>>
        unkeyedPoints;              // points of models without keys (unkeyed_points.cpp)
    vn_ChangedValues changedValues; // values to which expressions add
    vn_RenderedFrames wholeFilm;    // a choice that means the whole scene, also after its length has changed
};

vn_SavedState &vn_savedState(VN_ElemDict *dict);             // created by the first call
vn_KnownValues *vn_trackedValues(const VN_ElemDict *dict);   // null: values aren't tracked
void vn_savedStateForget(VN_ElemDict *dict);                 // call it when the scene is emptied or deleted
