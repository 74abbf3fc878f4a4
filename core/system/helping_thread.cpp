/*
 * Gathers messages from helping threads in one list, found through a pointer that each thread has
 * for itself, and displays them later in the order of arrival.
 */
#include "core/system/helping_thread.h"

#include "core/system/status.h"

thread_local vn_HelperMessages *vn_HelpingThread::current;

void vn_HelperMessages::tell()
{
    for (const auto &[text, kind] : messages)
        VN_statusDisplayMessage(text.c_str(), kind);
}

vn_HelpingThread::vn_HelpingThread(vn_HelperMessages &told)
{
    current = &told;
}

vn_HelpingThread::~vn_HelpingThread()
{
    current = nullptr;
}

bool vn_HelpingThread::isThis()
{
    return current;
}

bool vn_HelpingThread::keepMessage(const char *text, int kind)
{
    if (!current)
        return false;
    // Several helpers may add to the same list.
    const std::lock_guard guard(current->lock);
    current->messages.emplace_back(text, kind);
    return true;
}
