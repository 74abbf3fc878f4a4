/*
 * Gives the readers and writers of elements their stream: a file whose path is name plus suffix
 * or, while VN_pipedFiles is set, the shared VN_pipe.
 */
#include "core/database/element_stream.h"

#include <string>

#include "core/database/scenefile.h"
#include "core/system/errors.h"

static std::string pathOf(const char *name, const char *suffix)
{
    return std::string(name) + suffix;
}

ElementInput::ElementInput(const char *name, const char *suffix)
{
    if (!VN_pipedFiles && name)
        own = fopen(pathOf(name, suffix).c_str(), "rb");
    stream = VN_pipedFiles ? VN_pipe : own;
}

ElementInput::~ElementInput()
{
    // Closes only a file that the constructor opened; the shared pipe stays open.
    if (own)
        fclose(own);
}

ElementOutput::ElementOutput(const char *name, const char *suffix)
{
    if (!VN_pipedFiles && name)
        own.emplace(pathOf(name, suffix).c_str());
}

FILE *ElementOutput::file() const
{
    if (VN_pipedFiles)
        return VN_pipe;
    return own ? own->file() : nullptr;
}

int ElementOutput::keep(bool refused)
{
    if (refused) {
        VN_error(VN_ERR_ERROR,
                 "An element has more points, keys or corners in a row than its file can hold.");
        // Returns before own->keep(), so refused output isn't kept.
        return 0;
    }
    return own ? own->keep() : !ferror(VN_pipe);
}
