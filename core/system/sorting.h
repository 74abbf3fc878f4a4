#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

// ascending, last included; data may be null; record 1 notes exchanges
void VN_quicksort(int *keys, void **data, int first, int last, int record);
int VN_swapGet(int *a, int *b); // next recorded exchange, 0 none left
void VN_swapDispose();          // forgets the record
void VN_srand48(int seed);      // as POSIX srand48: textures depend on the same numbers
double VN_drand48();            // 0 <= x < 1
