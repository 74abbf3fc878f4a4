#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/database/saved_state.h"
#include "core/model/history/hand_values.h"
#include "core/model/history/scene_changes.h"
#include "core/model/history/selection.h"
#include "core/model/history/state.h"
#include "core/model/schematic.h"

// A step of the undo history (core/model/history.cpp), for the functions that replay it.

namespace history
{

// Every step also holds where the boxes of the schematic stood before it
struct Step {
    std::string name;
    std::vector<std::unique_ptr<State>> states;
    std::vector<std::unique_ptr<State>> newObjects; // these come before all other states
    std::unique_ptr<SceneChanges> sceneChanges; // changes that the states don't hold; null: none
    vn_SchematicLayout layout;
    std::optional<Selection> selectedBefore, selectedAfter; // only for the step of a command
    std::optional<HandValues> handValuesBefore, handValuesAfter;
    std::optional<int> frameBefore, frameAfter; // only for commands; undo changes the frame if they differ
    std::vector<vn_MovedNumbers> movedByTime;   // only for a command
    std::optional<vn_Rests> rests;              // only for a command: where models on planes started
    size_t bytes = 0;
};

Step *stepToReplay(bool redo); // null: there is nothing to undo or redo
void countReplayed(bool redo); // the step can now be replayed in the other direction
void copySettingsBefore();     // keeps settings, to find out later what the command has changed
void dropSettingsBefore();     // stops looking for such changes
const HandValues *handValuesBeforeCommand(); // null: no command is under way

} // namespace history
