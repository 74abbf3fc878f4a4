/*
 * Collects what the tool, the scene system and the kit report and decides what reaches the user.
 * The constructor hooks the object into three channels: tell() gets problems of the scene and
 * prints each text once or lets it wait, while the error handler and the kit's recorder fill
 * `reasons` silently. Those are shown only when explain() or printReasons() is called after a
 * failure.
 */
#include "host/messages.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "core/matter/picture_path.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/status.h"
#include "core/system/user.h"
#include "host/watch.h"
#include "platform/hostkit/message.h"

// The error handler is a plain function without captures, so it finds the object through this
// pointer.
static Messages *current;

static std::string trimmed(std::string text)
{
    text.erase(0, text.find_first_not_of(" \n"));
    // For a text of blanks the line above leaves nothing, and npos + 1 wraps to 0, a valid
    // position in an empty string.
    text.erase(text.find_last_not_of(" \n") + 1);
    return text;
}

static void print(const std::string &text)
{
    fprintf(stderr, "%s%s\n", Watch::clearingText(), VN_utf8FromLatin(text).c_str());
}

void Messages::tell(const vn_Message &message)
{
    if (message.kind != VN_SEVERITY_WARNING && message.kind != VN_SEVERITY_ERROR)
        return;

    const std::string text = trimmed(message.text);
    const std::lock_guard lock(guard);
    // Returns before the text is remembered, so the same picture can still be reported after
    // beginFrames().
    if (ignoresMissingPictures && vn_isMissingPictureMessage(text))
        return;
    // Comes before the check for duplicates: beginScene() resets isWhole but not knownTexts, so a
    // repeated error must still count.
    isWhole &= message.kind != VN_SEVERITY_ERROR;
    if (!knownTexts.insert(text).second)
        return;
    lastReason = VN_utf8FromLatin(text);
    if (message.kind == VN_SEVERITY_ERROR)
        sceneErrors.push_back(lastReason);
    if (isWaiting)
        waiting.push_back(text);
    else
        print(text);
}

void Messages::printWaiting()
{
    const std::lock_guard lock(guard);
    for (const std::string &text : waiting)
        print(text);
    waiting.clear();
    isWaiting = false;
}

std::string Messages::takeReason()
{
    const std::lock_guard lock(current->guard);
    return std::exchange(current->lastReason, {});
}

void Messages::tellLack(const std::string &sentence)
{
    fprintf(stderr, "%slumahost: %s\n", Watch::clearingText(), sentence.c_str());
    isWhole = false;
}

Messages::Messages()
{
    current = this;
    DK_MessageBase::recorder = &reasons;
    vn_setUser(this);
    VN_errorSetOutputMode(VN_OUTPUT_HANDLER);
    VN_errorSetHandler([](int, int, const char *text) {
        const std::lock_guard lock(current->guard);
        current->reasons.push_back(text);
        const std::string reason = trimmed(text);
        // "open: wood.pic: no such file" becomes "no such file."; a text without ": " leaves the
        // earlier reason in place.
        if (const size_t last = reason.rfind(": "); last != std::string::npos) // only the last part
            current->lastReason = VN_utf8FromLatin(reason.substr(last + 2)) + ".";
    });
}

Messages::~Messages()
{
    // The hooks are removed before `current` is cleared, since the handler reads it.
    VN_errorSetHandler(nullptr);
    vn_setUser(nullptr);
    DK_MessageBase::recorder = nullptr;
    current = nullptr;
}

std::vector<std::string> Messages::differentReasons() const
{
    std::vector<std::string> different; // messages are repeated for each frame
    for (const std::vector<std::string> *texts : {&reasons, &waiting})
        for (const std::string &reason : *texts)
            if (std::ranges::find(different, trimmed(reason)) == different.end())
                different.push_back(trimmed(reason));
    return different;
}

void Messages::printReasons() const
{
    for (const std::string &reason : differentReasons())
        print(reason);
}

std::string Messages::explain(const std::string &failure) const
{
    const std::vector<std::string> different = differentReasons();
    const bool isPlain = failure.ends_with('.') && failure.find(". ") == failure.npos;
    // Only a single reason can extend a single plain sentence: "The scene a can't be loaded." and
    // "open: no access" give "The scene a can't be loaded: no access."
    if (different.size() != 1 || !isPlain || failure.find(": ") != failure.npos) {
        printReasons();
        return failure;
    }
    std::string reason = VN_utf8FromLatin(different.front());
    if (const size_t last = reason.rfind(": "); last != reason.npos) // only the last part
        reason.erase(0, last + 2);
    return failure.substr(0, failure.size() - 1) + ": " + reason + (reason.ends_with('.') ? "" : ".");
}
