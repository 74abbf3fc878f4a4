// Questions and notices: a few lines and the buttons that the caller names.

#include <initializer_list>
#include <string>

#include "core/editor_calls.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"

using Texts = std::initializer_list<const char *>;

// What nobody can be shown is told as a message.
static void notice(const char *button, Texts lines)
{
    if (vn_ask({button}, lines) != -1)
        return;
    std::string sentence;
    for (const char *line : lines)
        if (line && *line)
            sentence += (sentence.empty() ? "" : " ") + std::string(line);
    VN_statusDisplayMessage(sentence.c_str(), VN_SEVERITY_MESSAGE);
}

void VN_dialogRequest(const char *line1, const char *line2, const char *line3, const char *button)
{
    notice(button, {line1, line2, line3});
}

void VN_dialogRequestLong(const char *line1, const char *line2, const char *line3, const char *line4,
                          const char *line5, const char *button)
{
    notice(button, {line1, line2, line3, line4, line5});
}

int VN_dialogRequest2(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2)
{
    return vn_ask({button1, button2}, {line1, line2, line3});
}

int VN_dialogRequest3(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2, const char *button3)
{
    return vn_ask({button1, button2, button3}, {line1, line2, line3});
}

int VN_dialogRequest34(const char *line1, const char *line2, const char *line3, const char *button1,
                       const char *button2, const char *button3, const char *button4)
{
    return vn_ask({button1, button2, button3, button4}, {line1, line2, line3});
}

int vn_dialogAskLoss(const char *line1, const char *line2, const char *line3, const char *button1,
                     const char *button2, const char *button3, const char *button4)
{
    const Texts lines = {line1, line2, line3};
    return button4   ? vn_ask({button1, button2, button3, button4}, lines, true)
           : button3 ? vn_ask({button1, button2, button3}, lines, true)
                     : vn_ask({button1, button2}, lines, true);
}

int request2states(const char *line1, const char *line2, const char *line3, const char *button1,
                   const char *button2)
{
    return VN_dialogRequest2(line1, line2, line3, button1, button2) == 0;
}

int VN_systemWarning(const char *line1, const char *line2, const char *line3)
{
    return request2states(line1, line2, line3, "Ok", "Cancel");
}

void VN_systemNotice(const char *line1, const char *line2, const char *line3)
{
    VN_dialogRequest(line1, line2, line3, "Ok");
}
