/*
 * Joins the text when a message is made; show() later records it or prints it to standard error.
 */
#include "platform/hostkit/message.h"

#include <cstdio>

std::vector<std::string> *DK_MessageBase::recorder = nullptr;

DK_MessageBase::DK_MessageBase(const char *kind, const char *first, const char *second)
    : kind(kind), text(first)
{
    if (second)
        text += std::string("\n") + second;
}

DK_MessageBase::~DK_MessageBase() = default;

void DK_MessageBase::show()
{
    if (recorder) {
        recorder->push_back(text);
        return;
    }

    // A text of newlines alone gives npos, and npos + 1 is 0, so nothing follows the kind.
    const size_t end = text.find_last_not_of('\n');
    fprintf(stderr, "%s: %s\n", kind.c_str(), text.substr(0, end + 1).c_str());
}
