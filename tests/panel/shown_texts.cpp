/*
 * Turns a tree of widgets into text that a test can compare. The setHelp here takes the place of
 * the library's, notes each help text in helps and passes the call on, so textsIn can add help to
 * the line of its control. textsIn calls itself for managed children, parents before children.
 */
#include "tests/panel/shown_texts.h"

#include <Xm/Label.h>
#include <Xm/List.h>
#include <Xm/Text.h>
#include <Xm/TextF.h>
#include <Xm/ToggleB.h>
#include <dlfcn.h>

#include <map>

#include "platform/viewkit/help.h"
#include "platform/viewkit/widgets.h"

static std::map<Widget, std::string> helps;

// Stands in for the function of the library, which calls this one, and keeps the texts.
void vk::setHelp(Widget control, const char *text)
{
    helps[control] = text;
    // Without this, a later widget at the same address would show the help of the destroyed one.
    on(control, XmNdestroyCallback, [control] { helps.erase(control); });
    // RTLD_NEXT skips this definition; a call by name would end up here again.
    static const auto original =
        reinterpret_cast<decltype(&vk::setHelp)>(dlsym(RTLD_NEXT, "_ZN2vk7setHelpEP10_WidgetRecPKc"));
    original(control, text);
}

std::string labelOf(Widget label)
{
    XmString text = nullptr;
    XtVaGetValues(label, XmNlabelString, &text, nullptr);
    char *const words = static_cast<char *>(
        XmStringUnparse(text, nullptr, XmCHARSET_TEXT, XmCHARSET_TEXT, nullptr, 0, XmOUTPUT_ALL));
    const std::string result = words ? words : "";
    XtFree(words);
    // XtVaGetValues returned a copy of the label string, which belongs to the caller.
    XmStringFree(text);
    return result;
}

static std::string shownBy(Widget control)
{
    if (XmIsText(control) || XmIsTextField(control))
        return "[" + vk::text(control) + "]";
    // Toggle buttons are labels too, so they must be tested first or they would lose their mark.
    if (XmIsToggleButton(control))
        return (vk::isOn(control) ? "(x) " : "( ) ") + labelOf(control);
    return XmIsLabel(control) ? labelOf(control) : "";
}

std::string textsIn(Widget container)
{
    std::string result;
    if (const std::string shown = shownBy(container); !shown.empty()) {
        result = shown + (XtIsSensitive(container) ? "" : "  (grey)");
        if (const auto help = helps.find(container); help != helps.end())
            result += "  <" + help->second + ">";
        result += "\n";
    }
    if (!XtIsComposite(container))
        return result;

    WidgetList children = nullptr;
    Cardinal count = 0;
    XtVaGetValues(container, XmNchildren, &children, XmNnumChildren, &count, nullptr);
    for (Cardinal i = 0; i < count; ++i)
        if (XtIsManaged(children[i]))
            result += textsIn(children[i]);
    return result;
}
