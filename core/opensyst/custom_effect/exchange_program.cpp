// Starts the programs of effects, and runs shell commands.

#include <unistd.h>

#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Runs the programs that a command's text names, split into words at white space. Quotes don't
// hold words together: a "b c" gives three words. vn_cusStartProgram leaves its program running
// and keeps it in the command, while vn_cusRunShell waits for the end of its own. An empty text
// counts as success in both.
static std::vector<std::string> wordsOf(const char *text)
{
    std::istringstream stream(text ? text : "");
    std::vector<std::string> words;
    for (std::string word; stream >> word;)
        words.push_back(word);
    return words;
}

int vn_cusStartProgram(const vn_CusRun &run, custom_command_list_struct *command)
{
    const std::vector<std::string> words = wordsOf(command->text);
    if (words.empty())
        return 1;
    // The new program is started before the old one is deleted. If the start fails, the command
    // holds null, and the old program is gone as well.
    delete std::exchange(command->program, EffectProgram::start(run.effect->folder, words));
    if (command->program)
        return 1;
    vn_printMessage(VN_SEVERITY_ERROR, "Unable to start executable %s! Make sure it is in PATH, or in %s.",
                    words[0].c_str(), run.effect->folder);
    return -1;
}

// Runs the command without a shell.
int vn_cusRunShell(const vn_CusRun &run, const custom_command_list_struct *command)
{
    std::vector<std::string> words = wordsOf(command->text);
    if (words.empty())
        return 1;
    // A program in the effect's folder goes before one of the same name in PATH.
    const std::string beside = std::string(run.effect->folder) + "/" + words[0];
    if (access(beside.c_str(), X_OK) == 0)
        words[0] = beside;
    // env -C changes the folder for the child only. The array holds pointers into `words`, which
    // must not change from here on.
    std::vector<const char *> arguments = {"env", "-C", vn_cusExchangeFolder().c_str()};
    for (const std::string &word : words)
        arguments.push_back(word.c_str());
    arguments.push_back(nullptr);

    ChildProcess program;
    if (!program.start(arguments.data()))
        return vn_cusFail("Error executing shell command!");
    // Counts the sleeps, not the clock: a limit of 2 seconds allows about 2000 rounds, which take
    // somewhat longer.
    for (double secondsLeft = EffectProgram::timeLimit(); program.isRunning(); secondsLeft -= 0.001) {
        if (secondsLeft <= 0)
            return vn_cusFail("An effect's program took too long, and was stopped.");
        usleep(1000);
    }
    // The command's own result is ignored: grep returns 1 if it has found nothing. env returns 125 to 127 if the
    // command can't be run.
    constexpr int firstOfEnv = 125, lastOfEnv = 127;
    const int status = program.wait();
    return status < 0 || (status >= firstOfEnv && status <= lastOfEnv)
               ? vn_cusFail("Error executing shell command!")
               : 1;
}
