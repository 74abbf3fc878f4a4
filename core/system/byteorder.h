#pragma once

#include <stddef.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_FileChunk;

// Numbers in binary files are big-endian, floats IEEE 754. All of them are read and written by these functions, those
// of element files through binary_file.h, which uses them. Arguments and results are those of fread and fwrite: `size`
// is the size of one item, the result the number of whole items. Writing doesn't change the caller's items.

// For numbers, `size` is their width: 2, 4 or 8. Items of any other size are bytes, whose order stays. So write a block
// of bytes with size 1: as one item of 2, 4 or 8 bytes it would be reversed.
size_t VN_byteswap_fread(void *items, size_t size, size_t count, FILE *file);
size_t VN_byteswap_fwrite(const void *items, size_t size, size_t count, FILE *file);

size_t VN_float_fread(float *items, size_t size, size_t count, FILE *file);
size_t VN_double_fread(double *items, size_t size, size_t count, FILE *file);

size_t VN_Vector_fread(VN_Vector *items, size_t size, size_t count, FILE *file);
size_t VN_Vector_fwrite(const VN_Vector *items, size_t size, size_t count, FILE *file);
size_t VN_3doubles_fread(VN_Dvector *items, size_t size, size_t count, FILE *file);
size_t VN_3doubles_fwrite(const VN_Dvector *items, size_t size, size_t count, FILE *file);
size_t VN_Hvector_fread(VN_Hvector *items, size_t size, size_t count, FILE *file);
size_t VN_Hvector_fwrite(const VN_Hvector *items, size_t size, size_t count, FILE *file);
size_t VN_RGB_fread(VN_RGB *items, size_t size, size_t count, FILE *file);
size_t VN_RGB_fwrite(const VN_RGB *items, size_t size, size_t count, FILE *file);
size_t VN_RGBA_fread(VN_RGBA *items, size_t size, size_t count, FILE *file);
size_t VN_RGBA_fwrite(const VN_RGBA *items, size_t size, size_t count, FILE *file);
size_t VN_Matrix_fread(float (*items)[4][4], size_t size, size_t count, FILE *file); // pass &matrix
size_t VN_Matrix_fwrite(const float (*items)[4][4], size_t size, size_t count, FILE *file);
size_t VN_Fcoor2D_fread(VN_Fcoor2D *items, size_t size, size_t count, FILE *file);
size_t VN_Fcoor2D_fwrite(const VN_Fcoor2D *items, size_t size, size_t count, FILE *file);

// The header of all files. byteorder_records.h handles further headers that some kinds of files have
size_t VN_FileChunk_fread(VN_FileChunk *items, size_t size, size_t count, FILE *file);
size_t VN_FileChunk_fwrite(const VN_FileChunk *items, size_t size, size_t count, FILE *file);

// From a file descriptor. Calls `read` once and returns its result: BYTES, 0 at the end, -1 on failure.
ssize_t VN_byteswap_read(int descriptor, void *items, size_t size, size_t count);
ssize_t VN_float_read(int descriptor, float *items, size_t size, size_t count);
ssize_t VN_double_read(int descriptor, double *items, size_t size, size_t count);

// Converts one record between file order and host order, in both directions.
void VN_fix_VN_FileChunk(VN_FileChunk *chunk);

// Reverse the bytes in place on any host: for the headers of foreign picture formats.
void VN_swap2byte(void *value);
void VN_swap4byte(void *value);
void VN_swap8byte(void *value);
