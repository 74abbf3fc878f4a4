/*
 * Computes where a lens starts and stops being sharp, and where blur is complete, by way of the
 * hyperfocal distance. vn_lensFocus works in inches and returns its distances in feet, while
 * largestConfusion stays in inches.
 */
#include "core/matter/camera/lens.h"

#include <stdlib.h>

#include <algorithm>

#include "core/system/tokens.h"

static constexpr float FARTHEST = 32000;

// 50 mm is 1.97 inches, so at f-stop 2 and a circle of 0.001 this gives about 1940 inches.
static float hyperfocal(float length, float stop, float confusion)
{
    return length * length / (stop * confusion);
}

vn_LensFocus vn_lensFocus(float millimetres, float stop, float feet)
{
    const char *wanted = getenv("VN_DOF_COC");
    const float typed = wanted ? vn_textToFloat(wanted) : 0, sharp = typed > 0 ? typed : 0.001f;
    // In inches, like all lengths below
    const float length = std::max(millimetres, 0.001f) * 0.0394f, distance = feet * 12;
    stop = std::max(stop, 0.001f);

    const auto farAt = [=](float far) { return far * distance / (far - distance - length) / 12; };
    const float hyperfocalDistance = hyperfocal(length, stop, sharp);
    vn_LensFocus focus;
    focus.near =
        std::max(hyperfocalDistance * distance / (hyperfocalDistance + distance - length) / 12, 0.00001f);
    focus.far = farAt(hyperfocalDistance);
    // Focusing at 200 feet with that lens makes farAt's divisor negative, and so the limit too.
    // The negation also catches NaN.
    if (!(focus.far >= focus.near))
        focus.far = FARTHEST; // everything behind is sharp

    // With a larger circle of confusion the far limit would be beyond infinity
    const float largest = length * length / (stop * std::max(distance + length, 0.001f));
    focus.largestConfusion = std::clamp(largest, 0.000001f, 0.1f);
    // 85% of the largest circle keeps farAt's divisor above zero, unless the clamp has raised it.
    focus.outOfFocus = farAt(hyperfocal(length, stop, 0.85f * focus.largestConfusion));
    if (!(focus.outOfFocus >= focus.far))
        focus.outOfFocus = focus.far + 0.001f;
    return focus;
}
