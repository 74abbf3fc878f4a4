#pragma once

#include <string>

#include "platform/hostkit/image.h"

class DK_Tool;

// Renders a frame in full size; outside a sub-region, the picture is empty. The result isn't filled if the frame can't
// be rendered.
DK_Image renderFrame(DK_Tool &tool, float time);

// Moves the depths of the frame, the last one rendered, to the file `target`: one row for each row of the picture, from
// the top down. Returns `target`, or "" if the tool has written no depths. Throws Failure if they can't be written.
std::string moveDepths(DK_Tool &tool, float time, const std::string &target);
