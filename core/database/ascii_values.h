#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_GrafType : int32_t;
struct __VN_Model;
struct fcurve;
struct VN_Vector;

// Values in text files of settings, where positions and numbers may be animated. The words are those of system/tokens.h.

// A position is fixed, or held by a constraint, of which the file keeps only type and name. The
// curves and the model have no place in the file.
int vn_newpositionAsciiRead(FILE *file, VN_Vector *position, fcurve **curve, __VN_Model **model, void *owner,
                            VN_GrafType type, fcurve **x, fcurve **y, fcurve **z);
int vn_positionAsciiWrite(FILE *file, const VN_Vector *position, fcurve *curve, __VN_Model *model,
                          void *constraint, VN_GrafType type, fcurve *x, fcurve *y, fcurve *z);

// A value, or a function curve in its place ("CURVE_TYPE ..."). The readers leave the word BEHIND the
// value current. Null destinations and slots: read and drop. readFirst 0: the first word is current.
int vn_valueAsciiRead(FILE *file, float *value, fcurve **slot, void *owner, int readFirst);
int vn_value3AsciiRead(FILE *file, float *a, float *b, float *c, fcurve **slotA, fcurve **slotB,
                       fcurve **slotC, void *owner);

// Always 1. A value with a curve is not written: no file of this system stores one so.
int VN_valueAsciiWrite(FILE *file, float value, const fcurve *curve);
int VN_value3AsciiWrite(FILE *file, float a, float b, float c, const fcurve *curveA, const fcurve *curveB,
                        const fcurve *curveC);
