#pragma once

#include <fenv.h>

#ifdef __SSE__
#include <xmmintrin.h>
#endif

namespace irix
{

// Programs may trap faults of floating-point numbers, round in another direction or take tiny numbers for 0. While one of these
// lives, the thread computes plainly, and so do those that it starts. Then it is as it was before.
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
    // Mostly it is, and small calls come by the million.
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
