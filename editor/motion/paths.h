#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct __VN_Model;
struct fcurve;
struct VN_Spline;

// Objects get on paths: a path curve has them at 0 % in one frame and at 100 % in another one, a trajectory has a point for
// each frame.

// Chains that are held come along to where the path has the object
void vn_itemPutOnPath(void *item, VN_GrafType type, __VN_Model *path);

// path null: new times on the path it has. newTiming 0: keys that are there keep their proportions. 0 refused: no path, or
// both frames are one
int vn_itemFollowPath(void *item, VN_GrafType type, __VN_Model *path, int start, int end, int newTiming);

// By the path timing dialog, which tells what is in the way. putOn 0: asks for new times, path unused
void vn_itemSetPathTiming(void *item, VN_GrafType type, __VN_Model *path, int putOn);
void vn_pathFcurveFrameRange(const fcurve *pathFcv, int *start, int *end); // the scene's with less than two keys

// ---- Trajectories

// One takes the place of what moves the model. ask 1: first frame by dialog
void vn_replaceAnyTranslationByExplPath(__VN_Model *model, __VN_Model *path, int ask);
VN_Spline *vn_explPosFcvConvertToExplPath(__VN_Model *model); // of its translation curves; owned by the new path; null: none
