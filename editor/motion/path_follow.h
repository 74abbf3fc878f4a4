#pragma once

#include "core/model/graflist.h"

struct __VN_Model;
struct fcurve;

// The same with a path curve, which has it at 0 % in one frame and at 100 % in the other. path null: new times on the
// path it has. newTiming 0: keys that are there keep their proportions. 0 refused: no path, or both frames are one
int vn_itemFollowPath(void *item, VN_GrafType type, __VN_Model *path, int start, int end, int newTiming);

// By the path timing dialog, which tells what is in the way. putOn 0: asks for new times, path unused
void vn_itemSetPathTiming(void *item, VN_GrafType type, __VN_Model *path, int putOn);
void vn_pathFcurveFrameRange(const fcurve *pathFcv, int *start,
                             int *end);     // the scene's with less than two keys
