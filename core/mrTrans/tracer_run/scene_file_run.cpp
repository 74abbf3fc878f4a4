// Runs a tracer that reads a scene file, for programs without a screen. Its messages go to the program's own output.

#include <unistd.h>

#include <chrono>
#include <future>
#include <vector>

#include "core/mrTrans/tracer_run.h"
#include "core/mrTrans/tracer_run/pipe.h"
#include "core/mrTrans/tracer_run/text_limit.h"
#include "core/system/child_process.h"
#include "core/system/pipeio.h"

using namespace std::chrono_literals;

static void relayText(int from, int to, const std::atomic<int32_t> &stop)
{
    PipeReader reader(from, stop);
    vn_TracerTextLimit limit;
    char text[4096];
    while (const size_t length = reader.readSome(text, sizeof text)) {
        const size_t passed = limit.count(length);
        int lastCount = 0;
        for (size_t nbWritten = 0; nbWritten < passed; nbWritten += size_t(lastCount))
            if (VN_pipeioWrite(to, text + nbWritten, int(passed - nbWritten), &lastCount) < 0 ||
                lastCount <= 0)
                break; // the output was closed
        if (passed > 0 && limit.isReached())
            vn_TracerTextLimit::tell();
    }
}

int vn_mrRunOnFile(const std::vector<std::string> &words)
{
    std::vector<const char *> arguments;
    for (const std::string &word : words)
        arguments.push_back(word.c_str());
    arguments.push_back(nullptr);

    Pipe input, output, errors;
    ChildProcess tracer;
    tracer.setApart(); // the first Ctrl-C lets the tracer complete the current frame
    if (!input.make() || !output.make() || !errors.make())
        return -1;
    input.closeWriteEnd(); // the tracer reads the file instead
    if (!tracer.start(arguments.data(), {{input.readEnd, STDIN_FILENO},
                                         {output.writeEnd, STDOUT_FILENO},
                                         {errors.writeEnd, STDERR_FILENO}}))
        return -1;
    output.closeWriteEnd(); // only this process's copies: the pipes end with the tracer
    errors.closeWriteEnd();

    std::atomic<int32_t> stop = 0;
    const std::future<void> readers[] = {
        std::async(std::launch::async, [&] { relayText(output.readEnd, STDOUT_FILENO, stop); }),
        std::async(std::launch::async, [&] { relayText(errors.readEnd, STDERR_FILENO, stop); })};
    const int status = tracer.wait();

    // A process that the tracer has started may keep the pipes open.
    const auto deadline = std::chrono::steady_clock::now() + 2s;
    for (const std::future<void> &reader : readers)
        reader.wait_until(deadline);
    stop = 1;
    return status;
}
