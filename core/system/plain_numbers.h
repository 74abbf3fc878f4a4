#pragma once

#include <locale.h>

// As long as it lives, printf, scanf, strtod and their kin write and read numbers with a point on its thread, whatever
// language the host has set, and strcasecmp goes by English letters. It stands where files are written or read, and where
// programs are told something: not round messages, which may open windows of the host.
class PlainNumbers
{
  public:
    PlainNumbers() : before(uselocale(plain())) {}
    ~PlainNumbers() { uselocale(before); }
    PlainNumbers(const PlainNumbers &) = delete;
    PlainNumbers &operator=(const PlainNumbers &) = delete;

  private:
    static locale_t plain()
    {
        static const locale_t made = newlocale(LC_ALL_MASK, "C", nullptr);
        return made;
    }

    const locale_t before;
};
