#pragma once

#include <stdint.h>

// PackBits, the packing of PICT and TIFF pictures: a header byte h, then h + 1 bytes as they are (0 to 127), or one
// byte to be repeated 1 - h times (-1 to -127).

// Returns the packed length. *output holds count + count / 3 + 2 bytes; null: it is allocated, and the caller frees
// it.
int64_t vn_packBit(uint8_t **output, const uint8_t *input, int64_t count);

// Ends with the input or when the output is full; what is missing stays as it was. Always 0
int vn_unPackBit(uint8_t *output, int64_t size, const uint8_t *input, int64_t packedLength);
