#pragma once

#include <string>

#include "platform/hostkit/image.h"

class DK_Tool;

// A frame as the tool's user wants it: what lies beside a chosen part is empty. Not filled: it could not be rendered
DK_Image renderFrame(DK_Tool &tool, float time);

// Puts the depths of that frame, the last one, there: a row for each of the picture's, from the top down. Nothing when the
// tool has written none. Answers where they are. Failure: they can't be written
std::string moveDepths(DK_Tool &tool, float time, const std::string &place);
