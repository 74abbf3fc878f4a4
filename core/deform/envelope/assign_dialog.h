#pragma once

#include <stdint.h>

enum VN_AssMthd : int32_t;

// How the points of an envelope are given to joints, which may change VN_AssgnJntsDefNb. levels: how deep the skeleton
// goes, and what the user makes of it; null: it is bound already
VN_AssMthd vn_askAssignment(int *levels);
