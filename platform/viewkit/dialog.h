#pragma once

#include <functional>
#include <string>

#include "platform/viewkit/component.h"

// A window with Ok and Cancel that the program waits for. Its widgets are made when it is first posted.
class VkGenericDialog : public VkComponent
{
  public:
    using VkComponent::VkComponent;

    void setTitle(const char *text) { title = text; }

    // Asked at Ok, when all fields have taken what was typed; false: the dialog stays open
    std::function<bool()> mayClose = [] { return true; };

    // 1: Ok. 0: Cancel, Esc, closed from outside, or the program ends. Meanwhile other windows get no input, but all
    // are drawn, and timers and work in idle time go on. `parent` is what the dialog belongs to
    int postAndWait(Widget parent);

    // Shows a complaint in the dialog that is open, in red; empty: no more. False: none is open that has room for it
    static bool complain(const std::string &sentence);

  protected:
    virtual Widget createDialog(Widget parent); // the box with the two buttons; derived classes fill it
    virtual void bringUpToDate() {}             // each time before it is posted

  private:
    std::string title;
    int answer = 0;
    bool waiting = false;

  protected:
    Widget complaints = nullptr; // the label for them
};

// A dialog that shows a component, which it owns. A component is made with a name and without widgets; its `create`
// makes them in the dialog.
template <class Component>
class DialogT : public VkGenericDialog
{
  public:
    using VkGenericDialog::VkGenericDialog;

    Component *getComponent() { return &component; }

  protected:
    Widget createDialog(Widget parent) override
    {
        const Widget dialog = VkGenericDialog::createDialog(parent);
        component.create(dialog);
        component.show();
        return dialog;
    }

  private:
    Component component{name()};
};

// Asks for a file, which needn't be there
class FileDialog : public VkGenericDialog
{
  public:
    using VkGenericDialog::VkGenericDialog;
    std::string path() const;

  protected:
    Widget createDialog(Widget parent) override;
    void bringUpToDate() override;
};

// One sentence, and Ok
void showError(const char *sentence, Widget parent);

// Before something is lost: `ok` is the word on the button that does it
bool confirm(const char *question, const char *ok, Widget parent);
