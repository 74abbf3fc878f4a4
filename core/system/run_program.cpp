/*
 * Runs a program, or a command line through the shell, and waits for it; -1 without a start.
 */
#include "core/system/child_process.h"
#include "core/system/process.h"

int VN_runProgram(const char *const *arguments)
{
    ChildProcess child;
    return child.start(arguments) ? child.wait() : -1;
}

int VN_system(const char *command)
{
    const char *const arguments[] = {"/bin/sh", "-c", command, nullptr};
    return command ? VN_runProgram(arguments) : -1;
}
