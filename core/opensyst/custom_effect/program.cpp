/*
 * Runs an effect's program as a child process and exchanges data with it under a time limit.
 * start() connects its standard input and output, and callers then call beginExchange() before
 * they send or read. send() and the read callback of the stream both wait in waitFor(), which also
 * collects output during sending, so that two full buffers can't block each other. A timeout or
 * failed transfer sets isLost, after which sending and reading fail at once.
 */
#include "core/opensyst/custom_effect/program.h"

#include <errno.h>
#include <fcntl.h>
#include <math.h>
#include <poll.h>
#include <stdlib.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "core/system/tokens.h"

// A steady clock, so that setting the system's time doesn't shift a deadline.
static double now()
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double EffectProgram::timeLimit()
{
    const char *chosen = getenv("VN_EFFECT_TIMEOUT");
    const double seconds = chosen ? double(vn_textToFloat(chosen)) : 0;
    // Unset, zero and negative values give 30 seconds; 7200 is cut to 3600.
    return seconds > 0 ? std::min(seconds, 3600.0) : 30;
}

// The input is a socket, not a pipe: writing to an ended program then returns an error and sends no signal to the host.
EffectProgram *EffectProgram::start(const std::string &folder, const std::vector<std::string> &arguments)
{
    int in[2], out[2];
    if (arguments.empty() || socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, in) != 0)
        return nullptr;
    if (pipe2(out, O_CLOEXEC) != 0) {
        close(in[0]);
        close(in[1]);
        return nullptr;
    }

    const std::string beside = folder + "/" + arguments[0];
    std::vector<const char *> words;
    for (const std::string &argument : arguments)
        words.push_back(argument.c_str());
    if (access(beside.c_str(), X_OK) == 0)
        words[0] = beside.c_str();
    words.push_back(nullptr);

    // From here on an early return runs the destructor, which closes the host's two ends.
    std::unique_ptr<EffectProgram> program(new EffectProgram);
    program->input = in[0];
    program->output = out[0];
    const bool started =
        program->process.start(words.data(), {{in[1], STDIN_FILENO}, {out[1], STDOUT_FILENO}});
    // The host must drop its copies of the child's ends. While it held out[1] open, the end of the
    // program's output would never show.
    close(in[1]);
    close(out[1]);
    if (!started)
        return nullptr;

    fcntl(program->input, F_SETFL, O_NONBLOCK);
    fcntl(program->output, F_SETFL, O_NONBLOCK);
    cookie_io_functions_t functions = {};
    functions.read = [](void *self, char *data, size_t size) {
        return static_cast<EffectProgram *>(self)->read(data, size);
    };
    program->stream = fopencookie(program.get(), "r", functions);
    if (!program->stream)
        return nullptr;
    // Without a buffer, no bytes wait inside stdio, where hasUnreadOutput() wouldn't see them.
    setvbuf(program->stream, nullptr, _IONBF, 0);
    program->beginExchange();
    return program.release();
}

// The program should end at the end of its input. Otherwise it is stopped.
EffectProgram::~EffectProgram()
{
    if (stream)
        fclose(stream);
    // Closing the input is what tells the program to end, so it comes before the wait.
    close(input);
    close(output);
    for (const double end = now() + timeToEnd; now() < end && !isLost && process.isRunning();)
        usleep(2000);
    process.stop();
}

void EffectProgram::beginExchange()
{
    deadline = now() + timeLimit();
}

bool EffectProgram::waitFor(short sending)
{
    // poll ignores negative descriptors. An output that has ended is left out, as it would report
    // its hangup at once every time and turn the wait into a busy loop.
    pollfd ends[] = {{hasEnded ? -1 : output, POLLIN, 0}, {sending ? input : -1, sending, 0}};
    const double left = deadline - now();
    // Rounded up, so that 0.4 ms left waits 1 ms instead of returning at once.
    const int ready = left > 0 ? poll(ends, 2, int(ceil(left * 1000))) : 0;
    if (ready == 0)
        isLost = true;
    // While sending, the end of the output isn't a reason to stop, as the program may still read.
    if (ready > 0 && ends[0].revents && !receiveOutput() && !sending)
        return false;
    return !isLost;
}

// Returns false if the program has closed its output.
bool EffectProgram::receiveOutput()
{
    constexpr size_t most = size_t(1) << 30;
    char data[1 << 16];
    const ssize_t nbRead = ::read(output, data, sizeof data);
    if (nbRead > 0) {
        received.append(data, size_t(nbRead));
        isLost |= received.size() > most;
    } else if (nbRead == 0 || (errno != EAGAIN && errno != EINTR)) {
        hasEnded = true;
    }
    return !hasEnded;
}

bool EffectProgram::send(std::string_view data)
{
    while (!data.empty() && !isLost) {
        // The socket may accept just a part, so the loop goes on with the rest.
        const ssize_t sent = ::send(input, data.data(), data.size(), MSG_NOSIGNAL);
        if (sent > 0)
            data.remove_prefix(size_t(sent));
        else if (errno == EAGAIN)
            waitFor(POLLOUT);
        else if (errno != EINTR)
            isLost = true;
    }
    return !isLost;
}

ssize_t EffectProgram::read(char *data, size_t size)
{
    // Waits only while nothing is buffered. A shorter answer than requested is returned as it is.
    while (used == received.size() && !isLost && !hasEnded)
        if (!waitFor(/*sending=*/0))
            break;

    const size_t taken = isLost ? 0 : std::min(size, received.size() - used);
    std::copy_n(received.data() + used, taken, data);
    used += taken;
    if (used == received.size()) {
        received.clear();
        used = 0;
    }
    // No data for a real request means that the program failed or ended, so later exchanges don't
    // wait for it again.
    isLost |= taken == 0 && size > 0;
    return ssize_t(taken);
}

// Doesn't wait: one non-blocking read fetches what has already arrived.
bool EffectProgram::hasUnreadOutput()
{
    if (!hasEnded)
        receiveOutput();
    return used < received.size();
}
