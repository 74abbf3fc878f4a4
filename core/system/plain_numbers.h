#pragma once

#include <locale.h>

// While an object of this class exists, printf, scanf, strtod and the like use a decimal point on its thread, whatever
// locale the host has set, and strcasecmp compares English letters. Use it where files are read or written and where
// other programs get text, but not around messages: these may open windows of the host.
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
        static const locale_t englishLocale = newlocale(LC_ALL_MASK, "C", nullptr);
        return englishLocale;
    }

    const locale_t before;
};
