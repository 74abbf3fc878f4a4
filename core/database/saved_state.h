#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "core/anim/expression/users_values.h"
#include "core/database/known_files.h"
#include "core/database/known_values.h"
#include "core/database/scenefile/scene_digest.h"
#include "core/database/scenefile/unread_parts.h"
#include "core/system/vector.h"

struct VN_ElemDict;
struct __VN_Model;

// Translations of a model that rests on a plane
struct vn_Rest {
    VN_Vector own, left; // where each evaluation begins, and where the last one has left it
    bool isLaid;         // by its plane, in the last evaluation; else it is let go
    bool settles;        // the user has just put it there: its own place is where it comes to lie
    bool isMoved;        // by the user since the last evaluation, as undo has noted
};
using vn_Rests = std::unordered_map<const __VN_Model *, vn_Rest>; // some may have gone

// What the files of a scene say, as it was loaded or saved last, and how it may have left that.

struct vn_SavedState {
    // Sections of the setup file that are about the editor, as they stand there. Programs without one only pass them on
    std::string editorSetup;

    // The setup file as it was loaded or saved last, and what the editor would write in its place since then. They differ
    // where the file comes from a screen of another size, or from a program without an editor
    std::string setupFile, setupHere;

    // Nothing: nobody knows, as in programs without an editor before their first save
    std::optional<vn_SceneDigest> digest;
    bool hasCutFiles = false; // some of what was loaded could only be read in part
    vn_KnownValues values;
    vn_KnownFiles files;
    vn_UnreadParts unread;

    std::optional<float> evaluatedAt; // seconds: the time at which the scene was evaluated last, as a whole
    std::optional<float> wholeEvaluatedAt; // likewise, also outside of the dope sheet's zone
    vn_Rests rests;
    vn_ChangedValues changedValues; // by formulas that add to them
};

vn_SavedState &vn_savedState(VN_ElemDict *dict);             // made when it is first asked for
vn_KnownValues *vn_savedStateKnown(const VN_ElemDict *dict); // null: nobody asks
void vn_savedStateForget(VN_ElemDict *dict);                 // the scene was emptied, or is gone
