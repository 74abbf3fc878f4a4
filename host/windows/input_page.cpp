/*
 * Builds a list with a button below it, which calls `choose` for the selected input. Lines that
 * display() gets before the widgets exist are kept, and create() shows them.
 */
#include "host/windows/input_page.h"

#include "platform/viewkit/widgets.h"

void InputPage::create(Widget parent)
{
    setBaseWidget(vk::page(parent, name()));
    listInputs =
        vk::list(baseWidget(), "listInputs", 8, "The textures of the scene that take a picture from here");
    const Widget picture = vk::button(baseWidget(), "choosePicture", "Choose Picture...",
                                      "Another picture for the selected input", [this] {
                                          for (const size_t input : vk::selected(listInputs))
                                              choose(input);
                                      });
    XtVaSetValues(listInputs, XmNwidth, 400, nullptr); // enough for a path
    vk::stack({XtParent(listInputs), picture}, /*grows=*/0);
    XtUnmanageChild(XtNameToWidget(parent, "Cancel")); // changes apply at once
    display(lines, marked);
}

void InputPage::display(const std::vector<std::string> &shown, size_t selected)
{
    // create() passes `lines` itself, which this assignment leaves as it is.
    lines = shown;
    marked = selected;
    // Null until create() has made the list.
    if (listInputs)
        vk::setLines(listInputs, lines, marked);
}
