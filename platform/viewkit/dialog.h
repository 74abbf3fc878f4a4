#pragma once

#include <functional>
#include <string>

#include "platform/viewkit/component.h"

// A window with Ok and Cancel, for which the program waits. Its widgets are made when it is first shown.
class VkGenericDialog : public VkComponent
{
  public:
    using VkComponent::VkComponent;

    void setTitle(const char *text) { title = text; }

    // Called at Ok, after all fields have taken what was typed; false: the dialog stays open
    std::function<bool()> mayClose = [] { return true; };

    // Shows the dialog and waits. Returns 1 for Ok, 0 for Cancel, Esc, closing the window, or the end of the program.
    // Meanwhile other windows are drawn but get no input, and timers and idle work go on. `parent`: the widget that the
    // dialog belongs to
    int postAndWait(Widget parent);

    // Shows a complaint in red in the open dialog; an empty text removes it. Returns false if no open dialog has room
    // for it
    static bool complain(const std::string &sentence);

  protected:
    virtual Widget createDialog(Widget parent); // makes the box with the two buttons; derived classes fill it
    virtual void bringUpToDate() {}             // called each time before the dialog is shown

  private:
    std::string title;
    int answer = 0;
    bool waiting = false;

  protected:
    Widget complaints = nullptr; // the label for complaints
};

// A dialog that shows a component and owns it. The component is constructed with a name, and its `create` makes the
// widgets in the dialog.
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

// Asks for a file, which may not exist yet
class FileDialog : public VkGenericDialog
{
  public:
    using VkGenericDialog::VkGenericDialog;
    std::string path() const;

  protected:
    Widget createDialog(Widget parent) override;
    void bringUpToDate() override;
};

// Shows one sentence with an Ok button
void showError(const char *sentence, Widget parent);

// Asks before something is lost; `ok` is the text of the button that confirms
bool confirm(const char *question, const char *ok, Widget parent);
