#pragma once

#include <stdint.h>

// How often VN_malloc and its kin have refused something to anybody. Work that goes on without what it didn't get finds out
// by it whether all is there.
int64_t vn_memoryRefusals();
void vn_noteMemoryRefusal(); // one that came as std::bad_alloc, where whoever catches it lets others go on
