#pragma once

#include <functional>

// Sequences that are drawn like views, not rendered: the frames of VN_defaultControl, with its picture names and
// scripts.

// Calls draw(name of the frame's picture) for each frame until it returns false or the user stops the sequence.
// The scene is evaluated at the frame, and restored afterwards. If frames aren't saved, the last one stays on the
// screen until a click; for line drawings the script after a frame runs even then. False: it ended before the last
// frame
enum vn_DrawnFrames { VN_DRAWN_LINES, VN_DRAWN_PICTURES };
bool vn_eachDrawnFrame(vn_DrawnFrames kind, const std::function<bool(const char *name)> &draw);

// Whether the user stops the sequence now, which is told. Also for use while a frame is drawn
bool vn_userStopsSequence();
