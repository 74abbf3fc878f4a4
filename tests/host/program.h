#pragma once

#include <sys/wait.h>

#include <cstdio>
#include <string>

#include "tests/built.h"
#include "tests/folder.h"

// Runs the host program, in a temporary folder for its files
class HostProgram : public FolderTest
{
};

struct Outcome {
    int status; // the exit status; below 0: ended by this signal
    std::string output;
};

// Runs the host program in a shell, as its user does; `runner` is a program that starts it
inline Outcome lumahost(const std::string &arguments, const std::string &runner = "")
{
    FILE *program =
        popen(("exec " + runner + " " + built("lumahost") + " " + arguments + " 2>&1").c_str(), "r");
    Outcome outcome;
    for (int c = getc(program); c != EOF; c = getc(program))
        outcome.output += static_cast<char>(c);
    const int status = pclose(program);
    outcome.status = WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
    return outcome;
}
