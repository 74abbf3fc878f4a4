#pragma once

#include <optional>

#include "core/model/history/hand_values.h"

// Create one before the scene is evaluated at other frames. At the end it evaluates the current frame again, and gives
// back the values that the user has set there without a key.
class vn_BackToPresentFrame
{
  public:
    vn_BackToPresentFrame();
    ~vn_BackToPresentFrame();
    vn_BackToPresentFrame(const vn_BackToPresentFrame &) = delete;

  private:
    const int frame;
    // None: the scene was evaluated at another frame, as while recorded frames are played
    std::optional<history::HandValues> values;
};

// For commands that have changed curves or anything else: evaluates the current frame again. Keeps the values that the
// user had set there without a key before the command
void vn_evaluatePresentFrame();

// For loads, after which models rest on their plane where the files place them, and not as if the user had just moved
// them. isAdded: to a scene that was open before, which keeps its values without a key
void vn_evaluateLoaded(bool isAdded);
