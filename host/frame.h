#pragma once

#include "platform/hostkit/image.h"

class DK_Tool;

// A frame as the tool's user wants it: what lies beside a chosen part is empty. Not filled: it could not be rendered
DK_Image renderFrame(DK_Tool &tool, float time);
