#pragma once

#include <algorithm>
#include <gtest/gtest.h>
#include <string>

#include "core/database/playctrl.h"
#include "core/database/setupfile.h"
#include "core/model/history.h"
#include "core/model/present_frame.h"
#include "core/system/thread.h"
#include "tests/database/differing.h"

// All that a command may leave behind: what a save would write, the user's settings, and the frame
class Traces
{
  public:
    Traces()
    {
        vn_evaluatePresentFrame(); // as for each picture that the user sees
        scene = vn_sceneDigest(VN_elemDicts[VN_procData->dictIndex]);
    }

    // The names of what differs now; empty: nothing
    std::string differing() const
    {
        const Traces now;
        const bool isSetOtherwise = !std::ranges::equal(settings.values, now.settings.values);
        return ::differing(VN_elemDicts[VN_procData->dictIndex], scene, now.scene) +
               (isSetOtherwise ? " settings" : "") + (frame == now.frame ? "" : " frame");
    }

  private:
    vn_SceneDigest scene;
    const VN_ScenePreferences settings = VN_scenePreferencesGet();
    const int frame = VN_frameCurrent;
};

enum CommandResult { SAVED_CHANGE, UNSAVED_CHANGE }; // no save writes which points and keys are tagged

// All that is done while it lives becomes one step of the undo history, as for each action of a user. Then it is undone
// and redone: undo must bring back all that was there before, and redo what the command has made of it. What changes
// nothing must not become a step.
class OneCommand
{
  public:
    explicit OneCommand(CommandResult expected = SAVED_CHANGE)
        : result(expected), steps(vn_historySteps()), opened(vn_historyBeginCommand("Test"))
    {
    }
    ~OneCommand()
    {
        if (!opened)
            return;
        vn_historyEndCommand();
        if (vn_historySteps() <= steps)
            return;
        const Traces after;
        EXPECT_TRUE(result == UNSAVED_CHANGE || !before.differing().empty()) << "undo would do nothing";
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        EXPECT_EQ("", before.differing()) << "after undo";
        EXPECT_EQ(1, VN_historyUndoRedo(VN_REDO));
        EXPECT_EQ("", after.differing()) << "after redo";
    }
    OneCommand(const OneCommand &) = delete;

  private:
    const Traces before;
    const CommandResult result;
    const int steps;
    const bool opened;
};

template <class Act>
auto inOneCommand(Act act, CommandResult expected = SAVED_CHANGE)
{
    const OneCommand command(expected);
    return act();
}
