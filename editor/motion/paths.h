#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct __VN_Model;
struct fcurve;
struct VN_Spline;

// Puts objects on paths. With a path curve, the object is at 0 % of the path at one frame and at 100 % at another. With
// a trajectory, the path has a point for each frame.

// Held chains below the object follow it to its place on the path.
void vn_itemPutOnPath(void *record, VN_GrafType type, __VN_Model *path);

// path null: keeps the path and only changes its times. newTiming false: existing keys are scaled to the new range.
// Returns false if the object has no path or both frames are the same.
bool vn_itemFollowPath(void *item, VN_GrafType type, __VN_Model *path, int start, int end, bool newTiming);

// Asks for the times in a dialog, and tells the user if the object can't follow a path. putOn 0: only changes the
// times; path is ignored.
void vn_itemSetPathTiming(void *item, VN_GrafType type, __VN_Model *path, int putOn);
// Gives the frames of the first and the last key, or the range of the scene if there are fewer than two keys.
void vn_pathFcurveFrameRange(const fcurve *pathFcv, int *start, int *end);

// ---- Trajectories

// Replaces the translation of the model by a trajectory. ask 1: asks for its first frame.
void vn_replaceAnyTranslationByExplPath(__VN_Model *model, __VN_Model *path, int ask);
// Replaces the model's translation curves by a trajectory. Returns its spline, which belongs to the new path, or null.
VN_Spline *vn_explPosFcvConvertToExplPath(__VN_Model *model);
