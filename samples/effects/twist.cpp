// An effect in a shared object: twists a model about its vertical axis, the more the higher a point is

#include <cmath>
#include <cstring>
#include <vector>

#include "sceneapi/effect.h"

// Copies a model's vertices into an array, turns each about the y axis in place and writes the
// array back. valueOf searches the context's linked list by name and gives 0 if the name is
// absent, so that a missing angle leaves the shape unchanged.
static double valueOf(const __VN_CustomContext *context, const char *name)
{
    custom_value_struct *value = nullptr;
    QLN_customContextGetCustomValueList(context, &value);
    while (value && strcmp(value->name, name) != 0)
        value = value->next;
    return value ? value->fvalue : 0;
}

extern "C" int twist(const __VN_CustomContext *context)
{
    QLN_Scene scene;
    QLN_Elem model;
    int count;
    if (QLN_sceneGetCurrent(&scene) || QLN_customContextGetResults(context, 1, &model) ||
        QLN_modelGetNbVertices(&scene, &model, &count))
        return QLN_EFFECT_FATAL;

    std::vector<QLN_DVector> points(static_cast<size_t>(count));
    if (QLN_modelGetVertices(&scene, &model, QLN_GEOM_CURRENT, /*index=*/0, count, points.data()))
        return QLN_EFFECT_FATAL;
    const double anglePerUnit = valueOf(context, "angle") * M_PI / 180;
    for (QLN_DVector &point : points) {
        // The old x is kept because point.x is overwritten before point.z needs it. With an angle
        // of 90 degrees per unit, the point (1, 1, 0) becomes (0, 1, -1).
        const double angle = anglePerUnit * point.y, x = point.x;
        point.x = x * std::cos(angle) + point.z * std::sin(angle);
        point.z = point.z * std::cos(angle) - x * std::sin(angle);
    }
    return QLN_modelSetVertices(&scene, &model, QLN_GEOM_CURRENT, /*index=*/0, count, points.data())
               ? QLN_EFFECT_FATAL
               : QLN_EFFECT_FINE;
}
