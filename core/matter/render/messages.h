#pragma once

#include <exception>
#include <string>

struct VN_RenControl;

// Messages of the renderer while it works, and the ways in which a render ends early.

// Thrown by vn_fatal and when the user stops the render. VN_image catches it and cleans up. Functions that can throw it
// outside a render must be called in a `try` block.
struct vn_RenderStopped : std::exception {
    const char *what() const noexcept override;
};

// Shows both texts as one message for this number of seconds, and throws vn_RenderStopped
[[noreturn]] void vn_fatal(const char *text1, const char *text2, int seconds);

// The last message, empty at the start of a render. Without a screen, messages are printed instead
extern char VN_renMessage[1024];

// Shows a warning about the pictures, once a render, and the render goes on
void VN_warning(const char *text);
void vn_forgetRenderMessages(); // call it when a render begins

// Prints how many frames of a sequence were written, and where; nothing without a screen. withWarnings: also the texts
// that VN_warning has shown
void vn_tellWritten(const VN_RenControl &control, bool withWarnings = false);

int VN_abortion(); // 1: Escape or the middle mouse button was pressed, or a host has no use for the picture any more

// What VN_voluntaryExit does to stop: it throws vn_RenderStopped, or returns 1
enum vn_ExitStatus : int { VN_EXIT_BY_EXCEPTION = 4, VN_EXIT_BY_RESULT = 9 };

// Asks the user whether to stop. Returns 0 to go on; any status but VN_EXIT_BY_RESULT stops by an exception
int VN_voluntaryExit(int status, int unused = 0);

// Called between lines and models. Throws vn_RenderStopped if the picture is to be given up. Returns 1 if the user
// asked for a stop and then decided to go on; without a screen always 0
int vn_renInterruptPoll();
