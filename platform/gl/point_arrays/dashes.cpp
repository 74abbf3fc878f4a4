/*
 * Finds a window's dash pattern and the length of line before each step, so that dashes run on
 * smoothly although the parts of a course are measured by several threads.
 */
#include "platform/gl/point_arrays/parts.h"

#include <algorithm>

namespace gl
{

uint16_t dashesOf(const Window &window)
{
    const auto style = screen().lineStyles.find(window.lineStyle);
    return window.lineStyle && style != screen().lineStyles.end() ? style->second : SOLID_LINE;
}

void addLengths(Part &part, const NumberedPoints &placed)
{
    // The additional last entry is the length at the end of the part, from which joinLengths
    // carries on.
    part.phases.resize(part.size() + 1);
    unsigned length = 0;
    for (size_t i = 0; i < part.size(); i++) {
        part.phases[i] = length;
        if (Segment segment; placed.segment(part.from + i, segment))
            length += static_cast<unsigned>(lengthOf(segment.from, segment.end));
        else if (part.draw->course[part.from + i] < 0)
            length = 0;
    }
    part.phases.back() = length;
}

void joinLengths(std::vector<Part> &parts)
{
    unsigned before = 0;
    for (Part &part : parts) {
        if (part.phases.empty())
            continue;
        const int32_t *const course = part.draw->course + part.from;
        const auto end = static_cast<size_t>(
            std::find_if(course, course + part.size(), [](int32_t number) { return number < 0; }) - course);
        // Steps up to the first -1 continue the line of the part before: if that ended at 7,
        // phases 0, 3 become 7, 10. Later lines start at 0 by themselves, and a part from step 0
        // begins a new draw.
        for (size_t i = 0; i <= end && part.from; i++)
            part.phases[i] += before;
        before = part.phases.back();
    }
}

} // namespace gl
