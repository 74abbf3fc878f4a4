#pragma once

#include <exception>

namespace gl
{

// Thrown by qread, and by loops that ask for ever, when nothing can come any more: without a display.
struct NoInput : std::exception {
    const char *what() const noexcept override { return "input is awaited where none can come"; }
};

} // namespace gl
