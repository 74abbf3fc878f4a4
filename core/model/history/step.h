#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/database/saved_state.h"
#include "core/model/history/hand_values.h"
#include "core/model/history/net.h"
#include "core/model/history/selection.h"
#include "core/model/history/state.h"
#include "core/model/schematic.h"

// A step of the undo history (core/model/history.cpp), for those who replay it.

namespace history
{

// With where the boxes of the schematic stood before it, whatever it did to them
struct Step {
    std::string name;
    std::vector<std::unique_ptr<State>> states;
    std::vector<std::unique_ptr<State>> made; // objects: they come before all other states
    std::unique_ptr<Net> net; // what the states don't hold; null: nothing
    vn_SchematicPlaces places;
    std::optional<Selection> selectedBefore, selectedAfter; // of a command's step
    std::optional<HandValues> givenBefore, givenAfter;
    std::optional<int> frameBefore, frameAfter; // likewise: undo goes back only where they differ
    std::vector<vn_MovedNumbers> movedByTime;   // likewise
    std::optional<vn_Rests> rests;              // likewise: before it; where models on planes come from
    size_t bytes = 0;
};

Step *stepToReplay(bool redo); // null: nothing is left
void countReplayed(bool redo); // from now on the other direction has it
void copySettingsBefore();     // what the command changes from now on is measured by them
void dropSettingsBefore();     // it isn't measured

} // namespace history
