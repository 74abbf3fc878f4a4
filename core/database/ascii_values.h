#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_GrafType : int32_t;
struct __VN_Model;
struct fcurve;
struct VN_Vector;

// Values in text files of settings, where positions and numbers may be animated. The words are those of system/tokens.h.

// A position is either fixed or held by a constraint. The file keeps only the type and the name of the
// constraint, and neither the curves nor the model.
int vn_newpositionAsciiRead(FILE *file, VN_Vector *position, fcurve **curve, __VN_Model **model, void *owner,
                            VN_GrafType type, fcurve **x, fcurve **y, fcurve **z);
int vn_positionAsciiWrite(FILE *file, const VN_Vector *position, fcurve *curve, __VN_Model *model,
                          void *constraint, VN_GrafType type, fcurve *x, fcurve *y, fcurve *z);

// A value, or a function curve in its place ("CURVE_TYPE ..."). Afterwards the current word is the one BEHIND the
// value. If the destination and the slot are null, the value is skipped. readFirst 0: the first word is current
// already.
int vn_valueAsciiRead(FILE *file, float *value, fcurve **slot, void *owner, int readFirst);
int vn_value3AsciiRead(FILE *file, float *a, float *b, float *c, fcurve **slotA = nullptr,
                       fcurve **slotB = nullptr, fcurve **slotC = nullptr, void *owner = nullptr);

// Always returns 1. A value that has a curve is not written, since no file of this system stores such values.
int VN_valueAsciiWrite(FILE *file, float value, const fcurve *curve);
int VN_value3AsciiWrite(FILE *file, float a, float b, float c, const fcurve *curveA, const fcurve *curveB,
                        const fcurve *curveC);
