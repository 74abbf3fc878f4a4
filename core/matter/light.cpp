#include "core/matter/light.h"

#include "core/graphic/graflist.h"

VN_GrafType VN_lightGetGrafType(light *light)
{
    switch (light->type) {
    case VN_LIGHT_POINT:
        return VN_GRAF_POINT;
    case VN_LIGHT_INFINITE:
        return VN_GRAF_INFINITE;
    case VN_LIGHT_SUN:
        return VN_GRAF_SUN;
    default:
        return VN_GRAF_SPOT;
    }
}
