#pragma once

#include <exception>

namespace gl
{

// Thrown by qread, and by endless query loops, if no more input can come, since there is no display.
struct NoInput : std::exception {
    const char *what() const noexcept override { return "input is awaited where none can come"; }
};

} // namespace gl
