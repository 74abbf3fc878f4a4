#pragma once

#include <functional>

// Frames that aren't rendered but drawn as the views draw them: the sequence of VN_defaultControl, with its pictures' names
// and scripts.

// Calls draw(name of the frame's picture) for each frame until it answers false or the user presses all mouse buttons. The
// scene is at the frame then, and afterwards where it was. Frames that aren't saved stay on the screen until a click; of
// lines, the script after the frame runs also for them. False: it ended before the last frame was drawn
enum vn_DrawnFrames { VN_DRAWN_LINES, VN_DRAWN_PICTURES };
bool vn_eachDrawnFrame(vn_DrawnFrames kind, const std::function<bool(const char *name)> &draw);
