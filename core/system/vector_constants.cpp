#include "core/system/vector.h"
