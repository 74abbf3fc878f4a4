#pragma once

#include <stdint.h>

// PackBits, the run-length encoding of PICT and TIFF pictures. Each packet begins with a signed byte h: from 0 to 127
// it is followed by h + 1 bytes to copy, from -1 to -127 by one byte to repeat 1 - h times.

// Returns the packed length. *output must have room for count + count / 3 + 2 bytes; if it is null, it is allocated,
// and the caller frees it.
int64_t vn_packBit(uint8_t **output, const uint8_t *input, int64_t count);

// Stops at the end of the input or when the output is full; bytes without input don't change. Always returns 0
int vn_unPackBit(uint8_t *output, int64_t size, const uint8_t *input, int64_t packedLength);
