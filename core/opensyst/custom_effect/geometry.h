#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;

// Copies the points of one geometry to another of the same type. Returns false, without a change, if they don't match.
bool vn_cusTransferPoints(VN_ModelType type, void *from, void *to);

// Makes the visible shape the model's own. hierarchy 1: its descendants, too
void vn_cusTransferToData(__VN_Model *model, int hierarchy);
