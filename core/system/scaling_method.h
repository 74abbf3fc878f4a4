#pragma once

#include <stdint.h>

// How the scaling of a model acts on the models below it: see transform.h
enum VN_ScalingMethod : int32_t { VN_SCALING_DEFAULT, VN_SCALING_CLASSICAL };
