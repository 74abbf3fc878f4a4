#pragma once

#include <fenv.h>

#ifdef __SSE__
#include <xmmintrin.h>
#endif

namespace irix
{

// Programs may enable floating-point exceptions, change the rounding, or treat tiny numbers as 0. While a PlainFloats
// lives, its thread has the default settings, and so have threads that it starts. Then the former settings are
// restored.
class PlainFloats
{
  public:
    PlainFloats() : isOther(!isPlain())
    {
        if (isOther) {
            fegetenv(&former);
            fesetenv(FE_DFL_ENV);
        }
    }
    ~PlainFloats()
    {
        if (isOther)
            fesetenv(&former);
    }
    PlainFloats(const PlainFloats &) = delete;
    PlainFloats &operator=(const PlainFloats &) = delete;

  private:
    // A fast test for the usual case, since small calls come by the million.
    static bool isPlain()
    {
#ifdef __SSE__
        constexpr unsigned faults = 0x3f, plain = 0x1f80;
        return (_mm_getcsr() & ~faults) == plain;
#else
        return false;
#endif
    }

    const bool isOther;
    fenv_t former;
};

} // namespace irix
