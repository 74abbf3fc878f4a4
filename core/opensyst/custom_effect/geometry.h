#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;

// From one geometry of the type to another with the same points. False: they aren't the same, and nothing was done
bool vn_cusTransferPoints(VN_ModelType type, void *from, void *to);

// What is seen now becomes the model's own shape; 1: of all below it too
void vn_cusTransferToData(__VN_Model *model, int hierarchy);
