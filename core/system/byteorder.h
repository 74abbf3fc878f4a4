#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Dvector;
struct VN_FbndChunk;
struct VN_Fcoor2D;
struct VN_FileChunk;
struct VN_Hvector;
struct VN_IbndChunk;
struct VN_LineChunk;
struct VN_RGB;
struct VN_RGBA;
struct VN_Vector;

size_t VN_byteswap_fread(void *items, size_t size, size_t count, FILE *file); // see top

// leaves items in host order
size_t VN_byteswap_fwrite(const void *items, size_t size, size_t count, FILE *file);
size_t VN_float_fread(float *items, size_t size, size_t count, FILE *file); // size 4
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
size_t VN_FileChunk_fread(VN_FileChunk *items, size_t size, size_t count, FILE *file);
size_t VN_FileChunk_fwrite(const VN_FileChunk *items, size_t size, size_t count, FILE *file);
size_t VN_LineChunk_fread(VN_LineChunk *items, size_t size, size_t count, FILE *file);
size_t VN_FbndChunk_fread(VN_FbndChunk *items, size_t size, size_t count, FILE *file);
size_t VN_IbndChunk_fread(VN_IbndChunk *items, size_t size, size_t count, FILE *file);
void VN_swap2byte(void *value); // reverses in place, whatever the host
void VN_swap4byte(void *value);
