#pragma once

#include <sys/wait.h>

#include <cstdio>
#include <string>

#include "tests/built.h"
#include "tests/folder.h"

// The host program, and a folder for what it reads and writes
class HostProgram : public FolderTest
{
};

struct Outcome {
    int status; // below 0: ended by that signal
    std::string output;
};

// The host program as its user calls it, in a shell; `runner` is a program that starts it
inline Outcome lumahost(const std::string &arguments, const std::string &runner = "")
{
    FILE *program =
        popen(("exec " + runner + " " + built("lumahost") + " " + arguments + " 2>&1").c_str(), "r");
    Outcome run;
    for (int c = getc(program); c != EOF; c = getc(program))
        run.output += static_cast<char>(c);
    const int status = pclose(program);
    run.status = WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
    return run;
}
