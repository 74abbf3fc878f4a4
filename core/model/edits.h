#pragma once

#include <stdint.h>

// Counts the edits of all scenes: of objects, f-curves, and of what is hidden. Selecting objects and evaluating another
// frame are no edits. Pictures of several frames, such as recorded playbacks, are outdated after an edit.

void vn_countEdit(); // at the end of each command, this is done anyway. From any thread
uint32_t vn_nbEdits();
