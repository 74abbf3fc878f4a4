#pragma once

#include <gtest/gtest.h>
#include <locale.h>
#include <stdlib.h>

#include <string>

// While an object of this class lives, the process has a decimal comma, as a host has for users of some languages. The
// locale is made here, with this comma and nothing else.
class CommaLocale
{
  public:
    CommaLocale()
    {
        const std::string folder = testing::TempDir() + "locales";
        const std::string make =
            "mkdir -p " + folder +
            " && printf 'LC_NUMERIC\\ndecimal_point \",\"\\nthousands_sep \"\"\\ngrouping -1\\n" +
            "END LC_NUMERIC\\n' > " + folder + "/source && localedef -c -i " + folder +
            "/source -f ANSI_X3.4-1968 " + folder + "/comma >/dev/null 2>&1";
        setenv("LOCPATH", folder.c_str(), 1);
        (void)!system(make.c_str()); // localedef warns, and then returns an error status
        isMade = setlocale(LC_NUMERIC, "comma") && std::string(",") == localeconv()->decimal_point;
    }
    ~CommaLocale()
    {
        setlocale(LC_NUMERIC, "C");
        unsetenv("LOCPATH");
    }
    CommaLocale(const CommaLocale &) = delete;

    bool isMade; // false where the locale can't be made
};
