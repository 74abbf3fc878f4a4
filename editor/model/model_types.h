#pragma once

#include <stdint.h>

#include "core/model/model_types.h"

using QLN_GeomType = VN_GeomType;

// the picked point, its line along U, along V
enum VN_TagType : int32_t { VN_TAGTYPE_POINT, VN_TAGTYPE_U, VN_TAGTYPE_V };
using QLN_CoordSys = VN_CoordSys;
