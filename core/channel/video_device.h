#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_ElemDict;

void vn_dialogRecordAbekas();
void vn_dialogGrabAbekas();
void vn_dialogRecordAccom();
void vn_dialogGrabAccom();
void vn_dialogSolitaire();                         // film recorder
int vn_elemIsSirius(VN_ElemDict *dict, int index); // 1 = the 2D texture shows live video
void vn_siriusSetMatrix();                         // video matrix into the texture matrix
void vn_siriusResetMatrix(int texture);            // acts for 1 only
