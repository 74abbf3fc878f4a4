/*
 * Passes blocks of data between a command of a custom effect and either the effect's program or a
 * file. The command's processLink chooses the way for both directions. Outgoing gathers bytes in
 * memory until deliver() hands them over, while Incoming opens a file or borrows the program's
 * answer stream. Both restart the program's deadline before they use it.
 */
#include "core/opensyst/custom_effect/exchange_streams.h"

#include <stdlib.h>

#include <new>
#include <utility>

#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary.h"

int vn_cusFail(const char *reason)
{
    VN_displayStatusError(reason);
    return -1;
}

const std::string &vn_cusExchangeFolder()
{
    static Temporary folder;
    if (folder.path().empty())
        folder.makeFolder(VN_temporaryDirectory());
    return folder.path();
}

std::string vn_cusExchangePath(const char *name, const char *suffix)
{
    const std::string file = std::string(name ? name : "") + suffix;
    // With an empty suffix, "a.txt" lands in the exchange folder, while "/data/a.txt" stays as it
    // is.
    return file.find('/') == file.npos ? vn_cusExchangeFolder() + "/" + file : file;
}

Outgoing::Outgoing() : stream(open_memstream(&data, &size))
{
    if (!stream)
        throw std::bad_alloc();
}

Outgoing::~Outgoing()
{
    if (stream)
        fclose(stream);
    free(data);
}

int Outgoing::deliver(const custom_command_list_struct *command, const char *suffix)
{
    // Closing brings data and size up to date. The null left in stream keeps the destructor from
    // closing twice, and it means that deliver() may run once per object.
    fclose(std::exchange(stream, nullptr));
    if (command->processLink) {
        EffectProgram *program = command->processLink->program;
        if (program)
            program->beginExchange();
        return program && program->send({data, size})
                   ? 1
                   : vn_cusFail("The program of the custom effect doesn't listen.");
    }

    const std::unique_ptr<FILE, int (*)(FILE *)> target(
        fopen(vn_cusExchangePath(command->second, suffix).c_str(), "wbe"), fclose);
    return target && fwrite(data, 1, size, target.get()) == size && fflush(target.get()) == 0
               ? 1
               : vn_cusFail("Cannot write a file for the custom effect.");
}

Incoming::Incoming(const custom_command_list_struct *command, const char *suffix)
{
    if (!command->processLink) {
        // Only a file opened here belongs to own; the program keeps its stream.
        own.reset(fopen(vn_cusExchangePath(command->second, suffix).c_str(), "rbe"));
        stream = own.get();
    } else if (EffectProgram *program = command->processLink->program) {
        program->beginExchange();
        stream = program->answer();
    }
}
