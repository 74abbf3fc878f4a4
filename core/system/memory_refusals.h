#pragma once

#include <stdint.h>

// How often VN_malloc and the like have returned null for lack of memory, in the whole process. Code that goes on
// without that memory compares this number before and after its work to find out whether anything is missing.
int64_t vn_memoryRefusals();
void vn_noteMemoryRefusal(); // call this where std::bad_alloc is caught and the work goes on
